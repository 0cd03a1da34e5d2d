#include "app/cutouts/requests.h"

#include <algorithm>
#include <chrono>
#include <map>
#include <mutex>

#include "app/projects/media_files.h"
#include "app/projects/requests.h"
#include "ovr-core/files.h"
#include "ovr-core/given_folder.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/numbers.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-media/compose.h"
#include "ovr-media/cutout/copies.h"
#include "ovr-media/cutout/mattes.h"
#include "ovr-media/film_page.h"

namespace ovr {
namespace fs = std::filesystem;
namespace {

using cutout::Need;

constexpr const char* kNoNeeds =
    "Nothing on the timeline uses Remove background with this file yet. Turn it on for a clip or "
    "picture first (and save the project).";

// One file and what is cut out of it.
struct Target {
  ProjectDir project;
  fs::path cache;
  Media media;
  std::string kind;

  std::string key() const { return project.id() + "/" + media.id + "/" + kind; }
  fs::path failure() const { return cutout::matte_dir(cache, kind) / "failed.txt"; }
};

// The jobs that run, by the key of their target.
std::mutex running_mutex;
std::map<std::string, std::string> running;

Result<Target> target_of(const App& app, const Json& args) {
  const auto project = store_of(app).dir(s(args, "projectId"));
  if (!project) return fail(project.error());
  const auto cache = project->cache_dir(s(args, "mediaId"));
  if (!cache) return fail(cache.error());
  const std::string kind = s(args, "kind");
  if (!cutout::is_kind(kind)) return fail("Say which kind: \"person\" or \"subject\".");
  const auto media = record_of(*project, s(args, "mediaId"));
  if (!media) return fail("This file has not been added to the project yet.");
  if (media->kind != "video" && media->kind != "image") {
    return fail("Remove background works on videos and pictures only.");
  }
  if (cutout::purge_old_previews(*cache, kind)) {
    log("cutout: previews of " + media->name + " are made anew");
  }
  return Target{*project, *cache, *media, kind};
}

// What a project's timelines need, remembered as long as the project is unchanged: an open page
// asks for each of its files.
Result<std::vector<Need>> needs_in(const App& app, const ProjectDir& project) {
  struct Known {
    std::shared_ptr<const std::string> text;
    std::vector<Need> needs;
  };
  static std::mutex mutex;
  static std::map<std::string, Known> known;
  const auto now = store_of(app).open_text(project.id());
  if (!now) return fail(now.error());
  const std::lock_guard lock(mutex);  // others wait for the answer instead of asking as well
  Known& last = known[project.path().string()];
  if (last.text && (last.text == now->json || *last.text == *now->json)) return last.needs;
  const auto snapshot = render::Snapshot::take(project);
  if (!snapshot) return fail(snapshot.error());
  const auto plan = render::compose_plan(
      app.tools(),
      {.stage_dir = app.stage_dir, .project_file = snapshot->file(), .whole_video = true},
      Cancel());
  if (!plan) return fail(plan.error());
  last = {now->json, plan->cutouts};
  return last.needs;
}

Result<std::vector<Need>> needs_of(const App& app, const Target& target) {
  auto needs = needs_in(app, target.project);
  if (needs) {
    std::erase_if(*needs, [&](const Need& need) {
      return need.media != target.media.id || need.kind != target.kind;
    });
  }
  return needs;
}

bool all_ready(const Target& target, const std::vector<Need>& needs) {
  return !needs.empty() && cutout::is_fresh(target.cache, target.media, target.kind) &&
         std::ranges::all_of(
             needs, [&](const Need& need) { return cutout::is_ready(target.cache, need); });
}

// Makes the mattes and then the copies for the preview.
Result<Json> work(const Tools& tools, const Target& target, const std::vector<Need>& needs,
                  const Ctx& job) {
  const auto started = std::chrono::steady_clock::now();
  const auto& [project, cache, media, kind] = target;
  if (auto made = project.make(cache); !made) return fail(made.error());
  const auto old = cutout::refresh(cache, media, kind);
  if (!old) return fail(old.error());
  if (*old) log("cutout: the file changed, old mattes of " + media.name + " removed");

  const std::string step = kind == "person" ? "Finding the person" : "Finding the main subject";
  job.progress(0, step + "…");
  double seconds = 0;
  const bool picture = media.kind == "image";
  const double mattes = 0.85;  // of the bar
  if (picture) {
    const Bar bar{job.report(), 0, 0.8, step + "…"};
    if (auto made = cutout::ensure_picture_matte(tools, media, cache, kind, bar, job.cancel);
        !made) {
      return fail(made.error());
    }
  } else {
    std::vector<cutout::Range> wanted;
    for (const Need& need : needs) wanted.push_back(need.range);
    const Bar bar{[&](double fraction, std::string_view) {
      job.progress(mattes * fraction,
                   step + "… " + std::to_string(std::lround(100 * fraction)) + " %");
    }};
    const auto made = cutout::ensure_mattes(tools, media, cache, kind, wanted, bar, job.cancel);
    if (!made) return fail(made.error());
    seconds = *made;
  }
  const double share = (1 - mattes) / static_cast<double>(std::max<std::size_t>(1, needs.size()));
  double from = mattes;
  for (const Need& need : needs) {
    const Bar bar{job.report(), from, from + share, "Making the see-through copy…"};
    bar.at(0);
    if (auto made = cutout::ensure_copy(tools, media, cache, need, cutout::For::Preview, 0, bar,
                                        job.cancel);
        !made) {
      return fail(made.error());
    }
    from += share;
  }
  cutout::prune(cache, media.id, kind, needs, cutout::For::Preview);
  const std::chrono::duration<double> took = std::chrono::steady_clock::now() - started;
  return Json{{"state", "ready"},
              {"mediaId", media.id},
              {"kind", kind},
              {"copies", cutout::copies_in(cache, kind)},
              {"matteSeconds", rounded(seconds, 3)},
              {"seconds", rounded(took.count(), 1)}};
}

// Keeps the reason of a failure for the page that asks later.
void note_end(const Target& target, const Result<Json>& result) {
  std::error_code ignored;
  if (result) {
    given::remove(target.project.path(), target.failure());
  } else if (result.error() != kCancelled && fs::exists(target.cache, ignored) &&
             !given::make(target.project.path(), target.failure().parent_path())) {
    (void)write_atomic(target.failure(), result.error(), "Could not save the matte.");
  }
}

// The members of a status that tell of a running job; nothing when there is none.
std::optional<Json> running_job(App& app, const Target& target) {
  std::string id;
  {
    const std::lock_guard lock(running_mutex);
    const auto found = running.find(target.key());
    if (found == running.end()) return std::nullopt;
    id = found->second;
  }
  const auto job = app.jobs.get(id);
  if (!job || s(*job, "state") != "running") return std::nullopt;
  const auto told = [&](const char* key) {
    const Json* value = member(*job, key);
    return value ? *value : Json();
  };
  return Json{{"state", "making"},
              {"job", id},
              {"progress", told("progress")},
              {"message", told("message")}};
}

}  // namespace

Result<Json> cutout_status(App& app, const Json& args) {
  const auto target = target_of(app, args);
  if (!target) return fail(target.error());
  const auto& [project, cache, media, kind] = *target;
  const bool fresh = cutout::is_fresh(cache, media, kind);
  Json status = {{"mediaId", media.id},
                 {"kind", kind},
                 {"copies", fresh ? cutout::copies_in(cache, kind) : Json::array()},
                 {"subjectOk", false},
                 {"subjectReason", "Only people can be cut out here."}};
  if (const auto job = running_job(app, *target)) {
    status.update(*job);
    return status;
  }
  const auto needs = needs_of(app, *target).value_or(std::vector<Need>());
  std::vector<cutout::Range> have;
  if (fresh) {
    for (const auto& piece : cutout::pieces_in(cutout::matte_dir(cache, kind))) {
      have.push_back(piece.range);
    }
  }
  std::uint64_t missing = 0;
  for (const Need& need : needs) {
    for (const auto& gap : cutout::missing(have, need.range)) missing += gap.to - gap.from;
  }
  status["needed"] = needs.size();
  status["missingSeconds"] = static_cast<double>(missing) / 1000;
  if (all_ready(*target, needs)) {
    status["state"] = "ready";
  } else if (const auto reason = read_file(target->failure()).text) {
    status["state"] = "failed";
    status["reason"] = cut_chars(to_utf8(std::string(trim(*reason))), 300);
  } else {
    status["state"] = "none";
    if (needs.empty()) {
      status["reason"] = kNoNeeds;
    } else if (!is_file(media.path)) {
      status["reason"] = "The file \"" + media.name + "\" is missing.";
    }
  }
  return status;
}

Result<Json> cutout_prepare(App& app, const Json& args) {
  const auto target = target_of(app, args);
  if (!target) return fail(target.error());
  if (target->kind == "subject") {
    return fail("Only people can be cut out here. Use Person instead.");
  }
  if (!is_file(target->media.path)) {
    return fail("The file \"" + target->media.name + "\" is missing. Put it back first.");
  }
  const Tools tools = app.tools();
  if (!tools.matte) {
    return fail("A part of Ovrel that removes backgrounds is missing. Please install Ovrel again.");
  }
  const auto needs = needs_of(app, *target);
  if (!needs) return fail(needs.error());
  if (needs->empty()) return fail(kNoNeeds);
  if (all_ready(*target, *needs)) {
    return Json{{"ready", true}, {"copies", cutout::copies_in(target->cache, target->kind)}};
  }
  // Held until the job is noted, so that a job that ends at once finds its entry.
  const std::lock_guard lock(running_mutex);
  const auto job =
      app.jobs.start("cutout", target->project.id(),
                     [tools, target = *target, needs = *needs](const Ctx& ctx) -> Result<Json> {
                       auto result = work(tools, target, needs, ctx);
                       {
                         const std::lock_guard ended(running_mutex);
                         running.erase(target.key());
                       }
                       note_end(target, result);
                       return result;
                     });
  if (job) running[target->key()] = s(*job, "job");
  return job;
}

}  // namespace ovr
