#include <gtest/gtest.h>

#include "ovr-core/files.h"
#include "ovr-core/log.h"
#include "ovr-core/names.h"
#include "ovr-core/numbers.h"
#include "ovr-core/text.h"
#include "ovr-core/tools.h"
#include "tests/support/temp_dir.h"

using namespace ovr;
namespace fs = std::filesystem;

namespace {

fs::path program(const TempDir& dir, const std::string& name, const std::string& says) {
  const auto file = dir.write(name, "#!/bin/sh\necho '" + says + "'\n");
  fs::permissions(file, fs::perms::owner_all);
  return file;
}

}  // namespace

TEST(Tools, ReadsVersionsAsProgramsWriteThem) {
  EXPECT_EQ(parse_version(" v22.19.0\n"), (Version{22, 19, 0}));
  EXPECT_EQ(parse_version("22"), (Version{22, 0, 0}));
  EXPECT_EQ(parse_version("0.9.84-beta"), (Version{0, 9, 84}));
  EXPECT_EQ(parse_version("1.x.3"), (Version{1, 0, 3}));
  EXPECT_FALSE(parse_version("latest"));
  EXPECT_FALSE(parse_version("99999999999.1"));
}

TEST(Tools, OnlyARecentNodeIsUsed) {
  const TempDir dir;
  for (const auto& [says, good] : std::map<std::string, bool>{{"v22.18.1", false},
                                                              {"v22.19.0", true},
                                                              {"v23.0.0", true},
                                                              {"22", false},
                                                              {"", false}}) {
    EXPECT_EQ(node_ok(program(dir, "node-" + says, says)), good) << says;
  }
}

TEST(Tools, TheFirstProgramThatCanRunWins) {
  const TempDir dir;
  dir.write("a/ffmpeg", "not a program");
  fs::create_directories(dir.path / "b/ffmpeg");
  const auto good = program(dir, "c/ffmpeg", "");
  program(dir, "d/ffmpeg", "");
  EXPECT_EQ(find({"ffmpeg"}, {dir.path / "a", dir.path / "b", dir.path / "c", dir.path / "d"}),
            good);
}

TEST(Helpers, SafeNamesAreIdsAndNothingElse) {
  for (const char* good : {"p-3fa07c1e", "My_File-2.mov", "a"})
    EXPECT_TRUE(safe_name(good)) << good;
  for (const char* bad : {"", ".hidden", "..", "a b", "a/b", "é"}) {
    EXPECT_FALSE(safe_name(bad)) << bad;
  }
  EXPECT_TRUE(safe_name(std::string(100, 'a')));
  EXPECT_FALSE(safe_name(std::string(101, 'a')));
}

TEST(Helpers, BrokenTextBecomesText) {
  EXPECT_EQ(to_utf8("a\xFF\xC3\xA9\xE2\x82"), "a\uFFFD\u00E9\uFFFD\uFFFD");
  EXPECT_EQ(cut_chars("\u00E9\u20AC\U0001F600x", 3), "\u00E9\u20AC\U0001F600");
  EXPECT_EQ(cut_bytes("\u00E9\u20AC\U0001F600x", 8), "\u00E9\u20AC");
  EXPECT_EQ(cut_bytes("\u00E9\u20AC", 9), "\u00E9\u20AC");
  EXPECT_EQ(number_text(-0.0001, 3), "0.000");
}

TEST(Helpers, TimeStampsHoldForAnyDay) {
  EXPECT_EQ(iso_from_secs(0), "1970-01-01T00:00:00Z");
  EXPECT_EQ(iso_from_secs(951782400), "2000-02-29T00:00:00Z");
  EXPECT_EQ(iso_from_secs(-1), "1969-12-31T23:59:59Z");
}

TEST(Helpers, AFailedWriteLeavesTheOldFileAndNothingElse) {
  const TempDir dir;
  const auto file = dir.write("a.json", "old");
  EXPECT_TRUE(write_atomic(file, "new", "Not saved."));
  EXPECT_EQ(read_file(file).text, "new");
  fs::create_directory(dir.path / "folder");
  dir.write("folder/x", "");
  EXPECT_EQ(write_atomic(dir.path / "folder", "new", "Not saved.").error(), "Not saved.");
  EXPECT_EQ(std::distance(fs::directory_iterator(dir.path), {}), 2);
}
