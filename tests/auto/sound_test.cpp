// What ffmpeg writes, as bytes and as samples.
#include "ovr-auto/sound.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "ovr-auto/loudness.h"
#include "ovr-auto/stream.h"
#include "tests/core/processes.h"
#include "tests/support/error_of.h"
#include "tests/support/temp_dir.h"

namespace ovr {
namespace {

TEST(Stream, HandsOverWholePiecesAndAShortLastOne) {
  const Tools tools = discover();
  for (const std::size_t chunk : {0, 7, 1000, 1 << 20}) {
    std::string all;
    std::vector<std::size_t> sizes;
    const auto err = stream(
        tools,
        {"-loglevel", "info", "-f", "lavfi", "-i", "sine=r=8000:d=1", "-f", "s16le", "pipe:1"},
        chunk, {}, [&](std::string_view bytes) {
          sizes.push_back(bytes.size());
          all += bytes;
        });
    ASSERT_TRUE(err) << err.error();
    EXPECT_NE(err->find("Input #0, lavfi"), std::string::npos);
    EXPECT_EQ(all.size(), 16000u);
    const std::size_t size = std::max<std::size_t>(chunk, 1);
    EXPECT_EQ(sizes.size(), (16000 + size - 1) / size);
    EXPECT_TRUE(std::all_of(sizes.begin(), sizes.end() - 1, [&](auto s) { return s == size; }));
  }
}

TEST(Stream, TellsWhyNothingCame) {
  Tools tools = discover();
  EXPECT_EQ(error_of(stream(tools, {"-i", "/nowhere", "-f", "null", "-"}, 1, {}, {})), kNotAVideo);
  EXPECT_EQ(last_lines("one\ntwo\n\nthree\nfour\n"), "four | three | two");
  tools.ffmpeg = "/nowhere/ffmpeg";
  EXPECT_EQ(error_of(stream(tools, {}, 1, {}, {})), kNoVideoTools);
  tools.ffmpeg.reset();
  EXPECT_EQ(error_of(stream(tools, {}, 1, {}, {})), kNoVideoTools);
}

TEST(Stream, StopsWhileFfmpegIsSilent) {
  const TempDir dir;
  const std::string sleep = unique_sleep();
  Tools tools = discover();
  tools.ffmpeg = dir.write("ffmpeg", "#!/bin/sh\n" + sleep + "\n");
  std::filesystem::permissions(*tools.ffmpeg, std::filesystem::perms::owner_all);
  const Cancel cancel;
  std::thread stopper([&] {
    EXPECT_TRUE(soon([&] { return runs(sleep); }));
    cancel.cancel();
  });
  EXPECT_EQ(error_of(stream(tools, {}, 1, cancel, {})), kCancelled);
  stopper.join();
  EXPECT_FALSE(runs(sleep));
}

// The moments at which a sound of silence and tones changes, in hundredths of a second.
std::vector<int> changes(const Tools& tools, const std::filesystem::path& file, SoundPart part) {
  part.rate = 4000;
  std::vector<float> all;
  const auto read = samples(tools, file, part, {}, [&](std::span<const float> some) {
    all.insert(all.end(), some.begin(), some.end());
  });
  EXPECT_TRUE(read) << error_of(read);
  std::vector<int> moments;
  bool loud = false;
  for (std::size_t i = 0; i + 40 <= all.size(); i += 40) {
    const bool now = *std::max_element(all.begin() + i, all.begin() + i + 40) > 0.1;
    if (now != loud) moments.push_back(static_cast<int>(i / 40));
    loud = now;
  }
  moments.push_back(static_cast<int>(std::lround(all.size() / 40.0)));
  return moments;
}

TEST(Samples, AreTimedAsTheEditorPlaysThem) {
  const TempDir dir;
  const Tools tools = discover();
  const auto file = dir.path / "late.mkv";
  // A tone from 1 to 2 s, in a film where all sound begins 0.5 s after the picture.
  std::string ignored;
  ASSERT_TRUE(run_ffmpeg(tools,
                         {"-f", "lavfi", "-i", "color=s=64x64:r=10:d=4", "-itsoffset", "0.5", "-f",
                          "lavfi", "-i", "aevalsrc='0.5*sin(2000*t)*between(t,1,2)':s=48000:d=3",
                          "-c:a", "flac", file.string()},
                         0, {}, {}, ignored)
                  .value_or(false))
      << ignored;
  const auto near = [](const std::vector<int>& found, const std::vector<int>& wanted) {
    return std::ranges::equal(found, wanted, [](int a, int b) { return std::abs(a - b) <= 2; });
  };
  EXPECT_TRUE(near(changes(tools, file, {}), {150, 250, 350}));
  EXPECT_TRUE(near(changes(tools, file, {.from = 0.2}), {130, 230, 330}));
  EXPECT_TRUE(near(changes(tools, file, {.from = 2, .length = 1}), {0, 50, 100}));

  const auto silent = dir.path / "silent.mkv";
  ASSERT_TRUE(run_ffmpeg(tools, input(file) + Args{"-an", "-c", "copy", silent.string()}, 0, {}, {},
                         ignored)
                  .value_or(false));
  EXPECT_EQ(error_of(samples(tools, silent, {}, {}, {})), kNoSound);
  EXPECT_EQ(error_of(samples(tools, dir.write("text.mp4", "no film"), {}, {}, {})),
            kUnreadableSound);
}

TEST(Loudness, IsTheLastSummary) {
  const struct {
    const char* text;
    std::optional<double> lufs;
  } cases[] = {
      {"Integrated loudness:\n    I:         -14.2 LUFS\n    Threshold: -24.4 LUFS\n", -14.2},
      {"Integrated loudness:\n I: -9 LUFS\nIntegrated loudness:\r\n\r\n I: -23.0 LUFS\r\n", -23},
      {"Integrated loudness:\n    I:         -70.0 LUFS", {}},
      {"Integrated loudness:\n    I:          nan LUFS", {}},
      {"I: -14 LUFS", {}}};
  for (const auto& [text, lufs] : cases) EXPECT_EQ(parse_lufs(text), lufs) << text;
}

}  // namespace
}  // namespace ovr
