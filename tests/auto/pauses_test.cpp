// Which stretches of a recording stay when its pauses are cut.
#include <gtest/gtest.h>

#include "ovr-auto/autocut.h"
#include "ovr-core/json.h"
#include "ovr-core/numbers.h"

namespace ovr::autocut {
namespace {

// Levels of a sound that is heard between these seconds of ten.
std::vector<float> heard(std::initializer_list<std::pair<double, double>> parts,
                         float level = 0.5f) {
  std::vector<float> levels(1000);
  for (const auto& [from, to] : parts)
    std::fill(levels.begin() + from * 100, levels.begin() + to * 100, level);
  return levels;
}

std::string shown(const Plan& plan) {
  std::string text;
  for (const Span& span : plan.keep)
    text += number_text(span.start) + "-" + number_text(span.end) + " ";
  return text + std::to_string(plan.cuts) + " cuts";
}

TEST(Pauses, AreFoundInTheSoundAndTheWords) {
  const auto talk = heard({{0, 4}, {7, 10}});
  const std::vector<Word> um{{"", "Um,", 2, 2.3}, {"", "yes", 3, 3.4}};
  const struct {
    const char* why;
    std::vector<float> levels;
    std::vector<Word> words;
    const char* options;
    const char* want;
  } cases[] = {
      {"some quiet stays beside the sound", talk, {}, "{}", "0-4.21 6.85-10 1 cuts"},
      {"none stays at the ends", heard({{3, 8}}), {}, "{}", "2.85-8.21 2 cuts"},
      {"a pause that is too short to cut", talk, {}, R"({"minPause": 3})", "0-10 0 cuts"},
      {"without pads", talk, {}, R"({"padBefore": 0, "padAfter": 0})", "0-4.03 6.97-10 1 cuts"},
      {"a list in the order of the settings", talk, {}, R"(["pauses", 3])", "0-10 0 cuts"},
      {"filler words go when asked", talk, um, R"({"mode": "fillers"})",
       "0-2 2.3-4.21 6.85-10 2 cuts"},
      {"with the quiet on both sides, of which nothing flashes up",
       heard({{0, 1.2}, {2, 2.3}, {3, 10}}), um, R"({"mode": "fillers"})", "0-1.41 2.85-10 1 cuts"},
      {"but not with a short word beside it",
       heard({{0, 1.2}, {1.5, 2.3}, {3, 10}}),
       {{"", "I", 1.5, 1.6}, {"", "um", 1.6, 2.3}},
       R"({"mode": "fillers"})",
       "0-1.6 2.85-10 1 cuts"},
      {"and stay otherwise", talk, um, "{}", "0-4.21 6.85-10 1 cuts"},
      {"silence leaves nothing", heard({}), {}, "{}", "1 cuts"},
      {"a steady sound has no pauses", heard({{0, 10}}, 0.1f), {}, "{}", "0-10 0 cuts"},
      {"a word that is spoken softly stays",
       heard({{0, 4}, {5, 5.5}, {7, 10}}, 0.5f),
       {},
       "{}",
       "0-4.21 4.85-5.71 6.85-10 2 cuts"},
      {"without any sound the words tell", {}, um, "{}", "1.88-2.48 2.88-3.58 3 cuts"},
  };
  for (const auto& [why, levels, words, options, want] : cases) {
    const auto read = read_options(*parse_json(options));
    ASSERT_TRUE(read) << why;
    const Plan found = plan(levels, words, *read, 10);
    EXPECT_EQ(shown(found), want) << why;
    EXPECT_NEAR(found.kept + found.removed, 10, 0.0011) << why;
  }
  for (const char* options : {"3", R"({"mode": 1})", R"({"minPause": null})", "[1]"})
    EXPECT_FALSE(read_options(*parse_json(options))) << options;
}

// Between the two thresholds a sound counts inside a word only.
TEST(Pauses, SpareSoftWords) {
  std::vector<float> levels = heard({{0, 3}, {7, 10}});
  std::fill(levels.begin() + 500, levels.begin() + 600, 0.03f);
  EXPECT_EQ(shown(plan(levels, {}, {}, 10)), "0-3.21 6.85-10 1 cuts");
  const std::vector<Word> soft{{"", "soft", 5, 6}};
  EXPECT_EQ(shown(plan(levels, soft, {}, 10)), "0-3.21 4.89-6.17 6.85-10 2 cuts");
}

}  // namespace
}  // namespace ovr::autocut
