// Without whisper-cli the renderer listens; here a stand-in writes what it would.
#include "ovr-auto/captions.h"

#include <gtest/gtest.h>

#include "ovr-media/ffmpeg.h"
#include "tests/support/error_of.h"
#include "tests/support/temp_dir.h"

namespace ovr::captions {
namespace {

TEST(Captions, ComeFromTheRendererWithoutARecognizer) {
  const TempDir dir;
  Tools tools = discover();
  tools.whisper.reset();
  tools.engine_dir = dir.path / "engine";
  tools.node = *quick(Command{"sh", {"-c", "command -v node"}});
  const Media media{.path = dir.path / "a.wav", .duration = 4};
  std::string ignored;
  ASSERT_TRUE(run_ffmpeg(tools, {"-f", "lavfi", "-i", "sine=d=4", media.path}, 0, {}, {}, ignored)
                  .value_or(false));

  const std::string words = R"([{"text": "Hi,", "start": 0.5, "end": 1},
      {"word": "you", "start": 1.2}, {"text": 5, "word": "no", "start": 2}, {"text": "no"}])";
  const struct {
    const char* why;
    std::string script, outcome;
  } cases[] = {
      {"a list in its folder", "write('transcript.json', words)", "Hi, you"},
      {"an object below it", "write('assets/transcript.json', `{\"words\": ${words}}`)", "Hi, you"},
      {"a list that is only printed", "console.log(words)", "Hi, you"},
      {"silence", "write('transcript.json', '[]')", "No speech was found in this file."},
      {"a failure", "process.exit(1)",
       "The caption tools are missing. Go to Home and press Download."},
  };
  for (const auto& [why, script, outcome] : cases) {
    dir.write("engine/node_modules/hyperframes/bin/hyperframes.mjs",
              "import { mkdirSync, writeFileSync } from 'node:fs';\n"
              "const words = `" +
                  words +
                  "`;\n"
                  "const write = (name, text) => {\n"
                  "  mkdirSync('assets', { recursive: true });\n"
                  "  writeFileSync(name, text);\n"
                  "};\n"
                  "console.error('{\"type\":\"started\",\"durationSeconds\":4}');\n"
                  "console.error('{\"type\":\"words\",\"through\":2}');\n" +
                  script);
    std::vector<double> shares;
    const auto heard = transcribe(tools, media, dir.path, "de",
                                  [&](double share, std::string_view text) {
                                    if (text.starts_with("Listening… ")) shares.push_back(share);
                                  },
                                  {});
    std::string told = error_of(heard);
    if (heard)
      for (const Word& word : heard->words) told += (told.empty() ? "" : " ") + word.text;
    EXPECT_EQ(told, outcome) << why;
    ASSERT_EQ(shares.size(), 1u) << why;
    EXPECT_NEAR(shares[0], 0.02 + 0.93 / 2, 1e-6);
  }
}

}  // namespace
}  // namespace ovr::captions
