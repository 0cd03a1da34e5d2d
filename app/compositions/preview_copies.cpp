#include "app/compositions/preview_copies.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <map>
#include <mutex>

#include "app/compositions/folder.h"
#include "app/compositions/see_through.h"
#include "app/compositions/sources.h"
#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/names.h"
#include "ovr-core/numbers.h"
#include "ovr-core/result.h"
#include "ovr-media/alpha.h"
#include "ovr-media/encode.h"
#include "ovr-media/make_file.h"

namespace ovr::preview {
namespace fs = std::filesystem;
namespace {

constexpr const char* kFailed =
    "A see-through video could not be prepared for the preview. The exported video is not "
    "affected.";
constexpr const char* kPartMissing =
    "See-through videos can not be prepared for the preview because a part of Ovrel is missing. "
    "The exported video is not affected.";
constexpr const char* kMaking = "Getting see-through videos ready for the preview…";

const auto kBegun = fs::file_time_type::clock::now();  // this run of the program

fs::path cache_dir(const fs::path& data_dir, const std::string& id) {
  return data_dir / "cache/hf-preview" / id;
}

// The last job of each composition.
class Runs {
 public:
  std::optional<std::string> find(const std::string& id) {
    const std::lock_guard lock(mutex_);
    const auto found = jobs_.find(id);
    if (found == jobs_.end()) return std::nullopt;
    return found->second;
  }
  void set(const std::string& id, const std::string& job) {
    const std::lock_guard lock(mutex_);
    jobs_[id] = job;
  }
  void forget(const std::string& id) {
    const std::lock_guard lock(mutex_);
    jobs_.erase(id);
  }

 private:
  std::mutex mutex_;
  std::map<std::string, std::string> jobs_;
};

Runs& runs() {
  static Runs runs;
  return runs;
}

Result<void> copy_video(const Tools& tools, const fs::path& folder, const fs::path& cache,
                        const SeeThrough& video, const Bar& bar, const Cancel& cancel) {
  std::error_code error;
  fs::create_directories(cache, error);
  if (error) return fail(plain(kFailed, error));
  const Media& media = video.info.media;
  const double area = std::max(media.width, 2U) * static_cast<double>(std::max(media.height, 2U));
  const double rate = std::clamp(std::round(area * 6000 / (1920 * 1080)), 1500., 12000.);
  const auto args = [&](const fs::path& out) {
    return std::vector<Args>{alpha::decoder(video.info) + input(folder / video.rel) +
                             Args{"-map", "0:v:0", "-map", "0:a:0?", "-vf", "format=yuva420p",
                                  "-fps_mode", "passthrough"} +
                             alpha::encoder() + Args{"-b:v", number_text(rate, 0) + "k"} +
                             alpha::sound(kStereo) +
                             Args{"-map_metadata", "-1", "-f", "webm", out.string()}};
  };
  return make_copy(tools,
                   {.target = cache / (video.key + ".mov"),
                    .attempts = args,
                    .seconds = media.duration,
                    .failed = kFailed,
                    .not_saved = kFailed},
                   bar, cancel);
}

std::string percent(double fraction) {
  return std::string(kMaking) + " " + number_text(std::floor(fraction * 100), 0) + " %";
}

Result<Json> make_copies(const Tools& tools, const std::string& id, const fs::path& folder,
                         const fs::path& cache, const std::vector<SeeThrough>& videos,
                         const Ctx& ctx) {
  using Clock = std::chrono::steady_clock;
  const auto begun = Clock::now();
  const double all = std::max<std::size_t>(videos.size(), 1);
  int made = 0, failed = 0;
  const auto report = [&](double fraction, std::string_view) {
    ctx.progress(fraction, percent(fraction));
  };
  for (std::size_t i = 0; i < videos.size(); ++i) {
    if (ctx.cancel.is_cancelled()) return fail(kCancelled);
    report(i / all, {});
    const Bar bar{report, i / all, (i + 1) / all};
    const auto copied = copy_video(tools, folder, cache, videos[i], bar, ctx.cancel);
    if (copied) {
      ++made;
      continue;
    }
    if (copied.error() == kCancelled) return fail(kCancelled);
    ++failed;
    log("hf-preview " + id + ": " + copied.error());
    const fs::path mark = cache / (videos[i].key + ".failed");
    replace_file(mark, temporary_for(mark), copied.error());
  }
  const std::chrono::duration<double> took = Clock::now() - begun;
  return Json{{"made", made}, {"failed", failed}, {"seconds", rounded(took.count(), 1)}};
}

// Removes what belongs to no video that the composition still uses.
void clean(const fs::path& cache, const std::vector<SeeThrough>& videos) {
  for (const auto& path : entries(cache)) {
    const std::string name = path.filename().string();
    const std::string key = name.substr(0, name.find('.'));
    const bool wanted = name.starts_with('.')
                            ? !is_leftover(path)
                            : std::ranges::find(videos, key, &SeeThrough::key) != videos.end();
    std::error_code ignored;
    if (!wanted) fs::remove(path, ignored);
  }
}

void remove_marks(const fs::path& cache, const std::function<bool(const fs::path&)>& which) {
  for (const auto& path : entries(cache)) {
    std::error_code ignored;
    if (path.extension() == ".failed" && which(path)) fs::remove(path, ignored);
  }
}

// Whether the job of an answer of the job table still runs.
bool is_running(const Result<Json>& job) { return job && s(*job, "state") == "running"; }

void clear_last(App& app, const std::string& id) {
  const auto job = runs().find(id);
  if (job && !is_running(app.jobs.get(*job))) runs().forget(id);
}

Json status(App& app, const std::string& id, const fs::path& folder, bool start) {
  const Tools tools = app.tools();
  const fs::path cache = cache_dir(tools.data_dir, id);
  const auto [videos, sure] = see_through_videos(tools, folder);
  int ready = 0, failed = 0;
  std::vector<SeeThrough> left;
  for (const auto& video : videos) {
    if (exists_nonempty(cache / (video.key + ".mov")))
      ++ready;
    else if (is_file(cache / (video.key + ".failed")))
      ++failed;
    else
      left.push_back(video);
  }
  Json answer = {
      {"total", videos.size()}, {"ready", ready}, {"failed", failed}, {"pending", left.size()}};

  bool busy = false;
  if (const auto last = runs().find(id)) {
    const auto job = app.jobs.get(*last);
    busy = is_running(job);
    if (busy) {
      answer["job"] = *last;
      answer["progress"] = (*job)["progress"];
      answer["message"] = (*job)["message"];
    } else {
      const Json* result = job ? member(*job, "result") : nullptr;
      const Json* made = result ? member(*result, "made") : nullptr;
      answer["done"] = *last;
      answer["made"] = made ? *made : Json(0);
      if (job && s(*job, "state") == "cancelled") answer["stopped"] = true;
    }
  }
  if (!busy && sure) clean(cache, videos);
  if (failed > 0) answer["error"] = kFailed;
  if (auto good = check_page(app, folder); !good) answer["error"] = good.error();
  if (busy || left.empty()) return answer;
  if (!tools.ffmpeg) {
    answer["error"] = kPartMissing;
    return answer;
  }
  if (!start || answer.contains("stopped")) return answer;
  const auto job = app.jobs.start("hf-preview", id, [=](const Ctx& ctx) {
    return make_copies(tools, id, folder, cache, left, ctx);
  });
  if (!job) {
    answer["waiting"] = true;
    return answer;
  }
  runs().set(id, s(*job, "job"));
  answer["job"] = s(*job, "job");
  answer["progress"] = 0;
  answer["message"] = kMaking;
  answer.erase("done");
  answer.erase("made");
  return answer;
}

}  // namespace

std::optional<fs::path> ready_copy(const fs::path& data_dir, const std::string& id,
                                   const fs::path& folder, std::string_view rel) {
  const auto key = is_webm(rel) ? file_key(folder, rel) : std::nullopt;
  if (!key) return std::nullopt;
  fs::path copy = cache_dir(data_dir, id) / (key->key + ".mov");
  if (!exists_nonempty(copy)) return std::nullopt;
  return copy;
}

Json opened_status(App& app, const std::string& id, const fs::path& folder) {
  // What failed in an earlier run, on a full disk for example, may work now.
  remove_marks(cache_dir(app.tools().data_dir, id), [](const fs::path& mark) {
    std::error_code error;
    return fs::last_write_time(mark, error) < kBegun;
  });
  clear_last(app, id);
  return status(app, id, folder, true);
}

Result<Json> preview_status(App& app, const Json& args) {
  const auto folder = comp_dir(app, args);
  if (!folder) return fail(folder.error());
  const std::string id = s(args, "id");
  const Json* start = member(args, "start");
  const bool told = start && start->is_boolean();
  if (told && start->get<bool>()) clear_last(app, id);
  if (flag(args, "retry")) {
    remove_marks(cache_dir(app.tools().data_dir, id), [](const fs::path&) { return true; });
  }
  return status(app, id, *folder, !told || start->get<bool>());
}

void forget_copies(App& app, const std::string& id) {
  if (safe_name(id)) {
    app.jobs.end_project(id, std::chrono::seconds(5));
    std::error_code ignored;
    fs::remove_all(cache_dir(app.tools().data_dir, id), ignored);
  }
  runs().forget(id);
}

}  // namespace ovr::preview
