// Names and numbers behind the copies with a look, with less noise, and played backwards.
#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "ovr-media/denoise.h"
#include "ovr-media/lut.h"
#include "ovr-media/prepared.h"
#include "ovr-media/reverse.h"

namespace ovr {
namespace {

TEST(Tag, TellsWhatIsAskedFor) {
  const struct {
    const char *level, *look;
    std::optional<double> strength;
    const char* tag;  // empty: no copy
  } cases[] = {{"light", "", {}, "light"},
               {"", "l1a2b3c4", {}, "lut-l1a2b3c4-100"},
               {"", "l1", 0.34, "lut-l1-30"},
               {"", "l1", 0.35, "lut-l1-40"},
               {"", "l1", 0.04, ""},
               {"", "l1", 7, "lut-l1-100"},
               {"medium", "abc", 0.7, "medium.lut-abc-70"},
               {"off", "abc", 0.2, "lut-abc-20"},
               {"light", "A-b", 1, "light"},
               {"loud", "", {}, ""}};
  for (const auto& [level, look, strength, text] : cases) {
    const auto tag = prepared_tag(level, look, strength);
    EXPECT_EQ(tag ? tag->text() : "", text) << level << " " << look;
    EXPECT_EQ(parse_tag(text).has_value(), tag.has_value());
    if (tag) {
      EXPECT_EQ(parse_tag(text)->text(), text);
    }
  }
  for (const char* text : {"", "light.", "lut-a-05", "lut-a-55", "lut-a-10.0", "lut--50",
                           "light.light", "lut-a-50.light", "light.lut-a-50.x", "lut-../x-50"}) {
    EXPECT_FALSE(parse_tag(text)) << text;
  }
  EXPECT_TRUE(served_name("m1", "m1.light.mov"));
  EXPECT_TRUE(served_name("m1", "m1.lut-abc-50.png"));
  for (const char* file : {"m1.light.MOV", "m1.light.txt", "m12.light.mov", "m1..mov"}) {
    EXPECT_FALSE(served_name("m1", file)) << file;
  }
}

TEST(Noise, IsMeasuredInTheQuietPassages) {
  const double silent = -std::numeric_limits<double>::infinity();
  EXPECT_FALSE(denoise::quiet_level({-50, -40, -30, silent, silent}));
  EXPECT_EQ(denoise::quiet_level({-9, -8, -7, -6, -5, -4, -3, -2, -1}), -9);
  EXPECT_EQ(denoise::quiet_level({-1, -2, -3, -4, -5, -6, -7, -8, -9, -10, -11, -12}), -11);
  const struct {
    const char* level;
    std::optional<double> quiet;
    const char* filter;
  } cases[] = {{"light", {}, "highpass=f=70,afftdn=nr=10:nf=-50"},
               {"light", -52.5, "highpass=f=70,afftdn=nr=10:nf=-53"},
               {"medium", -52.5, "highpass=f=70,afftdn=nr=18:nf=-51:gs=5"},
               {"strong", -90, "highpass=f=90,afftdn=nr=28:nf=-80:gs=5"},
               {"strong", -20, "highpass=f=90,afftdn=nr=28:nf=-25:gs=5"}};
  for (const auto& [level, quiet, filter] : cases)
    EXPECT_EQ(denoise::filter_for(level, quiet), filter);
}

const std::string kRows = "0 0 0\n1 0 0\n0 1 0\n1 1 0\n0 0 1\n1 0 1\n0 1 1\n1 1 1\n";

TEST(LookFile, IsReadAsOtherProgramsWriteIt) {
  const auto cube = lut::parse_cube(
      "\xEF\xBB\xBF# made by hand\r\nTITLE \"Warm\"\r\n\r\n"
      "LUT_3D_SIZE 2.0\r\n+1. .5 -2e-3\r\n1e-999 0 0\r\n" +
      kRows.substr(12));
  ASSERT_TRUE(cube) << cube.error();
  EXPECT_EQ(cube->title, "Warm");
  EXPECT_EQ(cube->table[0], (lut::Colour{1, 0.5, -0.002}));
  const std::string text = lut::canonical(*cube);
  EXPECT_TRUE(
      text.starts_with("TITLE \"Warm\"\nLUT_3D_SIZE 2\nDOMAIN_MIN 0 0 0\nDOMAIN_MAX 1 1 1\n"
                       "1.000000 0.500000 -0.002000\n"));
  EXPECT_EQ(lut::canonical(*lut::parse_cube(text)), text);
}

TEST(LookFile, RefusesWithTheLineThatIsWrong) {
  const std::string size = "LUT_3D_SIZE 2\n";
  const std::pair<std::string, const char*> cases[] = {
      {"LUT_1D_SIZE 4\n0 0 0\n", "This look file is not a 3D table."},
      {"TITLE \"x\"\n0 0 0\n", "This look file is not a 3D table."},
      {"LUT_3D_SIZE 66\n", "This look file's table size must be 2 to 65."},
      {size + "0 0 0\n", "This look file should have 8 colours but has 1."},
      {size + "GAMMA 2\n", "This look file has a line Ovrel does not understand (line 2)."},
      {size + "0 0 x\n", "This look file has a line that is not valid (line 2)."},
      {size + "0 0 1e999\n", "This look file has a line that is not valid (line 2)."},
      {size + "0 0 0x1\n", "This look file has a line that is not valid (line 2)."},
      {size + "0 0 1e\n", "This look file has a line that is not valid (line 2)."},
      {size + "0 0\n", "This look file has a line that is not valid (line 2)."},
      {"TITLE warm\n", "This look file has a title that is not valid (line 1)."},
      {size + kRows + "DOMAIN_MIN 0 0 0\n",
       "This look file has a setting after its table (line 10)."},
      {size + "DOMAIN_MIN 1 0 0\n" + kRows,
       "This look file's range (DOMAIN_MIN / DOMAIN_MAX) is not valid."},
      {"LUT_1D_SIZE 2\n" + size + kRows,
       "This look file has a 1D table as well; only plain 3D tables are supported."}};
  for (const auto& [text, sentence] : cases) {
    const auto cube = lut::parse_cube(text);
    EXPECT_EQ(cube ? "it was read" : cube.error(), sentence);
  }
}

TEST(Backwards, PiecesMeetBetweenTwoFrames) {
  const auto plan = reverse::chunk_plan(0, 25, 30, 300);
  ASSERT_EQ(plan.size(), 3u);
  for (std::size_t i = 0; i + 1 < plan.size(); ++i) {
    EXPECT_EQ(plan[i].end, plan[i + 1].start);
    EXPECT_NEAR(plan[i].end * 30, 300.5 + 300 * static_cast<double>(i), 1e-6);
  }
  EXPECT_EQ(plan.back().end, 25);
  EXPECT_EQ(reverse::chunk_plan(3, 4, 0, 300).size(), 1u);
}

TEST(Backwards, PartsAreCheckedAndFoundByTheirNames) {
  const Media film{.kind = "video", .duration = 600};
  const std::pair<std::pair<double, double>, const char*> refused[] = {
      {{2, 2.04}, "The part to play backwards is too short."},
      {{-1, 2}, "The part to play backwards is not valid."},
      {{NAN, 2}, "The part to play backwards is not valid."},
      {{599, 600.06}, "The part to play backwards goes past the end of the file."},
      {{0, 300.5}, "Only up to 5 minutes can be played backwards at once. Split the clip first."}};
  for (const auto& [part, sentence] : refused) {
    EXPECT_EQ(reverse::check_range(film, part.first, part.second).error(), sentence);
  }
  EXPECT_TRUE(reverse::check_range(film, 599, 600.04));

  EXPECT_EQ(reverse::part_of("rev-1000-9000.mp4"), (Span{1, 9}));
  EXPECT_EQ(reverse::part_of("rev-1000.mp4"), std::nullopt);
}

}  // namespace
}  // namespace ovr
