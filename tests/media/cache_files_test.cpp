// Which file of a cache folder answers the page, travels with a sequence, and may be cleared.
#include "ovr-media/cache_files.h"

#include <gtest/gtest.h>

namespace ovr::cache {
namespace {

TEST(CacheFiles, AnswerThePagesNames) {
  const std::pair<const char*, std::vector<std::string>> names[] = {
      {"thumbsMeta", {"thumbs.json"}},
      {"sound-strong", {"sound-strong.wav"}},
      {"clean-light.lut-abc-50", {"clean-light.lut-abc-50.mp4"}},
      {"rev-0-900", {"rev-0-900.mp4", "rev-0-900.m4a"}},
      {"rev-0-900.mp4", {"rev-0-900.mp4"}},
      {"cut-person-0-5000-e-3f2.mov", {"cut-person-0-5000-e-3f2.mov"}},
      {"cut-subject-e0f10.png", {"cut-subject-e0f10.png"}}};
  for (const auto& [name, files] : names) EXPECT_EQ(files_for(name), files) << name;
  for (const char* name :
       {"", "meta.json", "master-1920.mp4", "sound-loud", "clean-x", "rev-0-900.master.mp4",
        "rev-0-1234567890", "rev-0", "rev-0-../x", "cut-dog-e0f0.png",
        "cut-person-0-5000-e0f0.master.mov", "cut-person-../e0f0.png"}) {
    EXPECT_EQ(files_for(name), std::vector<std::string>()) << name;
  }
}

TEST(CacheFiles, OnlyWhatCanBeMadeAgainIsClearedAndOnlyWhatFitsTravels) {
  const struct {
    const char *folder, *name;
    bool travels, cleared;
  } files[] = {{"m1", "proxy-1920.mp4", true, true},
               {"m1", "master-2160.lut-abc-50.mp4", false, true},
               {"m1", "master-2160.mov", false, false},
               {"m1", "proxy.mp4", true, false},
               {"m1", "rev-0-900.master.mp4", false, false},
               {"m1", "notes.txt", false, false},
               {"m1", "audio.wav", false, false},
               {"transcribe", "audio.wav", false, true}};
  for (const auto& [folder, name, travels, cleared] : files) {
    const Kind* kind = kind_of(folder, name);
    EXPECT_EQ(kind && kind->travels, travels) << folder << "/" << name;
    EXPECT_EQ(kind && kind->cleared, cleared) << folder << "/" << name;
  }
}

}  // namespace
}  // namespace ovr::cache
