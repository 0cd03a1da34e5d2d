/*
 * Answers what the page and assistants ask about reference videos. A request finds its project,
 * checks its arguments and then answers at once or starts a job, whose answer it hands back.
 * Copying, downloading, analysing and colour matching run as jobs; their functions capture by
 * value because they go on after the request has returned. The project's own file is only read
 * here: a new video gets its folder and record on disk, and reference_add returns the entries that
 * belong in the project's list.
 */
#include "app/references/requests.h"

#include <algorithm>

#include "app/projects/media_files.h"
#include "app/projects/requests.h"
#include "app/references/analysis.h"
#include "app/references/busy.h"
#include "app/references/copy.h"
#include "app/references/details.h"
#include "app/references/download.h"
#include "app/references/look.h"
#include "app/references/suggest.h"
#include "ovr-auto/link.h"
#include "ovr-core/environment.h"
#include "ovr-core/files.h"
#include "ovr-core/given_folder.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/names.h"
#include "ovr-core/random.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"

namespace ovr {
namespace fs = std::filesystem;
using namespace references;
namespace {

constexpr const char* kBadLink =
    "Please paste a full web link to a video page (YouTube, TikTok or Instagram).";
constexpr const char* kNotAnalysed = "Analyse the videos first.";

Result<ProjectDir> project_of(const App& app, const Json& args) {
  return store_of(app).dir(s(args, "projectId"));
}

// Entries that are not text are passed over, so a list of numbers alone counts as empty for the
// callers.
std::vector<std::string> texts(const Json& args, const char* key) {
  std::vector<std::string> found;
  for (const auto& one : list_in(args, key)) {
    if (one.is_string()) found.push_back(one);
  }
  return found;
}

// The video that `id` names.
Result<Folder> folder_of(const App& app, const Json& args) {
  const auto project = project_of(app, args);
  if (!project) return fail(project.error());
  return existing(*project, s(args, "id"));
}

// What was measured of each of the videos that `ids` names.
Result<std::vector<Json>> sheets_of(const ProjectDir& project, const Json& args) {
  // Every id has to be valid and name a video that still exists, or the whole request fails. A
  // video without a sheet is merely left out, so the answer can be shorter than the ids and must
  // not be matched to them by position. It is never empty: with no sheet at all the request fails.
  const auto ids = texts(args, "ids");
  if (ids.empty()) return fail("Say which videos (\"ids\").");
  const auto bad = std::ranges::find_if_not(ids, id_ok);
  if (bad != ids.end()) return fail("\"" + *bad + "\" is not a reference id.");
  std::vector<Json> sheets;
  for (const auto& id : ids) {
    const auto folder = existing(project, id);
    if (!folder) return fail(folder.error());
    if (auto sheet = folder->sheet()) sheets.push_back(std::move(*sheet));
  }
  if (sheets.empty()) return fail(kNotAnalysed);
  return sheets;
}

Result<Json> start_copy(App& app, const std::string& project, const Folder& folder,
                        const fs::path& source) {
  // The job has its own copies of the folder, the path and the tools, since the caller's are gone
  // by the time it runs.
  return start_on({folder}, app.jobs, "reference-prepare", project,
                  [=, tools = app.tools()](const Ctx& job) {
                    return work_on(folder, job, [&](const Cancel& cancel) {
                      return noted(folder, make_copy(tools, folder, source, job.report(), cancel));
                    });
                  });
}

Result<Json> start_download(App& app, const std::string& project, const Folder& folder,
                            const std::string& link) {
  return start_on({folder}, app.jobs, "reference-download", project,
                  [=, tools = app.tools()](const Ctx& job) {
                    return work_on(folder, job, [&](const Cancel& cancel) {
                      return download(tools, folder, link, job.report(), cancel);
                    });
                  });
}

// Makes the folder of a new video; answers what the page puts into the project's list.
Result<Json> create(const ProjectDir& project, const std::string& id, Json record) {
  // ref_dir gives the place even though nothing is there yet; existing would refuse it, because
  // the record is written only further down.
  const auto folder = ref_dir(project, id);
  if (!folder) return fail(folder.error());
  const auto made = project.make(folder->path, "Could not make the Za-Rerezav folder.");
  if (!made) return fail(made.error());
  record["id"] = id;
  record["added"] = now_iso();
  const auto written = folder->update_info(record);
  if (!written) return fail(written.error());
  // From here on the record on disk and the answer differ: the original path stays in the file and
  // is not told, while the note and the state are only in the answer.
  record.erase("original");
  record["note"] = "";
  record["state"] = "new";
  return record;
}

Result<Json> add_file(const ProjectDir& project, const std::string& id, const std::string& path,
                      const Media& media) {
  auto added = create(project, id, {{"source", "file"}, {"name", media.name}, {"original", path}});
  if (!added) return added;
  // Added after create has written the record, so these measures reach the page's entry but not
  // the file on disk. A video longer than kLongest is listed with kLongest as its duration.
  added->update({{"duration", std::min(media.duration, kLongest)},
                 {"width", media.width},
                 {"height", media.height},
                 {"fps", media.fps}});
  return added;
}

// The numbers that tell a video's colours, of a stored sheet.
std::optional<style::ColourStats> colours_of(const Json& sheet) {
  // An entry that is not a number is dropped and leaves the count short, so a damaged list ends as
  // no colours instead of shifted ones.
  std::vector<double> numbers;
  for (const auto& one : list_in(object_in(sheet, "colour"), "stats")) {
    if (one.is_number()) numbers.push_back(one);
  }
  style::ColourStats stats{};
  if (numbers.size() != stats.size()) return std::nullopt;
  std::ranges::copy(numbers, stats.begin());
  return stats;
}

// The first videos among these media; what is not a video takes up no place.
std::vector<Clip> clips_of(const ProjectDir& project, const std::vector<std::string>& ids) {
  // Counts accepted clips, not ids: four pictures followed by eight videos give the first six of
  // those videos.
  constexpr std::size_t most = 6;
  std::vector<Clip> clips;
  for (const auto& id : ids) {
    if (clips.size() == most) break;
    const auto media = record_of(project, id);
    if (!media || media->kind != "video") continue;
    // The cached proxy.mp4 is preferred and the media's own file stands in when there is none.
    // Media with neither file is left out without an error. The duration comes from the media's
    // record in both cases.
    const fs::path preview = project.in_cache(id, "proxy.mp4");
    const fs::path file = is_file(preview) ? preview : fs::path(media->path);
    if (is_file(file)) clips.push_back({file, media->duration});
  }
  return clips;
}

// Each media once, in the order of first use in the clips list. The order matters, as clips_of
// stops after the first six videos.
std::vector<std::string> media_on_timeline(const Json& project) {
  std::vector<std::string> ids;
  for (const auto& clip : list_in(project, "clips")) {
    const std::string id = s(clip, "media");
    if (!id.empty() && std::ranges::find(ids, id) == ids.end()) ids.push_back(id);
  }
  return ids;
}

}  // namespace

Result<Json> reference_list(App& app, const Json& args) {
  const auto project = project_of(app, args);
  if (!project) return fail(project.error());
  const auto json = store_of(app).open(project->id());
  if (!json) return fail(json.error());
  return references::list(*project, *json);
}

Result<Json> reference_get(App& app, const Json& args) {
  const auto project = project_of(app, args);
  if (!project) return fail(project.error());
  return references::get(*project, s(args, "id"));
}

Result<Json> reference_add(App& app, const Json& args) {
  const auto project = project_of(app, args);
  if (!project) return fail(project.error());
  const auto json = store_of(app).open(project->id());
  if (!json) return fail(json.error());
  // Includes videos that have a folder but are not in the project's list, so they count towards
  // the limit and their ids are not given out again.
  auto known = known_ids(*project, *json);
  const std::string text = s(args, "url");
  const std::string link(trim(text));
  const auto paths = texts(args, "paths");
  if (link.empty() && paths.empty()) return fail("Drop a video or paste a link.");
  // Paths count before they are looked at, also those that would be refused. With a limit of 8 and
  // 6 known videos, two paths and a link make 9, and nothing is added.
  if (known.size() + paths.size() + (link.empty() ? 0 : 1) > kMost) {
    return fail("A project can learn from 8 videos at most. Remove one first.");
  }
  // Each new id joins the known ones at once, so a second video of the same request cannot draw
  // it. The function returns a copy of the text, which stays valid when the vector grows.
  const auto next_id = [&] { return known.emplace_back(new_id(known)); };

  Json added = Json::array(), refused = Json::array();
  for (const auto& path : paths) {
    const auto media = check_file(app.tools(), path);
    if (!media) {
      // A file that does not pass is reported beside the others and does not stop them; a folder
      // that cannot be made ends the request.
      refused.push_back({{"path", path}, {"error", media.error()}});
      continue;
    }
    auto one = add_file(*project, next_id(), path, *media);
    if (!one) return one;
    added.push_back(std::move(*one));
  }
  Json answer = Json::object();
  if (!link.empty()) {
    const auto url = link::check_url(link);
    if (!url) return fail(kBadLink);
    auto one =
        create(*project, next_id(), {{"source", "link"}, {"url", *url}, {"name", kLinkName}});
    if (!one) return one;
    auto job = start_download(app, project->id(), *ref_dir(*project, s(*one, "id")), *url);
    if (!job) return job;
    added.push_back(std::move(*one));
    answer = std::move(*job);
  }
  // Nothing added means that there was no link and each path was refused, because a link either
  // adds an entry or has already returned. So there is a first refusal to tell.
  if (added.empty()) return fail(s(refused.front(), "error"));
  // With a link the answer starts out as what the job's start returned, and the two lists are put
  // into it; with files alone it has just the lists.
  answer["references"] = std::move(added);
  answer["refused"] = std::move(refused);
  return answer;
}

Result<Json> reference_prepare(App& app, const Json& args) {
  const auto folder = folder_of(app, args);
  if (!folder) return fail(folder.error());
  const fs::path path = s(args, "path");
  // A relative path would depend on the folder that the program happens to run in. An empty path
  // is refused here too.
  if (!path.is_absolute()) return fail("A file path is not valid.");
  return start_copy(app, s(args, "projectId"), *folder, path);
}

Result<Json> reference_download(App& app, const Json& args) {
  const auto folder = folder_of(app, args);
  if (!folder) return fail(folder.error());
  const auto url = link::check_url(s(args, "url"));
  if (!url) return fail(kBadLink);
  // A job that already works on this video is answered in place of a second one, and before the
  // record is changed under it.
  if (const std::string job = job_on(*folder); !job.empty()) return Json{{"job", job}};
  // The null clears the error of an earlier try, so the new download does not start with it.
  const auto kept = folder->update_info({{"url", *url}, {"source", "link"}, {"error", nullptr}});
  if (!kept) return kept;
  return start_download(app, s(args, "projectId"), *folder, *url);
}

Result<Json> reference_remove(App& app, const Json& args) {
  const auto project = project_of(app, args);
  if (!project) return fail(project.error());
  // ref_dir and not existing, so that a folder which has lost its record can still be removed.
  const auto folder = ref_dir(*project, s(args, "id"));
  if (!folder) return fail(folder.error());
  std::error_code error;
  // A video that is already gone counts as removed, which lets the same request be sent twice.
  if (!fs::exists(folder->path, error)) return Json::object();
  let_go(*folder);
  bool gone = false;
  if (env("OVR_TEST_HOOKS") == "1" && env("OVR_TEST_NO_TRASH")) {
    const fs::path trash = app.tools().projects_dir / ".test-trash";
    fs::create_directory(trash, error);
    // The random ending lets folders with the same id lie side by side in the test's trash.
    fs::rename(folder->path, trash / (folder->id() + "-" + random_hex(3)), error);
    gone = !error;
  } else {
    const Fd parent = given::hold_parent(project->path(), folder->path);
    gone = parent && move_to_trash(folder->path, parent.get());
  }
  if (!gone) return fail("Could not move the video to the Trash.");
  return Json::object();
}

Result<Json> reference_analyse(App& app, const Json& args) {
  const auto project = project_of(app, args);
  if (!project) return fail(project.error());
  if (flag(args, "whisper")) {
    return fail("Listening to the speech of reference videos is not in this version.");
  }
  const Json& items = list_in(args, "items");
  if (items.empty()) return fail("Say which videos to analyse (\"items\").");
  // Both lists are filled in step: the folders tell start_on what the job works on, the wishes
  // tell analyse what to learn. The job starts only after the last item has passed, so one bad
  // note means that nothing is analysed.
  std::vector<Wish> wishes;
  std::vector<Folder> folders;
  for (const auto& item : items) {
    const std::string id = s(item, "id"), text = s(item, "note");
    const auto folder = ref_dir(*project, id);
    if (!folder) return fail("\"" + id + "\" is not a reference id.");
    const std::string note(trim(text));
    // Counted in characters after trimming, not in bytes: two accented letters between spaces
    // count as 2 and are too short, whatever their length in UTF-8.
    const std::size_t length = characters(note).size();
    if (length < 3) return fail("Write what to learn from each video first.");
    if (length > 500) return fail("A note can be 500 characters at most.");
    wishes.push_back({id, note});
    folders.push_back(*folder);
  }
  // The project is captured by name to store the ProjectDir itself; the plain capture would copy
  // the Result around it.
  return start_on(folders, app.jobs, "reference", project->id(),
                  [=, tools = app.tools(), project = *project](const Ctx& job) {
                    return analyse(tools, project, wishes, job);
                  });
}

Result<Json> reference_suggest(App& app, const Json& args) {
  const auto project = project_of(app, args);
  if (!project) return fail(project.error());
  const auto sheets = sheets_of(*project, args);
  if (!sheets) return fail(sheets.error());
  const auto json = store_of(app).open(project->id());
  if (!json) return fail(json.error());
  return suggest(*sheets, *json, read_file(app.stage_dir / "model/captions-look.js").text);
}

Result<Json> reference_match_look(App& app, const Json& args) {
  const auto project = project_of(app, args);
  if (!project) return fail(project.error());
  const auto sheets = sheets_of(*project, args);
  if (!sheets) return fail(sheets.error());
  std::vector<style::ColourStats> videos;
  for (const auto& sheet : *sheets) {
    if (const auto colours = colours_of(sheet)) videos.push_back(*colours);
  }
  // match_look averages over these videos and needs at least one. Sheets whose colours cannot be
  // read were skipped above, so having sheets is not enough.
  if (videos.empty()) return fail(kNotAnalysed);
  const auto json = store_of(app).open(project->id());
  if (!json) return fail(json.error());
  const auto named = texts(args, "mediaIds");
  // Media named in the request take the place of the timeline's and are not mixed with them.
  const auto clips = clips_of(*project, named.empty() ? media_on_timeline(*json) : named);
  // match_look divides its 12 pictures by the number of clips, so an empty list must not get
  // there.
  if (clips.empty()) {
    return fail("Put a video on the timeline first, so its colours can be matched.");
  }
  // Started without start_on: the colours are already in memory, so this job works on no reference
  // folder.
  return app.jobs.start("reference-look", project->id(), [=, tools = app.tools()](const Ctx& job) {
    return match_look(tools, videos, clips, job.report(), job.cancel);
  });
}

Result<Json> reference_frames(App& app, const Json& args) {
  const auto project = project_of(app, args);
  if (!project) return fail(project.error());
  const auto folder = existing(*project, s(args, "id"));
  if (!folder) return fail(folder.error());
  // existing only vouches for the record, which is written before the video has been fetched or
  // copied.
  if (!is_file(folder->video())) return fail(kNotReady);
  std::vector<double> times;
  for (const auto& one : list_in(args, "at")) {
    if (one.is_number()) times.push_back(one);
  }
  constexpr std::size_t most = 12;
  if (times.empty()) return fail("Say at which seconds (\"at\": [1.5, 3]).");
  // Too many times are refused, not cut, so the answer never leaves out a moment without saying
  // so.
  if (times.size() > most) return fail("Ask for 12 frames at most.");
  return frames_at(app.tools(), *project, *folder, times);
}

std::optional<Served> reference_route(App& app, std::string_view rest) {
  // "p1/r-0a1b2c/thumb.jpg" has its slashes at 2 and 11, which gives the project "p1", the video
  // "r-0a1b2c" and the file "thumb.jpg". Without a slash, first + 1 wraps round to 0, and the test
  // below turns the path away.
  const auto first = rest.find('/'), second = rest.find('/', first + 1);
  if (first == std::string_view::npos || second == std::string_view::npos) return std::nullopt;
  const auto id = rest.substr(0, first);
  // Checked before it is joined to the projects folder, because the text comes straight from the
  // request's path.
  if (!safe_name(id)) return std::nullopt;
  const auto folder = ref_dir(ProjectDir(app.tools().projects_dir / id),
                              rest.substr(first + 1, second - first - 1));
  // What follows the second slash may have a slash of its own, for a picture in the frames folder;
  // served decides which names it accepts.
  const auto file = folder ? folder->served(rest.substr(second + 1)) : std::nullopt;
  if (!file) return std::nullopt;
  return Served{.body = *file, .silent = true};  // cards show pictures
}

}  // namespace ovr
