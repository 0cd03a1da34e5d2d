// A recording that leaves out frames while nothing moves, as those of screens do, in a film.
#include <gtest/gtest.h>

#include <cstdlib>

#include "ovr-core/files.h"
#include "ovr-media/probe.h"
#include "ovr-media/reverse.h"
#include "tests/support/temp_dir.h"

namespace ovr {
namespace {

TEST(Backwards, WhatWasLeftOutOfARecordingIsFilledIn) {
  const Tools tools = discover();
  const TempDir dir;
  const auto film = dir.path / "screen.mp4";
  const auto ffmpeg = [&](Args args) {
    Command command = tools.command(*tools.ffmpeg);
    command.args = Args{"-v", "error"} + args;
    const auto output = run(command, Cancel());
    return output && output->code == 0;
  };
  // Grey rises by 1 each tenth of a second; nothing is recorded from 3 s to 17 s.
  ASSERT_TRUE(ffmpeg({"-f", "lavfi", "-i",
                      "color=s=64x36:r=25:d=20,format=yuv420p,geq=lum='20+floor(T*10)':cb=128:"
                      "cr=128,select='lt(t,3)+gte(t,17)'",
                      "-fps_mode", "vfr", "-crf", "1", film.string()}));
  const auto media = probe(tools, film);
  ASSERT_TRUE(media) << media.error();
  const auto made = reverse::ensure_master(tools, *media, dir.path, 1, 19, 64, {}, Cancel());
  ASSERT_TRUE(made) << made.error();
  const auto pixels = dir.path / "pixels";
  ASSERT_TRUE(ffmpeg({"-i", made->string(), "-vf", "scale=1:1", "-fps_mode", "passthrough", "-f",
                      "rawvideo", "-pix_fmt", "yuv420p", pixels.string()}));
  const std::string bytes = read_file(pixels).text.value_or("");
  ASSERT_EQ(bytes.size() / 3, 18u * 25);
  for (int i = 0; i < 18 * 25; ++i) {
    const int frame = 19 * 25 - 1 - i;  // of the recording
    const int shown = frame >= 17 * 25 ? frame : std::min(frame, 3 * 25 - 1);
    const int grey = static_cast<unsigned char>(bytes[static_cast<std::size_t>(i) * 3]);
    ASSERT_NEAR(grey, 20 + shown * 10 / 25, 2) << "frame " << i;
  }
}

}  // namespace
}  // namespace ovr
