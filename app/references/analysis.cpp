#include "app/references/analysis.h"

#include <chrono>

#include "app/references/busy.h"
#include "app/references/copy.h"
#include "ovr-auto/style/analyse.h"
#include "ovr-auto/style/summary.h"
#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/numbers.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-media/probe.h"

namespace ovr::references {
namespace {

constexpr int kSheetVersion = 2;

// What the copy is like: as the record says, or as the file itself tells.
Result<style::VideoInfo> info_of(const Tools& tools, const Folder& folder) {
  const Json record = folder.record().value_or(Json());
  const Json *fps = member(record, "fps"), *duration = member(record, "duration"),
             *width = member(record, "width"), *height = member(record, "height");
  if (fps && fps->is_number() && duration && duration->is_number() && width &&
      width->is_number_unsigned() && height && height->is_number_unsigned()) {
    return style::VideoInfo{*fps, *duration, *width, *height};
  }
  const auto media = probe(tools, folder.video());
  if (!media) return fail(kNotAVideo);
  return style::VideoInfo{media->fps, media->duration, media->width, media->height};
}

// "Listening to the sound…" as the end of a longer sentence.
std::string continued(std::string_view sentence) {
  constexpr std::string_view dots = "…";
  while (sentence.ends_with(dots)) sentence.remove_suffix(dots.size());
  return lower_text(sentence) + std::string(dots);
}

Result<Json> measure(const Tools& tools, const Folder& folder, const std::string& note,
                     const Report& report, const Cancel& cancel) {
  if (!is_file(folder.video())) return fail(kNotReady);
  const auto info = info_of(tools, folder);
  if (!info) return fail(info.error());
  const Marker marker(folder);
  const auto start = std::chrono::steady_clock::now();
  const auto sheet = style::analyse(tools, folder.path, *info, note, now_iso(), report, cancel);
  if (!sheet) return fail(sheet.error());
  const std::chrono::duration<double> took = std::chrono::steady_clock::now() - start;
  log("za-rerezav: analysed " + folder.id() + " (" + number_text(info->duration, 1) +
      " s of video) in " + number_text(took.count(), 1) + " s");
  const auto kept = folder.update_info({{"sheetVersion", kSheetVersion},
                                        {"noteAtAnalysis", note},
                                        {"analysed", now_iso()},
                                        {"error", nullptr}});
  if (!kept) return kept;
  return Json{{"ok", true},
              {"summary", style::summary(*sheet)},
              {"sheetVersion", kSheetVersion},
              {"noteAtAnalysis", note}};
}

}  // namespace

Result<Json> analyse(const Tools& tools, const ProjectDir& project, const std::vector<Wish>& wishes,
                     const Ctx& job) {
  Json sheets = Json::array();
  for (std::size_t i = 0; i < wishes.size(); ++i) {
    const auto& [id, note] = wishes[i];
    const double count = static_cast<double>(wishes.size()), done = static_cast<double>(i) / count;
    const std::string label =
        "Analysing video " + std::to_string(i + 1) + " of " + std::to_string(wishes.size());
    const Report report = [&](double fraction, std::string_view sentence) {
      job.progress(done + fraction / count, label + ": " + continued(sentence));
    };
    job.progress(done, label + "…");
    const auto folder = existing(project, id);
    Result<Json> outcome =
        folder ? work_on(*folder, job,
                         [&](const Cancel& cancel) {
                           return noted(*folder, measure(tools, *folder, note, report, cancel));
                         })
               : fail(folder.error());
    if (job.cancel.is_cancelled()) return fail(kCancelled);
    if (!outcome && outcome.error() == kCancelled) continue;  // only this video was taken away
    if (!outcome) outcome = Json{{"ok", false}, {"error", outcome.error()}};
    (*outcome)["id"] = id;
    sheets.push_back(std::move(*outcome));
  }
  return Json{{"sheets", sheets}};
}

}  // namespace ovr::references
