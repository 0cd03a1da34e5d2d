// What is read out of names, links and stored measurements of reference videos.
#include <gtest/gtest.h>

#include <atomic>

#include "app/references/busy.h"
#include "app/references/download.h"
#include "app/references/look.h"
#include "app/references/suggest.h"
#include "ovr-core/proc.h"
#include "tests/core/processes.h"
#include "tests/support/temp_dir.h"

namespace ovr::references {
namespace {

namespace fs = std::filesystem;

TEST(References, AreNamedAfterWhatWasDownloaded) {
  for (const auto& [file, title] : std::initializer_list<std::pair<const char*, const char*>>{
           {"My_first_video [dQw4].mp4", "My first video"},
           {"clip.webm", "clip"},
           {"___ [x1].mp4", "Video from a link"},
           {"[abc].mp4", "[abc]"}}) {
    EXPECT_EQ(title_of(file), title) << file;
  }
  std::string longest;
  for (int i = 0; i < 120; ++i) longest += "é";
  EXPECT_EQ(title_of(longest + "é.mp4"), longest);
}

TEST(References, TellOfInstagramOnlyForItsOwnLinks) {
  const std::string sentence = "This video is private, so it cannot be downloaded.";
  for (const auto& [link, own] : std::initializer_list<std::pair<const char*, bool>>{
           {"https://www.INSTAGRAM.com/reel/1", true},
           {"https://instagr.am?x", true},
           {"https://notinstagram.com/1", false},
           {"https://one.org/instagram.com", false}}) {
    EXPECT_EQ(explained(link, sentence) != sentence, own) << link;
  }
  EXPECT_EQ(explained("https://instagram.com/1", "Cancelled"), "Cancelled");
}

Json suggested(const char* sheet, const Json& project = Json::object()) {
  static const std::string looks =
      "x\nexport const CAPTION_LOOK = {\n  \"bold-pop\": { size: 0.08 },\n  clean: { size: 0.06, "
      "a: 1 "
      "},\n};\n  other: { size: 9 }";
  const Json calm = {{"motion", {{"punchInShare", 0}}}, {"captions", {{"present", false}}}};
  return suggest({*parse_json(sheet), calm}, project, looks);
}

TEST(References, SuggestWhatTheyDo) {
  const Json tight = suggested(R"({"sound": {"pauses": {"p75": 0.15, "median": 0.2}}})");
  EXPECT_EQ(tight["autocut"]["minPause"], 0.2);
  EXPECT_EQ(tight["autocut"]["padAfter"], 0.08);

  const char* captions =
      R"({"captions": {"present": true, "y": 0.8, "height": 0.045, "medianOnScreen": 0.3}})";
  const Json placed = suggested(captions, {{"captions", {{"style", "clean"}}}});
  EXPECT_EQ(placed["captions"],
            (Json{{"y", 0.8}, {"maxWords", 1}, {"size", 1.78}, {"height", 0.045}}));
  EXPECT_EQ(placed["why"][0],
            "Captions: placed 80 % down the frame, about 1 word at a time (estimated from how long "
            "each caption stays).");
  EXPECT_TRUE(
      suggested(captions, {{"captions", {{"style", "other"}}}})["captions"]["size"].is_null());

  const Json lively = suggested(R"({
    "pace": {"transitions": [{"kind": "fade", "dir": "left"}, {"kind": "whip", "dir": "left"},
                             {"kind": "slide", "dir": "right"}, {"kind": "cut", "dir": "right"}],
             "cuts": [{"punch": 1.3}, {"punch": 0.8}, {"punch": 1.05}, {}]},
    "motion": {"punchInShare": 0.25, "zooms": [{"scale": 1.2}, {"scale": 0.9}]}})");
  EXPECT_EQ(lively["transitions"], (Json{"blur", "whip-left", "whip-right"}));
  EXPECT_EQ(lively["effects"], (Json{"slow-zoom-in", "slow-zoom-out", "punch-in"}));
  EXPECT_EQ(lively["punch"], (Json{{"scale", 1.25}, {"every", 2}}));
}

TEST(References, SuggestNothingFromDamagedSheets) {
  for (const char* sheet :
       {"[]", R"({"sound": 3, "captions": {"present": 1}, "pace": {"cuts": {"punch": 2}}})",
        R"({"motion": {"punchInShare": 1, "zooms": [null, {"scale": "2"}]},
            "pace": {"cuts": [{"punch": 0}], "transitions": [{"kind": 5}, 7]}})"}) {
    const Json none = suggested(sheet);
    EXPECT_EQ(none["why"], Json::array()) << sheet;
    EXPECT_TRUE(none["punch"].is_null() && none["autocut"].is_null()) << sheet;
  }
}

// One job works on three videos; the second is taken away before its turn, the first in the middle.
TEST(References, AreMatchedByClipsOfOneFrame) {
  const TempDir dir;
  const Tools tools = discover();
  const fs::path clip = dir.path / "clip.mp4";
  Command command = tools.command(*tools.ffmpeg);
  command.args = {"-v",        "error", "-f",         "lavfi", "-i", "color=red:s=64x64:r=30",
                  "-frames:v", "1",     clip.string()};
  const auto made = run(command, {});
  ASSERT_TRUE(made && made->code == 0);
  const std::vector<style::Pixel> grey(100, {90, 90, 90});
  const auto match = match_look(tools, {style::colour_stats(grey)}, {{clip, 1.0 / 30}},
                                [](double, std::string_view) {}, {});
  ASSERT_TRUE(match) << match.error();
  EXPECT_GT((*match)["before"]["chroma"], 0.9);
  EXPECT_EQ((*match)["after"]["chroma"], 0);
  EXPECT_EQ((*match)["strength"], 1);
}

TEST(References, LeaveASharedJobAlone) {
  Jobs jobs;
  const std::vector<Folder> folders = {{"/a"}, {"/b"}, {"/c"}};
  std::atomic<bool> began = false;
  const JobBody body = [&](const Ctx& job) -> Result<Json> {
    Json done = Json::array();
    for (const auto& folder : folders) {
      const auto worked = work_on(folder, job, [&](const Cancel& cancel) -> Result<Json> {
        began = true;
        if (folder.path == "/a") soon([&] { return cancel.is_cancelled(); });
        return folder.path.string();
      });
      done.push_back(worked ? *worked : Json(worked.error()));
    }
    return done;
  };
  const std::string id = (*start_on(folders, jobs, "reference", "", body))["job"];
  soon([&] { return began.load(); });
  EXPECT_EQ(job_on(folders[2]), id);
  EXPECT_EQ((*start_on({folders[2]}, jobs, "reference-prepare", "", body))["job"], id);
  EXPECT_EQ(start_on({folders[2]}, jobs, "reference", "", body).error(), busy_message("reference"));
  let_go(folders[1]);
  let_go(folders[0]);
  soon([&] { return (*jobs.get(id))["state"] != "running"; });
  EXPECT_EQ((*jobs.get(id))["result"], (Json{"Cancelled", "Cancelled", "/c"}));
  EXPECT_EQ(job_on(folders[2]), "");
}

}  // namespace
}  // namespace ovr::references
