// What of the built-in library, and of a folder with unfinished work, is used.
#include "ovr-media/library.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include "ovr-media/make_file.h"
#include "tests/support/temp_dir.h"

namespace ovr {
namespace {

TEST(Library, PassesOverWhatIsNotRight) {
  const TempDir dir;
  for (const char* file : {"a.mp3", "b.png", ".hidden.mp3", "sounds/c.mp3"}) dir.write(file, "x");
  // The link lies in the folder under a good name, so x5 has to be refused for where it leads.
  std::filesystem::create_symlink("/etc/passwd", dir.path / "out.mp3");
  // "Upper" names a good file and fails by its capital letter. The paths of x1 to x4 have, in
  // turn, a "..", a root, a hidden file and an empty part.
  const auto library = library::parse(dir.path, R"({
    "sfx": [{"name": "big-hit", "file": "a.mp3", "duration": -1}, {"name": "big-hit", "file": "a.mp3"},
            {"name": "Upper", "file": "a.mp3"}, {"name": "x1", "file": "sounds/../a.mp3"},
            {"name": "x2", "file": "/etc/passwd"}, {"name": "x3", "file": ".hidden.mp3"},
            {"name": "x4", "file": "sounds//c.mp3"}, {"name": "x5", "file": "out.mp3"}],
    "backgrounds": [{"name": "sky", "kind": "color", "file": "b.png", "width": 1e9, "height": -5},
                    {"name": "loop", "kind": "video", "file": "b.png", "thumb": "gone.png"},
                    {"name": "odd", "kind": "text", "file": "b.png"}]})");
  // Eight entries go in; of the two called big-hit a single one is kept.
  ASSERT_EQ(library.sfx.size(), 1u);
  const Sfx& hit = library.sfx[0].first;
  // The manifest gives neither label nor category, so both are made from the name, and a length of
  // -1 must not come through.
  EXPECT_EQ(std::tuple(hit.label, hit.category, hit.duration), std::tuple("Big Hit", "Impact", 0));
  ASSERT_EQ(library.backgrounds.size(), 2u);
  const auto& sky = library.backgrounds[0];
  // Sizes out of range are moved to the nearest limit and do not cost the entry its place: 1e9
  // becomes 100000 and -5 becomes 0. A colour without a thumb shows its own file.
  EXPECT_EQ(std::tuple(sky.thumb, sky.width, sky.height), std::tuple("b.png", 100000u, 0u));
  // A thumb that does not exist is left empty for a video; it does not fall back on the file as
  // above.
  EXPECT_EQ(library.backgrounds[1].thumb, "");
}

TEST(Library, SoundsAreSortedByWhatTheyAre) {
  // No folder is passed, so entries are judged by their text alone: "x" is dropped for the ".." in
  // its path, ".y" for its name.
  const auto list = library::parse_sfx_manifest(R"({
    "b-pop": {"file": "b.mp3", "description": "Soft pop — airy - short", "duration": "2.5"},
    "a-click": {"file": "a.mp3"}, "typewriter": {"file": "t.mp3"}, "zap": {"file": "z.mp3"},
    "glass-ding": {"file": "g.mp3"}, "x": {"file": "../x.mp3"}, ".y": {"file": "y.mp3"}})");
  std::string names;
  for (const auto& [sfx, file] : list) names += sfx.name + " " + sfx.category + ", ";
  // The order is by name, although b-pop comes first in the manifest. The category follows from
  // the name, with Other when nothing fits.
  EXPECT_EQ(names, "a-click Click, b-pop Pop, glass-ding Chime, typewriter Typing, zap Other, ");
  // The text is cut at the first dash that stands between spaces.
  EXPECT_EQ(list[1].first.description, "Soft pop");
  EXPECT_EQ(library::parse_sfx_manifest("[1]").size(), 0u);
}

TEST(MakeFile, UnfinishedWorkOfDeadProcessesIsRemoved) {
  const TempDir dir;
  const auto mine = temporary_for(dir.path / "cache/proxy.mp4");
  const auto own = std::to_string(::getpid());
  std::string name = mine.filename().string();
  dir.write("cache/" + name, "x");
  // The name must contain this process's id, or find would return npos and replace would throw.
  // Linux gives ids up to 4194304, so 999999999 belongs to no living process.
  name.replace(name.find(own), own.size(), "999999999");
  // This leftover is a folder with a file in it, so a removal that is not recursive would fail.
  dir.write("cache/" + name + "/seg-0.mp4", "x");
  dir.write("cache/.notes", "x");
  // The search starts above the cache folder and has to go down into it.
  remove_leftovers(dir.path);
  EXPECT_TRUE(exists_nonempty(mine));
  EXPECT_TRUE(exists_nonempty(dir.path / "cache/.notes"));
  EXPECT_FALSE(std::filesystem::exists(dir.path / "cache" / name));
}

}  // namespace
}  // namespace ovr
