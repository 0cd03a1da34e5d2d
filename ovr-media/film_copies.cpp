#include "ovr-media/film_copies.h"

#include <algorithm>
#include <optional>

#include "ovr-core/files.h"
#include "ovr-core/parallel.h"
#include "ovr-media/cutout/copies.h"
#include "ovr-media/cutout/mattes.h"
#include "ovr-media/master.h"
#include "ovr-media/prepared.h"
#include "ovr-media/preview.h"
#include "ovr-media/reverse.h"

namespace ovr::render {
namespace fs = std::filesystem;
namespace {

// A copy with all that its making takes.
struct Task {
  FilmCopy copy;
  Media media;
  fs::path cache;
  std::optional<Tag> tag = {};  // of a prepared copy
};

class Maker {
 public:
  Maker(const Tools& tools, const ProjectDir& dir, const Json& project, const Cancel& cancel)
      : tools_(tools), dir_(dir), project_(project), cancel_(cancel) {}

  // None for a copy that nothing can be made from: the film then shows what there is.
  std::optional<Task> task(const FilmCopy& copy) const {
    const auto cache = dir_.cache_dir(copy.media);
    const Json& list = list_in(project_, "media");
    const auto found =
        std::ranges::find_if(list, [&](const Json& one) { return s(one, "id") == copy.media; });
    if (!cache || found == list.end()) return std::nullopt;
    // What else a project keeps about a file does not belong to its record.
    const auto media = read_media(*found);
    if (!media || !is_file(media->path)) return std::nullopt;
    Task task{copy, *media, *cache};
    if (copy.kind == "file" && !needs_copy(task)) return std::nullopt;
    if (copy.kind == "prepared") {
      task.tag = parse_tag(copy.name);
      if (!task.tag || !prepared_possible(*media, *task.tag)) return std::nullopt;
      // A look whose file was deleted.
      if (task.tag->look && !exists_nonempty(dir_.in_luts(*task.tag->look))) return std::nullopt;
    }
    // Where the mattes are not ready, the film shows the background, as the preview does.
    if (copy.kind == "cutout" &&
        (!copy.need || !cutout::is_fresh(*cache, *media, copy.need->kind) ||
         !cutout::is_covered(*cache, *copy.need))) {
      return std::nullopt;
    }
    return task;
  }

  static const char* words(const Task& task) {
    if (task.copy.kind == "reversed") return "Playing parts backwards…";
    if (task.copy.need) return "Removing backgrounds…";
    if (!task.tag) return task.media.hdr ? "Getting the colours ready…" : "Preparing the video…";
    return task.tag->look ? "Applying the look…" : "Cleaning sound…";
  }

  Result<void> make(const Task& task, const Bar& bar) const {
    if (auto made = dir_.make(task.cache); !made) return made;
    bar.at(0);
    if (task.copy.kind == "reversed") return reversed(task, bar);
    if (task.copy.need) {
      return cutout::ensure_copy(tools_, task.media, task.cache, *task.copy.need, cutout::For::Film,
                                 task.copy.side, bar, cancel_);
    }
    if (task.tag) return prepared(task, bar);
    if (is_heard(task)) return ensure_sound_master(tools_, task.media, task.cache, bar, cancel_);
    if (task.media.kind != "image") return nothing(master(task, bar));
    return nothing(ensure_upright(tools_, task.media.path, task.cache, cancel_));
  }

 private:
  template <class T>
  static Result<void> nothing(const Result<T>& made) {
    if (!made) return fail(made.error());
    return {};
  }

  static bool is_heard(const Task& task) {
    return task.media.kind == "audio" || (task.media.kind == "video" && task.copy.side == 0);
  }

  bool needs_copy(const Task& task) const {
    if (task.media.kind == "image") {
      return needs_upright(task.media.path) && !upright_in(task.cache);
    }
    return is_heard(task) ? needs_sound_master(tools_, task.media)
                          : needs_master(tools_, task.media);
  }

  Result<std::optional<fs::path>> master(const Task& task, const Bar& bar) const {
    return ensure_master(tools_, task.media, task.cache, task.copy.side, bar, cancel_);
  }

  Result<void> reversed(const Task& task, const Bar& bar) const {
    const auto part = reverse::part_of(task.copy.name);
    if (!part) return {};
    const bool glance = task.copy.side > 0 && task.copy.side <= 960;
    if (glance && exists_nonempty(task.cache / "proxy.mp4")) {
      return nothing(reverse::ensure_preview(
          tools_, task.media, task.cache, part->start, part->end,
          [&](double fraction, std::string_view) { bar.at(fraction); }, cancel_));
    }
    const std::uint32_t side = std::max(task.copy.side, 320u);  // small when it is only heard
    return nothing(reverse::ensure_master(
        tools_, task.media, task.cache, part->start, part->end, side,
        [&](double fraction, std::string_view) { bar.at(fraction); }, cancel_));
  }

  Result<void> prepared(const Task& task, const Bar& bar) const {
    const auto made = ensure_prepared(
        tools_, dir_, task.media, *task.tag,
        [&](double fraction, std::string_view) { bar.at(fraction * 0.9); }, cancel_);
    if (!made) return fail(made.error());
    if (is_heard(task) || !needs_master(tools_, task.media)) return {};
    const auto source = master(task, {});
    if (!source) return fail(source.error());
    if (!*source) return {};
    return nothing(ensure_master_prepared(tools_, dir_, task.media, *task.tag, **source, cancel_));
  }

  const Tools& tools_;
  const ProjectDir& dir_;
  const Json& project_;
  const Cancel& cancel_;
};

// What there is to make, in the order of the list.
std::vector<Task> tasks_of(const Maker& maker, const std::vector<FilmCopy>& copies) {
  std::vector<std::optional<Task>> found(copies.size());
  in_parallel(copies.size(), [&](std::size_t i) { found[i] = maker.task(copies[i]); });
  std::vector<Task> tasks;
  for (auto& task : found) {
    if (task) tasks.push_back(std::move(*task));
  }
  return tasks;
}

}  // namespace

std::vector<FilmCopy> read_copies(const Json& list) {
  std::vector<FilmCopy> copies;
  for (const auto& one : list) {
    const Json *side = member(one, "side"), *need = member(one, "need");
    copies.push_back({.kind = s(one, "kind"),
                      .media = s(one, "media"),
                      .name = s(one, "name"),
                      .side = side && side->is_number_unsigned() ? side->get<std::uint32_t>() : 0,
                      .need = need ? cutout::read_need(*need) : std::nullopt});
  }
  return copies;
}

Result<std::vector<std::string>> make_copies(const Tools& tools, const ProjectDir& dir,
                                             const Json& project,
                                             const std::vector<FilmCopy>& copies,
                                             const Report& report, const Cancel& cancel) {
  const Maker maker(tools, dir, project, cancel);
  std::vector<std::vector<Task>> kinds(4);
  for (auto& task : tasks_of(maker, copies)) {
    const std::string& kind = task.copy.kind;
    const int place = kind == "file" ? 0 : kind == "reversed" ? 1 : kind == "prepared" ? 2 : 3;
    kinds[static_cast<std::size_t>(place)].push_back(std::move(task));
  }

  // Files and reversed parts share the bar up to `first`, the prepared copies take the rest, and
  // copies without background come last.
  const bool both = !kinds[0].empty() && !kinds[1].empty();
  const double first = kinds[0].empty() && kinds[1].empty() ? 0 : kinds[2].empty() ? 1 : 2.0 / 3;
  const double border = both ? first / 2 : kinds[0].empty() ? 0 : first;
  const double last = kinds[3].empty() ? 1 : first == 0 && kinds[2].empty() ? 0 : 0.5;
  const double ends[] = {0, border * last, first * last, last, 1};
  std::vector<std::string> made;
  for (std::size_t kind = 0; kind < kinds.size(); ++kind) {
    const double share = (ends[kind + 1] - ends[kind]) / static_cast<double>(kinds[kind].size());
    double from = ends[kind];
    for (const auto& task : kinds[kind]) {
      if (auto done = maker.make(task, {report, from, from + share, Maker::words(task)}); !done) {
        return fail(done.error());
      }
      if (task.tag) made.push_back(task.media.id + "/" + task.tag->text());
      from += share;
    }
  }
  return made;
}

std::vector<std::string> without_master(const Tools& tools, const ProjectDir& dir,
                                        const Json& project, const std::vector<FilmCopy>& copies) {
  std::vector<std::string> videos;
  for (const auto& task : tasks_of(Maker(tools, dir, project, Cancel()), copies)) {
    if (task.copy.kind == "file" && task.media.kind == "video" && masters_in(task.cache).empty()) {
      videos.push_back(task.media.id);
    }
  }
  return videos;
}

}  // namespace ovr::render
