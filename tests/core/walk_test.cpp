#include <gtest/gtest.h>

#include "ovr-core/walk.h"
#include "tests/support/temp_dir.h"

using namespace ovr;

TEST(Walk, FilesBeforeFoldersInAFixedOrder) {
  const TempDir dir;
  for (const char* name : {"F/b.MP4", "F/A.mov", "F/c.txt", "F/Clips/x.wav", "F/.hidden.mp4",
                           "F/Lib.photoslibrary/y.jpg", "F/folder.mov/z.png", "F/Éa.mp4"}) {
    dir.write(name, "x");
  }
  std::filesystem::create_directory_symlink(dir.path / "F/Clips", dir.path / "F/link");
  const Walk found = walk({dir.path / "F", dir.path / "missing"});
  std::vector<std::string> names, folders;
  for (const auto& file : found.files) {
    names.push_back(file.path.filename().string());
    folders.push_back(file.folders.back());
  }
  EXPECT_EQ(names, (std::vector<std::string>{"A.mov", "b.MP4", "Éa.mp4", "x.wav", "z.png"}));
  EXPECT_EQ(folders, (std::vector<std::string>{"F", "F", "F", "Clips", "folder.mov"}));
  EXPECT_EQ(found.skipped, 1u);
  EXPECT_FALSE(found.truncated);
}

TEST(Walk, EndsAtItsLimits) {
  const TempDir dir;
  dir.write("d/1/2/3/4/5/6/7/8/in.mp4", "x");
  dir.write("d/1/2/3/4/5/6/7/8/9/out.mp4", "x");
  const Walk deep = walk({dir.path / "d"});
  EXPECT_EQ(deep.files.size(), 1u);
  EXPECT_TRUE(deep.truncated);
  for (int i = 0; i < 2001; ++i) dir.write("many/" + std::to_string(i) + ".png", "");
  const Walk many = walk({dir.path / "many", dir.path / "d"});
  EXPECT_EQ(many.files.size(), 2000u);
  EXPECT_TRUE(many.truncated);
}
