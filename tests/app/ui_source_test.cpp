#include "app/server/ui_source.h"

#include <gtest/gtest.h>

#include <fstream>

#include "ovr-core/files.h"
#include "ovr-core/random.h"

namespace ovr {
namespace {

namespace fs = std::filesystem;

void write(const fs::path& file, std::string_view text) {
  fs::create_directories(file.parent_path());
  std::ofstream(file) << text;
}

// Other programs may be importing the stage's scripts while a second one starts.
TEST(UiSource, ReplacesOnlyStageFilesThatChangedAndThoseWhole) {
  const fs::path folder = fs::temp_directory_path() / ("ovrel-test-" + random_hex(6));
  const fs::path dest = folder / "dest";
  write(folder / "ui/stage/model.js", "old");
  write(folder / "ui/stage/model/time.js", "same");
  const UiSource ui{folder / "ui"};
  EXPECT_EQ(ui.write_stage(dest), 2U);
  std::ifstream reader(dest / "model.js");
  const auto long_ago = fs::file_time_type::clock::now() - std::chrono::hours(1);
  fs::last_write_time(dest / "model/time.js", long_ago);

  write(folder / "ui/stage/model.js", "new");
  EXPECT_EQ(ui.write_stage(dest), 2U);
  EXPECT_EQ(fs::last_write_time(dest / "model/time.js"), long_ago);
  EXPECT_EQ(read_file(dest / "model.js").text, "new");
  EXPECT_EQ(std::string(std::istreambuf_iterator<char>(reader), {}), "old");
  EXPECT_EQ(std::distance(fs::directory_iterator(dest), {}), 2) << "no temporary file stays";
  fs::remove_all(folder);
}

TEST(UiSource, HasTheStageInsideTheProgram) {
  const fs::path dest = fs::temp_directory_path() / ("ovrel-test-" + random_hex(6));
  const UiSource ui;
  EXPECT_GT(ui.write_stage(dest).value_or(0), 10U);
  EXPECT_EQ(read_file(dest / "model.js").text, ui.read("stage/model.js"));
  EXPECT_TRUE(ui.read("index.html"));
  EXPECT_FALSE(ui.read("stage"));
  EXPECT_FALSE(ui.read("stage/"));
  fs::remove_all(dest);
}

}  // namespace
}  // namespace ovr
