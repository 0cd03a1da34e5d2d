#include "app/references/details.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "app/references/busy.h"
#include "ovr-auto/style/summary.h"
#include "ovr-core/files.h"
#include "ovr-core/given_folder.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/numbers.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-media/encode.h"

namespace ovr::references {
namespace fs = std::filesystem;
namespace {

constexpr int kSheetVersion = 2;

Json value(const Json& object, std::string_view key) {
  const Json* found = member(object, key);
  return found ? *found : Json();
}

// The page's address of a file in the folder.
std::string url_of(const ProjectDir& project, const Folder& folder, std::string_view file) {
  return "ref/" + project.id() + "/" + folder.id() + "/" + std::string(file);
}

std::string frame_name(const std::string& file) { return "frames/" + file; }

// What both answers tell, read once.
struct Facts {
  Json record, sheet, summary;
  std::string state;
  std::vector<Json> frames;
};

Facts facts_of(const Folder& folder) {
  Facts facts{.record = folder.record().value_or(Json()),
              .sheet = folder.sheet().value_or(Json()),
              .frames = folder.frames()};
  for (auto& frame : facts.frames) {
    frame["path"] = to_utf8((folder.pictures() / s(frame, "file")).string());
  }
  const Json* error = member(facts.record, "error");
  facts.state = "new";
  if (error && error->is_string()) facts.state = "failed";
  if (facts.sheet.is_null()) return facts;
  if (is_file(folder.video())) facts.state = "ready";
  if (std::string summary = style::summary(facts.sheet); !summary.empty()) {
    facts.summary = std::move(summary);
  }
  return facts;
}

// Of a project's entry, or of the record where the entry tells nothing.
Json told(const Json& entry, const Json& record, const char* key) {
  Json own = value(entry, key);
  return own.is_null() ? value(record, key) : own;
}

Json item(const ProjectDir& project, const std::string& id, const Json* entry) {
  const auto folder = existing(project, id);
  const Facts facts = folder ? facts_of(*folder) : Facts{.state = "missing"};
  const Json listed = entry ? *entry : Json();
  Json item = {{"id", id},
               {"state", facts.state},
               {"duration", value(facts.record, "duration")},
               {"inProject", entry != nullptr},
               {"onDisk", folder.has_value()},
               {"summary", facts.summary},
               {"frames", Json::array()}};
  for (const char* key : {"name", "source", "url", "error"}) {
    item[key] = told(listed, facts.record, key);
  }
  if (facts.state != "ready" && s(listed, "state") == "failed") item["state"] = "failed";

  const std::string own = s(listed, "note"), earlier = s(facts.record, "noteAtAnalysis");
  const bool is_own = !trim(own).empty();
  const std::string_view note = trim(is_own ? own : earlier);
  item["note"] = note;
  item["noteFrom"] = note.empty() ? Json() : Json(is_own ? "project" : "analysis");
  for (const auto& frame : facts.frames) {
    Json& shown = item["frames"].emplace_back();
    for (const char* key : {"file", "t", "why", "path"}) shown[key] = value(frame, key);
  }
  return item;
}

double number_or(const Json& object, std::string_view key, double otherwise) {
  const Json number = value(object, key);
  return number.is_number() ? number.get<double>() : otherwise;
}

}  // namespace

Result<Json> get(const ProjectDir& project, std::string_view id) {
  const auto folder = existing(project, id);
  if (!folder) return fail(folder.error());
  Facts facts = facts_of(*folder);
  for (auto& frame : facts.frames) {
    frame["url"] = url_of(project, *folder, frame_name(s(frame, "file")));
  }
  const auto address = [&](const fs::path& file) {
    return is_file(file) ? Json(url_of(project, *folder, file.filename().string())) : Json();
  };
  Json answer = {
      {"id", id},
      {"state", facts.state},
      {"info", facts.record},
      {"summary", facts.summary},
      {"stale", !facts.sheet.is_null() && value(facts.sheet, "version") != kSheetVersion},
      {"frames", facts.frames},
      {"words", nullptr},
      {"thumb", address(folder->thumb())},
      {"video", address(folder->video())},
      {"folder", to_utf8(folder->path.string())}};
  answer["sheet"] = std::move(facts.sheet);
  if (const std::string job = job_on(*folder); !job.empty()) answer["job"] = job;
  if (folder->interrupted()) {
    answer["interrupted"] = true;
    answer["message"] = "The analysis stopped because the app was closed. Press Analyse again.";
  }
  return answer;
}

Json list(const ProjectDir& project, const Json& json) {
  const Json& listed = list_in(json, "references");
  Json items = Json::array();
  for (const auto& id : known_ids(project, json)) {
    const auto entry =
        std::ranges::find_if(listed, [&](const Json& one) { return s(one, "id") == id; });
    items.push_back(item(project, id, entry == listed.end() ? nullptr : &*entry));
  }
  return items;
}

Result<Json> frames_at(const Tools& tools, const ProjectDir& project, const Folder& folder,
                       const std::vector<double>& times) {
  const Json record = folder.record().value_or(Json());
  const double length = number_or(record, "duration", std::numeric_limits<double>::infinity());
  const bool wide = number_or(record, "width", 0) > number_or(record, "height", 1);
  if (const auto error = given::make(folder.path, folder.pictures()))
    return fail(plain("Could not save the frames.", error));

  Json frames = Json::array();
  for (const double t : times) {
    if (!std::isfinite(t) || t < 0 || t > length + 0.05) {
      return fail(number_text(t) + " s is outside this video (it is " + number_text(length, 1) +
                  " s long).");
    }
    const double at = std::min(t, std::max(length - 0.04, 0.0));
    const long long ms = std::llround(at * 1000);
    const std::string file = "at-" + std::to_string(ms) + ".jpg";
    const fs::path picture = folder.pictures() / file;
    // Sound makes a file longer than its pictures: behind the last one, that one stands.
    const auto attempts = [&](const fs::path& out) {
      std::vector<Args> runs;
      for (const double earlier : {0.0, 0.5, 10.0}) {
        const Args part = {"-ss", number_text(std::max(at - earlier, 0.0), 3)};
        const Args last = {"-t", number_text(earlier)}, first = {"-frames:v", "1"};
        runs.push_back((earlier > 0 ? part + last : part) + input(folder.video()) +
                       (earlier > 0 ? Args() : first) +
                       Args{"-vf", wide ? "scale=720:-2" : "scale=-2:720", "-q:v", "4", "-update",
                            "1", out.string()});
      }
      return runs;
    };
    const char* const failed = "Could not take a frame from this video.";
    const auto made = ovr::make_copy(tools,
                                     {.target = picture,
                                      .attempts = attempts,
                                      .failed = failed,
                                      .not_saved = "Could not save the frames.",
                                      .made_from = {folder.video()}},
                                     {}, Cancel());
    if (!made) return fail(made.error());
    frames.push_back({{"t", static_cast<double>(ms) / 1000},
                      {"file", file},
                      {"path", to_utf8(picture.string())},
                      {"url", url_of(project, folder, frame_name(file))}});
  }
  return Json{{"frames", frames}};
}

}  // namespace ovr::references
