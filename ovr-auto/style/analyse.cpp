#include "ovr-auto/style/analyse.h"

#include <system_error>

#include "ovr-auto/style/layout.h"
#include "ovr-auto/style/measure.h"
#include "ovr-auto/style/pictures.h"
#include "ovr-auto/write_json.h"
#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/numbers.h"
#include "ovr-core/result.h"
#include "ovr-media/make_file.h"

namespace fs = std::filesystem;

namespace ovr::style {
namespace {

constexpr const char* kNotSaved = "Could not save the analysis on this computer.";

Result<Measured> look_and_listen(const Tools& tools, const fs::path& video, const VideoInfo& info,
                                 const Report& report, const Cancel& cancel) {
  const Bar looking{report, 0, 0.6, "Looking at the pictures…"};
  looking.at(0);
  const auto pics = read_pics(tools, video, info, looking, cancel);
  if (!pics) return fail(pics.error());

  report(0.6, "Listening to the sound…");
  const auto sound = read_sound(tools, video, cancel);  // many videos have none
  if (cancel.is_cancelled()) return fail(kCancelled);

  report(0.68, "Measuring cuts, captions and colours…");
  Measured measured = measure(*pics, sound ? &*sound : nullptr, info);
  if (flag(measured.sheet.layout, "graphics")) {
    layout::refine(tools, video, info, measured.sheet.layout, cancel);
  }
  if (cancel.is_cancelled()) return fail(kCancelled);
  return measured;
}

// The list of all pictures that lie in a folder, contact sheets first.
Json list_pictures(const std::vector<ContactSheet>& sheets, const std::vector<KeyFrame>& frames,
                   double fps, const fs::path& folder) {
  Json list = Json::array();
  for (const auto& [name, times] : sheets) {
    const std::string number = name.substr(name.find('-') + 1);
    const std::string from = number_text(std::round(times.front()), 0);
    const std::string to = number_text(std::round(times.back()), 0);
    list.push_back({{"file", name + ".jpg"},
                    {"t", times.front()},
                    {"times", times},
                    {"why", "contact sheet " + number + " (" + from + " to " + to +
                                " s, 12 frames, left to right, top to bottom)"}});
  }
  for (const auto& [frame, name, why] : frames) {
    if (!is_file(folder / (name + ".jpg"))) continue;
    list.push_back({{"file", name + ".jpg"}, {"t", rounded(frame / fps, 2)}, {"why", why}});
  }
  return list;
}

// Puts the files of a new analysis into the places of the last one.
Result<void> replace(const fs::path& made, const fs::path& folder) {
  for (const char* name : {kFramesFolder, kFrames, kSheet}) {
    if (const auto error = exchange(made / name, folder / name)) {
      return fail(plain(kNotSaved, error));
    }
  }
  return {};
}

}  // namespace

Result<Json> analyse(const Tools& tools, const fs::path& folder, const VideoInfo& info,
                     const std::string& note, const std::string& made, const Report& report,
                     const Cancel& cancel) {
  const fs::path video = folder / kVideo;
  if (!is_file(video)) return fail("This video is not ready yet. Add it again.");
  auto measured = look_and_listen(tools, video, info, report, cancel);
  if (!measured) return fail(measured.error());
  auto& [sheet, key_frames] = *measured;
  sheet.note = note;
  sheet.made = made;
  const Json json = to_json(sheet);

  // All that is new grows in a hidden folder: a stop leaves the last analysis as it was.
  const Unfinished work{temporary_for(folder / "analysis")};
  const fs::path frames = work.path / kFramesFolder;
  std::error_code error;
  if (!fs::create_directory(work.path, error) || !fs::create_directory(frames, error)) {
    return fail(plain("Could not save the key frames.", error));
  }
  const int count = static_cast<int>(std::lround(sheet.analysed_seconds * sheet.analysed_fps));
  const auto sheets = write_pictures(tools, video, info, count, key_frames, frames, report, cancel);
  if (!sheets) return fail(sheets.error());

  const Json list = list_pictures(*sheets, key_frames, sheet.analysed_fps, frames);
  for (const auto& [name, value] : {std::pair{kFrames, &list}, {kSheet, &json}}) {
    if (const auto written = write_json(work.path / name, *value); !written) {
      return fail(written.error());
    }
  }
  if (cancel.is_cancelled()) return fail(kCancelled);
  if (const auto placed = replace(work.path, folder); !placed) return fail(placed.error());
  report(1, "Done.");
  return json;
}

}  // namespace ovr::style
