#include "ovr-media/export.h"

#include <algorithm>
#include <cmath>

#include "ovr-core/files.h"
#include "ovr-core/helpers.h"
#include "ovr-core/log.h"
#include "ovr-media/compose.h"
#include "ovr-media/encode.h"
#include "ovr-media/engine.h"
#include "ovr-media/film.h"
#include "ovr-media/make_file.h"
#include "ovr-media/prepared.h"
#include "ovr-media/preview.h"
#include "ovr-media/project_use.h"
#include "ovr-media/reverse.h"

namespace ovr::render {
namespace fs = std::filesystem;
namespace {

constexpr const char* kNoEngine = "The render engine is missing. Go to Home and press Download.";

// The project as it was when the export began, in a hidden file of its folder.
struct Snapshot {
  fs::path file;
  Json project;
  ~Snapshot() {
    std::error_code ignored;
    if (!file.empty()) fs::remove(file, ignored);
  }
};

std::optional<Media> media_of(const Json& project, const std::string& id) {
  const Json* list = member(project, "media");
  if (!list || !list->is_array()) return std::nullopt;
  for (const auto& one : *list) {
    if (s(one, "id") != id) continue;
    // What else a project keeps about a file does not belong to its record.
    const auto media = read_media(one);
    if (media) return *media;
  }
  return std::nullopt;
}

// HDR videos that clips and overlays show, in the order of their first use.
std::vector<Media> hdr_in_use(const Json& project) {
  std::vector<Media> list;
  for_each_media_item(project, [&](const std::string& id, const Json&) {
    const auto media = media_of(project, id);
    if (!media || !media->hdr || media->kind != "video" ||
        std::ranges::find(list, id, &Media::id) != list.end()) {
      return;
    }
    list.push_back(*media);
  });
  return list;
}

std::string export_name(const Json& project, const std::string& sequence) {
  const Json* name = member(project, "name");
  std::string text = name && name->is_string() ? name->get<std::string>() : "Video";
  if (sequence.empty()) return text;
  const Json* nests = member(project, "nests");
  const Json* nest = nests ? member(*nests, sequence) : nullptr;
  const Json* own = nest ? member(*nest, "name") : nullptr;
  return text + " - " + (own && own->is_string() ? own->get<std::string>() : "Sequence");
}

// How much larger than the page the film is.
double output_factor(const Options& options, const Json& project) {
  const std::string resolution = lower_ascii(options.resolution);
  if (resolution != "4k" && resolution != "uhd" && resolution != "2160p") return 1;
  const Json* canvas = member(project, "canvas");
  if (const Json* nests = member(project, "nests"); nests && !options.sequence.empty()) {
    const Json* nest = member(*nests, options.sequence);
    const Json* own = nest ? member(*nest, "canvas") : nullptr;
    if (own && member(*own, "width")) canvas = own;
  }
  const auto side = [&](const char* key) {
    const Json* value = canvas ? member(*canvas, key) : nullptr;
    return value && value->is_number() ? value->get<double>() : 0;
  };
  const double shorter = std::min(side("width"), side("height"));
  return shorter > 0 ? std::max(1.0, 2160 / shorter) : 2;
}

class Export {
 public:
  Export(const Tools& tools, const ProjectDir& dir, const fs::path& stage_dir,
         const Options& options, const Report& report, const Cancel& cancel)
      : tools_(tools), dir_(dir), stage_dir_(stage_dir), options_(options), cancel_(cancel) {
    report_ = [this, &report](double fraction, std::string_view words) {
      if (!report) return;
      // A person who asked for sound reads about sound.
      const bool about_pictures = options_.sound_only() && !words.starts_with("Cleaning") &&
                                  !words.starts_with("Mixing") && !words.starts_with("Saving") &&
                                  !words.starts_with("Waiting") && words != "Done.";
      report(fraction, about_pictures ? "Preparing the sound…" : words);
    };
  }

  Result<Saved> run() {
    if (auto ready = begin(); !ready) return fail(ready.error());
    const bool sound = options_.sound_only();
    if (sound) {
      // Silence is told before any copy is made. A page that fails here may only lack such a copy.
      const auto page = compose({});
      if (page && !page_has_sound(page->html)) return fail("This project has no sound to export.");
    }
    const auto start = make_copies();
    if (!start) return fail(start.error());
    report_(*start, "Preparing the video…");
    const auto page = compose(made_);
    if (!page) return fail(page.error());
    return (sound ? make_sound : make_film)(tools_, *page, target_, options_, *start, report_,
                                            cancel_);
  }

 private:
  // Everything that can be refused before any work.
  Result<void> begin() {
    if (auto good = check(options_); !good) return good;
    if (!tools_.node) return fail(kNoEngine);
    if (!tools_.ffmpeg || !tools_.ffprobe) return fail(kNoVideoTools);
    if (!engine::status(tools_).installed) return fail(kNoEngine);
    const auto text = read_file(dir_.project_file()).text;
    auto project = text ? parse_json(*text) : std::nullopt;
    if (!project) return fail("The project file could not be read.");
    snapshot_.project = std::move(*project);
    if (!options_.sequence.empty()) {
      const Json* nests = member(snapshot_.project, "nests");
      if (!nests || !member(*nests, options_.sequence)) {
        return fail("That sequence is not in the project.");
      }
    }
    target_ =
        out_path_for(options_, dir_.path(), export_name(snapshot_.project, options_.sequence));
    if (auto may = may_write(target_, protected_files()); !may) return may;

    const fs::path file = temporary_for(dir_.project_file());
    if (const auto error = replace_file(file, temporary_for(file), *text)) {
      return fail(plain("Could not prepare the video. Please try again.", error));
    }
    snapshot_.file = file;
    return read_plan();
  }

  // What the film draws; a file that is gone is told before hours of preparing.
  Result<void> read_plan() {
    const auto plan = compose_plan(tools_, stage_dir_, snapshot_.file, options_.sequence, cancel_);
    if (!plan) return fail(plan.error());
    if (!plan->missing.empty()) return fail(plan->missing);
    if (plan->cutouts && !options_.sound_only()) {
      return fail("Background removal is not available yet in this version of Ovrel.");
    }
    sizes_ = plan->sizes;
    return {};
  }

  Result<Composed> compose(const std::vector<std::string>& made) const {
    return compose_page(tools_,
                        {.stage_dir = stage_dir_,
                         .project_file = snapshot_.file,
                         .out_dir = dir_.build_dir(),
                         .sequence = options_.sequence,
                         .sound_only = options_.sound_only(),
                         .whole_video = options_.whole_video(),
                         .made = made},
                        cancel_);
  }

  std::vector<fs::path> protected_files() const {
    std::vector<fs::path> files{dir_.project_file()};
    for (const char* folder : {"cache", "media", "components", "build"}) {
      files.push_back(dir_.path() / folder);
    }
    if (const Json* list = member(snapshot_.project, "media"); list && list->is_array()) {
      for (const auto& one : *list) {
        if (const std::string path = s(one, "path"); !path.empty()) files.emplace_back(path);
      }
    }
    return files;
  }

  // The longest side at which a copy of a file is needed.
  std::uint32_t copy_side(const std::string& id) const {
    const auto size = sizes_.find(id);
    const double factor = output_factor(options_, snapshot_.project);
    if (size == sizes_.end()) return factor > 1 ? 3840 : 1920;
    const auto drawn = static_cast<std::uint32_t>(std::ceil(size->second * factor));
    for (const std::uint32_t step : {1920u, 2560u, 3840u}) {
      if (drawn <= step) return step;
    }
    return std::min(drawn, 8192u);
  }

  Result<fs::path> cache_of(const Media& media) const {
    auto cache = dir_.cache_dir(media.id);
    if (!cache) return cache;
    if (auto made = dir_.make(*cache); !made) return fail(made.error());
    return cache;
  }

  Result<std::optional<fs::path>> master_of(const Media& media, const Bar& bar) const {
    const auto cache = cache_of(media);
    if (!cache) return fail(cache.error());
    const auto info = probe_info(tools_, media.path);
    if (!info) return fail(info.error());
    return ensure_master(tools_, *info, *cache, copy_side(media.id), bar, cancel_);
  }

  Result<void> make_prepared(const std::string& id, const Tag& tag, const Bar& bar) {
    const auto media = media_of(snapshot_.project, id);
    if (!media || !is_file(media->path) || !prepared_possible(*media, tag)) return {};
    if (tag.look && !exists_nonempty(*dir_.lut_path(*tag.look))) return {};  // its file was deleted
    bar.at(0);
    const auto made = ensure_prepared(
        tools_, dir_, *media, tag,
        [&](double fraction, std::string_view) { bar.at(fraction * 0.9); }, cancel_);
    if (!made) return fail(made.error());
    made_.push_back(id + "/" + tag.text());
    if (media->kind != "video" || !media->hdr || options_.sound_only()) return {};
    const auto master = master_of(*media, {});
    if (!master) return fail(master.error());
    if (!*master) return {};
    const auto beside = ensure_master_prepared(tools_, dir_, *media, tag, **master, cancel_);
    if (!beside) return fail(beside.error());
    return {};
  }

  // The prepared copies to make; a look is not heard.
  std::vector<std::pair<std::string, Tag>> prepared_copies() const {
    auto wanted = prepared_in_use(snapshot_.project);
    if (!options_.sound_only()) return wanted;
    std::vector<std::pair<std::string, Tag>> heard;
    for (const auto& [id, tag] : wanted) {
      const auto same = [&](const auto& one) {
        return one.first == id && one.second.level == tag.level;
      };
      if (tag.level && std::ranges::none_of(heard, same))
        heard.push_back({id, {.level = tag.level}});
    }
    return heard;
  }

  // Pictures that no browser draws have a copy since their import, unless the cache was emptied.
  Result<void> make_upright() const {
    for (const auto& [id, size] : sizes_) {
      const auto media = media_of(snapshot_.project, id);
      if (!media || media->kind != "image" || !needs_upright(media->path)) continue;
      const auto cache = cache_of(*media);
      if (!cache) return fail(cache.error());
      const auto made = ensure_upright(tools_, media->path, *cache, cancel_);
      if (!made) return fail(made.error());
    }
    return {};
  }

  // Makes the copies that the film reads; answers where on the bar the renderer starts.
  Result<double> make_copies() {
    const Json& project = snapshot_.project;
    if (auto made = make_upright(); !made) return fail(made.error());
    auto masters = options_.sound_only() ? std::vector<Media>() : hdr_in_use(project);
    if (!sizes_.empty()) {
      std::erase_if(masters, [&](const Media& media) { return !sizes_.contains(media.id); });
    }
    const auto reversed = reverse::in_use(project);
    const auto prepared = prepared_copies();
    if (masters.empty() && reversed.empty() && prepared.empty()) return 0.05;

    // Masters and reversed parts share the bar up to here, the prepared copies take the rest.
    const double first = masters.empty() && reversed.empty() ? 0 : prepared.empty() ? 0.3 : 0.2;
    const double border = masters.empty() ? 0 : reversed.empty() ? first : first / 2;
    const auto slice = [&](std::size_t i, std::size_t count, double from, double to,
                           const char* words) {
      const double share = (to - from) / static_cast<double>(count);
      return Bar{report_, from + share * static_cast<double>(i),
                 from + share * static_cast<double>(i + 1), words};
    };
    for (std::size_t i = 0; i < masters.size(); ++i) {
      const Bar bar = slice(i, masters.size(), 0, border, "Getting the colours ready…");
      bar.at(0);
      if (!is_file(masters[i].path)) continue;
      if (const auto made = master_of(masters[i], bar); !made) return fail(made.error());
    }
    for (std::size_t i = 0; i < reversed.size(); ++i) {
      const auto& part = reversed[i];
      const auto media = media_of(project, part.media);
      if (!media || !is_file(media->path)) continue;
      const auto cache = cache_of(*media);
      if (!cache) return fail(cache.error());
      const Bar bar = slice(i, reversed.size(), border, first, "Playing parts backwards…");
      bar.at(0);
      const auto made = reverse::ensure_master(
          tools_, *media, *cache, part.in, part.out, copy_side(media->id),
          [&](double fraction, std::string_view) { bar.at(fraction); }, cancel_);
      if (!made) return fail(made.error());
    }
    for (std::size_t i = 0; i < prepared.size(); ++i) {
      const auto& [id, tag] = prepared[i];
      const char* words = tag.look ? "Applying the look…" : "Cleaning sound…";
      const auto made = make_prepared(id, tag, slice(i, prepared.size(), first, 0.3, words));
      if (!made) return fail(made.error());
    }
    return 0.33;
  }

  const Tools& tools_;
  const ProjectDir& dir_;
  const fs::path& stage_dir_;
  const Options& options_;
  const Cancel& cancel_;
  Report report_;
  Snapshot snapshot_;
  fs::path target_;
  std::map<std::string, std::uint32_t> sizes_;  // of the files that the film draws
  std::vector<std::string> made_;               // prepared copies, as "media/tag"
};

}  // namespace

Result<Saved> export_project(const Tools& tools, const ProjectDir& project,
                             const fs::path& stage_dir, const Options& options,
                             const Report& report, const Cancel& cancel) {
  return Export(tools, project, stage_dir, options, report, cancel).run();
}

}  // namespace ovr::render
