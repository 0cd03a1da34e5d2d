#include "app/projects/copies.h"

#include <algorithm>

#include "app/projects/import.h"
#include "app/projects/media_files.h"
#include "app/projects/requests.h"
#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-media/cache_files.h"
#include "ovr-media/denoise.h"
#include "ovr-media/freeze.h"
#include "ovr-media/prepared.h"
#include "ovr-media/preview.h"
#include "ovr-media/reverse.h"
#include "ovr-media/sound.h"

namespace ovr {
namespace fs = std::filesystem;
namespace {

constexpr const char* kUnknownCopy = "This prepared copy has a name Ovrel does not know.";

// Callers of these requests know the job's id under two names.
Result<Json> with_job_id(Result<Json> answer) {
  if (answer) (*answer)["jobId"] = (*answer)["job"];
  return answer;
}

// The id behind what a caller names a file by: its id, its name, or the last part of its path.
Result<std::string> find_media(const App& app, const ProjectDir& project, const std::string& text) {
  if (text.empty()) return fail("Say which file to clean.");
  if (const auto cache = project.cache_dir(text); cache && read_meta(*cache)) return text;
  const auto json = store_of(app).open(project.id());
  if (!json) return fail(json.error());
  const Json* media = member(*json, "media");
  const std::vector<std::function<bool(const Json&)>> tests = {
      [&](const Json& one) { return s(one, "id") == text; },
      [&](const Json& one) { return s(one, "name") == text; },
      [&](const Json& one) { return fs::path(s(one, "path")).filename() == text; }};
  for (const auto& test : tests) {
    if (!media || !media->is_array()) break;
    const auto found = std::ranges::find_if(*media, test);
    if (found != media->end()) return s(*found, "id");
  }
  return fail("This file is not in the project.");
}

struct Wish {
  std::string level;
  std::string look;
  std::optional<double> strength;
  bool preview = false;  // only the player waits for it
};

Result<Json> prepare(App& app, const Json& args, const Wish& wish) {
  const auto project = store_of(app).dir(s(args, "projectId"));
  if (!project) return fail(project.error());
  const std::string named = s(args, "mediaId").empty() ? s(args, "name") : s(args, "mediaId");
  const auto id = find_media(app, *project, std::string(trim(named)));
  if (!id) return fail(id.error());
  const auto media = meta_of(*project, *id);
  if (!media) return fail(media.error());

  if (!wish.look.empty()) {
    const auto json = store_of(app).open(project->id());
    if (!json) return fail(json.error());
    const auto luts = luts_of(*json);
    const auto file = project->lut_path(wish.look);
    if (!file ||
        std::ranges::none_of(luts, [&](const Json& look) { return s(look, "id") == wish.look; })) {
      return fail("The project has no look file \"" + wish.look + "\".");
    }
    std::error_code ignored;
    if (!fs::is_regular_file(*file, ignored)) {
      return fail("The look file was removed from the project folder.");
    }
  }
  const auto tag = prepared_tag(wish.level, wish.look, wish.strength);
  if (!tag) return Json{{"ready", true}, {"name", nullptr}, {"mediaId", *id}, {"tag", nullptr}};
  if (!prepared_possible(*media, *tag)) {
    if (tag->look) return fail("A look file changes pictures; this media has none.");
    return fail(media->kind == "image" ? "Only videos and sounds have background noise to reduce."
                                       : "This video has no sound to clean.");
  }
  Json answer = {{"ready", true},
                 {"name", ".clean/" + prepared_path(*project, *media, *tag).filename().string()},
                 {"mediaId", *id},
                 {"tag", tag->text()}};
  if (tag->level) answer["level"] = *tag->level;
  const auto is_ready = wish.preview ? prepared_preview_ready : prepared_ready;
  if (is_ready(*project, *media, *tag)) return answer;
  const JobBody make = [answer, tools = app.tools(), project = *project, media = *media, tag = *tag,
                        preview = wish.preview](const Ctx& job) -> Result<Json> {
    if (preview) {
      const auto made =
          ensure_prepared_preview(tools, project, media, tag, job.report(), job.cancel);
      if (!made) return fail(made.error());
      return answer;
    }
    const auto made = ensure_prepared(tools, project, media, tag, job.report(), job.cancel);
    if (!made) return fail(made.error());
    return answer;
  };
  return with_job_id(app.jobs.start(tag->look ? "prepare" : "clean", project->id(), make));
}

// What the player has of a copy {kind, media, name}, which may not be possible at all.
enum class State { Ready, Lacking, Gone };  // Gone: lacking, and so is what it would be made from

State state_of(const ProjectDir& project, const Json& copy) {
  const auto cache = project.cache_dir(s(copy, "media"));
  const auto media = cache ? read_meta(*cache) : std::nullopt;
  if (!media) return State::Ready;
  const std::string name = s(copy, "name");
  if (s(copy, "kind") == "reversed") {
    if (!reverse::part_of(name) || cache::files_for(name).empty()) return State::Ready;
    if (exists_nonempty(*cache / name)) return State::Ready;
    const char* source = media->kind == "video" ? "proxy.mp4" : "audio.m4a";
    return exists_nonempty(*cache / source) ? State::Lacking : State::Gone;
  }
  const auto tag = parse_tag(name);
  if (!tag || !prepared_possible(*media, *tag) || prepared_preview_ready(project, *media, *tag)) {
    return State::Ready;
  }
  const bool has_look = !tag->look || exists_nonempty(project.in_luts(*tag->look));
  return has_look && is_file(media->path) ? State::Lacking : State::Gone;
}

}  // namespace

Result<Json> media_lacking(App& app, const Json& args) {
  const auto project = store_of(app).dir(s(args, "projectId"));
  if (!project) return fail(project.error());
  Json lacking = Json::array();
  for (Json copy : list_in(args, "copies")) {
    const State state = state_of(*project, copy);
    if (state == State::Ready) continue;
    if (state == State::Gone) copy["gone"] = true;
    lacking.push_back(std::move(copy));
  }
  return Json{{"lacking", std::move(lacking)}};
}

Result<Json> media_prepare(App& app, const Json& args) {
  Wish wish;
  wish.level = s(args, "denoise");
  if (wish.level == "off") wish.level.clear();
  wish.preview = flag(args, "preview");
  if (!wish.level.empty() && !denoise::is_level(wish.level)) {
    return fail(denoise::check_level(wish.level).error());
  }
  if (const Json* look = member(args, "lut"); look && !look->is_null()) {
    wish.look = s(*look, "id");
    if (wish.look == "none") wish.look.clear();
    const Json* strength = member(*look, "strength");
    if (strength && !strength->is_null()) {
      if (!strength->is_number() || strength->get<double>() < 0 || strength->get<double>() > 1) {
        return fail("A look file's strength must be 0 to 1.");
      }
      wish.strength = strength->get<double>();
    }
  }
  return prepare(app, args, wish);
}

Result<Json> media_clean(App& app, const Json& args) {
  const auto level = denoise::check_level(s(args, "level"));
  if (!level) return fail(level.error());
  return prepare(app, args, {.level = *level});
}

Result<Json> media_reverse(App& app, const Json& args) {
  const auto project = store_of(app).dir(s(args, "projectId"));
  if (!project) return fail(project.error());
  const auto cache = project->cache_dir(s(args, "mediaId"));
  if (!cache) return fail(cache.error());
  const auto media = read_meta(*cache);
  if (!media) return fail("This file has not been added to the project yet.");
  const auto in = num(args, "in", "where the part starts");
  if (!in) return fail(in.error());
  const auto out = num(args, "out", "where the part ends");
  if (!out) return fail(out.error());
  if (auto good = reverse::check_range(*media, *in, *out); !good) return fail(good.error());
  return with_job_id(app.jobs.start(
      "reverse", project->id(),
      [in = *in, out = *out, tools = app.tools(), media = *media,
       cache = *cache](const Ctx& job) -> Result<Json> {
        const auto made =
            reverse::ensure_preview(tools, media, cache, in, out, job.report(), job.cancel);
        if (!made) return fail(made.error());
        return Json{{"file", made->file}, {"duration", made->duration}, {"in", in}, {"out", out}};
      }));
}

Result<Json> media_sharp_preview(App& app, const Json& args) {
  const auto project = store_of(app).dir(s(args, "projectId"));
  if (!project) return fail(project.error());
  std::vector<std::pair<Media, fs::path>> wanted;
  if (const Json* ids = member(args, "mediaIds"); ids && ids->is_array()) {
    for (const auto& id : *ids) {
      const auto cache = project->cache_dir(id.is_string() ? id.get<std::string>() : "");
      const auto media = cache ? read_meta(*cache) : std::nullopt;
      if (!media || !needs_sharp_proxy(*media) || exists_nonempty(*cache / "proxy-1920.mp4"))
        continue;
      wanted.emplace_back(*media, *cache);
    }
  }
  if (wanted.empty()) return Json{{"ready", true}};
  return with_job_id(app.jobs.start(
      "sharp-preview", project->id(),
      [wanted, tools = app.tools()](const Ctx& job) -> Result<Json> {
        Json made = Json::array();
        const double share = 1.0 / static_cast<double>(wanted.size());
        for (const auto& [media, cache] : wanted) {
          const double from = share * static_cast<double>(made.size());
          const auto one = ensure_sharp_proxy(
              tools, media, cache, {job.report(), from, from + share, "Making a sharper preview…"},
              job.cancel);
          if (!one) return fail(one.error());
          made.push_back(media.id);
        }
        return Json{{"made", made}};
      }));
}

Result<Json> media_sound(App& app, const Json& args) {
  const auto json = store_of(app).open(s(args, "projectId"));
  if (!json) return fail(json.error());
  const auto project = *store_of(app).dir(s(args, "projectId"));
  std::vector<std::pair<Media, sound::Level>> wanted;
  for (const auto& one : list_in(*json, "media")) {
    const auto cache = project.cache_dir(s(one, "id"));
    const auto media = cache ? read_meta(*cache) : std::nullopt;
    if (!media || media->kind == "image") continue;
    for (auto& level : sound::missing(project, *media)) wanted.emplace_back(*media, level);
  }
  if (wanted.empty()) return Json{{"ready", true}};
  return with_job_id(app.jobs.start(
      "sound", project.id(),
      [wanted, project, tools = app.tools()](const Ctx& job) -> Result<Json> {
        const double share = 1.0 / static_cast<double>(wanted.size());
        double from = 0;
        for (const auto& [media, level] : wanted) {
          const auto made = sound::ensure(
              tools, project, media, level,
              {job.report(), from, from + share, "Getting the sound ready…"}, job.cancel);
          if (!made) return fail(made.error());
          from += share;
        }
        return Json{{"made", wanted.size()}};
      }));
}

Result<Json> media_freeze_frame(App& app, const Json& args) {
  const auto project = store_of(app).dir(s(args, "projectId"));
  if (!project) return fail(project.error());
  const auto media = meta_of(*project, s(args, "mediaId"));
  if (!media) return fail(media.error());
  const auto at = num(args, "at", "which moment");
  if (!at) return fail(at.error());
  if (auto made = project->make(project->stills_dir()); !made) return fail(made.error());
  const Tools tools = app.tools();
  const fs::path still = project->stills_dir() / freeze::file_name(media->id, *at);
  if (auto made = freeze::make(tools, *media, still, *at, Cancel()); !made) {
    return fail(made.error());
  }
  const auto record = import_one(tools, *project, still, freeze::label(*at), {}, Cancel());
  if (!record) return fail(record.error());
  return Json{{"media", *record}};
}

}  // namespace ovr
