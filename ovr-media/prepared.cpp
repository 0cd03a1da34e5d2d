#include "ovr-media/prepared.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "ovr-core/files.h"
#include "ovr-core/log.h"
#include "ovr-core/names.h"
#include "ovr-core/numbers.h"
#include "ovr-core/result.h"
#include "ovr-media/denoise.h"
#include "ovr-media/encode.h"
#include "ovr-media/lut.h"
#include "ovr-media/master.h"
#include "ovr-media/preview.h"
#include "ovr-media/sound.h"

namespace ovr {
namespace fs = std::filesystem;
namespace {

constexpr const char* kLookFailed = "Could not apply the look file.";
constexpr const char* kLookNotSaved = "Could not save the look.";
constexpr const char* kSoundFailed = "Could not clean the sound.";
constexpr const char* kSoundNotSaved = "Could not save the cleaned sound.";

// A look file at a strength, ready for ffmpeg's filter. The mix is worked into a table of its own,
// which costs nothing per pixel.
class Look {
 public:
  static Result<Look> open(const fs::path& file, int percent, const fs::path& beside) {
    Look look;
    look.graph_ = graph(file);
    if (percent == 100) return look;
    const auto cube = lut::read_cube(file);
    if (!cube) return fail(cube.error());
    // The filter cuts off colours above 1 or below 0; they must not be mixed before that.
    const auto in_range = [](const lut::Colour& colour) {
      constexpr double unseen = 1.0 / 512;
      return std::ranges::all_of(colour, [](double x) { return x >= -unseen && x <= 1 + unseen; });
    };
    const bool mixes = std::ranges::all_of(cube->min, [](double x) { return x <= 0; }) &&
                       std::ranges::all_of(cube->max, [](double x) { return x >= 1; }) &&
                       std::ranges::all_of(cube->table, in_range);
    const std::string strength = number_text(percent / 100.0, 1);
    if (!mixes) {
      look.graph_ = "split[ovro][ovrl];[ovrl]" + graph(file) +
                    "[ovrt];[ovro][ovrt]blend=all_expr=A+(B-A)*" + strength;
      return look;
    }
    look.mixed_ = std::make_shared<Unfinished>(temporary_for(beside / "look.cube"));
    const std::string text = lut::canonical(lut::mixed(*cube, percent / 100.0));
    if (auto saved = write_atomic(look.mixed_->path, text, kLookNotSaved); !saved) {
      return fail(saved.error());
    }
    look.graph_ = graph(look.mixed_->path);
    return look;
  }

  // With the colours of what it is applied to; pictures keep their see-through parts.
  std::string filter(const ProbeInfo& info) const {
    const bool picture = info.media.kind == "image";
    const std::string matrix = matrix_of(info);
    const std::string range = info.range == "pc"            ? "pc"
                              : picture && matrix == "auto" ? "auto"
                                                            : "tv";
    return "scale=in_color_matrix=" + matrix + ":in_range=" + range +
           (picture ? ",format=gbrap," + graph_ + ",format=rgba"
                    : ",format=gbrp," + graph_ +
                          ",scale=out_color_matrix=bt709:out_range=tv,format=yuv420p");
  }

 private:
  static std::string graph(const fs::path& file) {
    return "lut3d=file=" + lut::filter_path(file) + ":interp=tetrahedral";
  }

  std::string graph_;
  std::shared_ptr<Unfinished> mixed_;
};

struct LookCopy {
  fs::path source, target;
  fs::path sound;  // whose sound is taken over as it is; empty: the source's own
  bool has_sound = false;
  std::uint32_t crf = 14;
  double keyint = 1;  // seconds
  std::vector<fs::path> made_from;
};

Result<void> copy_video_with_look(const Tools& tools, const Media& media, const Look& look,
                                  const LookCopy& copy, const Bar& bar, const Cancel& cancel) {
  if (is_fresh(copy.target, copy.made_from)) return {};
  const auto info = probe_info(tools, copy.source);
  if (!info) return fail(info.error());
  const double fps = media.fps > 0 ? media.fps : 30;
  const auto args = [&](const fs::path& out) {
    Args list = input(copy.source);
    if (!copy.sound.empty()) list = list + input(copy.sound);
    list = list +
           Args{"-map", "0:" + std::to_string(info->video_stream), "-vf",
                frame_times(*info) + look.filter(*info)} +
           h264_args("libx264", "fast", copy.crf, fps, copy.keyint) + kOwnTimes + kStandardColour;
    if (!copy.sound.empty()) {
      list = list + Args{"-map", "1:a:0?", "-c:a", "copy"};
    } else if (copy.has_sound) {
      list = list +
             Args{"-map", "0:a:0?", "-c:a", "aac", "-b:a", "192k", "-af", kStereo, "-ar", "48000"};
    } else {
      list.push_back("-an");
    }
    return std::vector<Args>{list + Args{"-sn", "-dn", "-map_metadata", "-1", "-movflags",
                                         "+faststart", "-f", "mp4", out.string()}};
  };
  return make_copy(tools,
                   {.target = copy.target,
                    .attempts = args,
                    .seconds = media.duration,
                    .failed = kLookFailed,
                    .not_saved = kLookNotSaved,
                    .made_from = copy.made_from},
                   bar, cancel);
}

// The picture of one file with the sound of another, both in their full length.
Result<void> mux(const Tools& tools, const fs::path& video, const fs::path& sound,
                 const fs::path& target, double seconds, const Bar& bar, const Cancel& cancel) {
  return make_copy(
      tools,
      {.target = target,
       .attempts =
           [&](const fs::path& out) {
             return std::vector<Args>{input(video) + input(sound) +
                                      Args{"-map", "0:v:0", "-map", "1:a:0", "-c", "copy",
                                           "-movflags", "+faststart", "-f", "mp4", out.string()}};
           },
       .seconds = seconds,
       .failed = kSoundFailed,
       .not_saved = kSoundNotSaved,
       .made_from = {sound, video}},
      bar, cancel);
}

Result<void> is_there(const Media& media) {
  std::error_code ignored;
  if (fs::exists(media.path, ignored)) return {};
  return fail("The original file of " + media.name + " was moved or deleted.");
}

Result<void> clean_sound(const Tools& tools, const Media& media, const std::string& level,
                         const fs::path& target, const Report& report, const Cancel& cancel) {
  const auto quiet = denoise::measure(tools, media.path, level, media.duration,
                                      {report, 0, 0.25, "Listening for background noise…"}, cancel);
  if (!quiet) return fail(quiet.error());
  if (cancel.is_cancelled()) return fail(kCancelled);
  const std::string chain = denoise::chain_for(level, *quiet);
  note("clean: " + media.id + " " + level + ": quiet " +
       (*quiet ? number_text(**quiet, 1) : "unknown") + " dBFS -> " + chain);
  const std::string extension = extension_of(target);
  const std::string format = extension == "mov" ? "mov" : extension == "mkv" ? "matroska" : "mp4";
  const auto args = [&](const fs::path& out) {
    Args list = input(media.path) +
                (media.kind == "video" ? Args{"-map", "0:v:0", "-map", "0:a:0", "-c:v", "copy"}
                                       : Args{"-map", "0:a:0", "-vn"}) +
                Args{"-sn",  "-dn", "-af",  chain + "," + kStereo, "-c:a", "aac", "-b:a",
                     "192k", "-ar", "48000"};
    if (extension != "mkv") list = list + Args{"-movflags", "+faststart"};
    return std::vector<Args>{list + Args{"-f", format, out.string()}};
  };
  return make_copy(tools,
                   {.target = target,
                    .attempts = args,
                    .seconds = media.duration,
                    .failed = kSoundFailed,
                    .not_saved = kSoundNotSaved,
                    .made_from = {media.path}},
                   {report, 0.25, 0.95, "Cleaning sound…"}, cancel);
}

Result<fs::path> ensure_clean(const Tools& tools, const ProjectDir& project, const Media& media,
                              const Tag& tag, const Report& report, const Cancel& cancel) {
  if (media.kind != "video" && media.kind != "audio") {
    return fail("Only videos and sounds have background noise to reduce.");
  }
  if (!media.has_audio) return fail("This video has no sound to clean.");
  if (auto there = is_there(media); !there) return fail(there.error());
  if (auto made = project.make(project.clean_dir(), kSoundNotSaved); !made)
    return fail(made.error());
  const fs::path target = prepared_path(project, media, tag);
  if (!is_fresh(target, media.path)) {
    if (auto made = clean_sound(tools, media, *tag.level, target, report, cancel); !made) {
      return fail(made.error());
    }
  }
  const fs::path proxy = project.in_cache(media.id, "proxy.mp4");
  if (media.kind == "video" && exists_nonempty(proxy)) {
    const auto made = mux(tools, proxy, target, prepared_preview_path(project, media, tag),
                          media.duration, {report, 0.95, 0.99, "Cleaning sound…"}, cancel);
    if (!made) return fail(made.error());
  }
  if (auto made = project.make(project.in_cache(media.id)); !made) return fail(made.error());
  const auto heard = sound::ensure(tools, project, media, tag.level,
                                   {report, 0.99, 1, "Getting the sound ready…"}, cancel);
  if (!heard) return fail(heard.error());
  if (report) report(1, "Ready.");
  return target;
}

// The cleaned sound that a video with a look gets; empty when it keeps its own.
Result<fs::path> sound_before_look(const Tools& tools, const ProjectDir& project,
                                   const Media& media, const Tag& tag, const Bar& bar,
                                   const Cancel& cancel) {
  if (!tag.level || !media.has_audio) return fs::path();
  const auto report = [&](double fraction, std::string_view text) {
    Bar{bar.report, bar.from, bar.to, text == "Ready." ? "" : std::string(text)}.at(fraction);
  };
  return ensure_clean(tools, project, media, Tag{.level = tag.level}, report, cancel);
}

// The preview's copy of a video; `sound` is the file that its sound is taken from.
Result<void> preview_with_look(const Tools& tools, const ProjectDir& project, const Media& media,
                               const Tag& tag, const Look& look, const fs::path& sound,
                               const Bar& bar, const Cancel& cancel) {
  const fs::path proxy = project.in_cache(media.id, "proxy.mp4");
  if (!exists_nonempty(proxy)) return {};
  const LookCopy preview{.source = proxy,
                         .target = prepared_preview_path(project, media, tag),
                         .sound = !media.has_audio ? fs::path()
                                  : sound.empty()  ? proxy
                                                   : sound,
                         .crf = 20,
                         .keyint = 0.5,
                         .made_from = preview_made_from(project, media, tag)};
  return copy_video_with_look(tools, media, look, preview, bar, cancel);
}

Result<fs::path> picture_with_look(const Tools& tools, const ProjectDir& project,
                                   const Media& media, const Look& look, const fs::path& look_file,
                                   const fs::path& target, const Report& report,
                                   const Cancel& cancel) {
  const fs::path source = upright_in(project.in_cache(media.id)).value_or(media.path);
  const auto info = probe_info(tools, source);
  if (!info) return fail(info.error());
  const auto args = [&](const fs::path& out) {
    return std::vector<Args>{input(source) + Args{"-frames:v", "1", "-vf", look.filter(*info),
                                                  "-c:v", "png", "-update", "1", "-f", "image2",
                                                  out.string()}};
  };
  const auto made = make_copy(tools,
                              {.target = target,
                               .attempts = args,
                               .failed = kLookFailed,
                               .not_saved = kLookNotSaved,
                               .made_from = {media.path, look_file}},
                              {report, 0.1, 0.95, "Applying the look…"}, cancel);
  if (!made) return fail(made.error());
  return target;
}

}  // namespace

Result<fs::path> ensure_prepared(const Tools& tools, const ProjectDir& project, const Media& media,
                                 const Tag& tag, const Report& report, const Cancel& cancel) {
  if (!tag.look) return ensure_clean(tools, project, media, tag, report, cancel);
  if (media.kind != "video" && media.kind != "image") {
    return fail("A look file changes pictures; this media has none.");
  }
  if (auto there = is_there(media); !there) return fail(there.error());
  const auto look_file = project.lut_path(*tag.look);
  if (!look_file) return fail(look_file.error());
  if (!exists_nonempty(*look_file)) return fail("The look file was removed from the project.");
  if (auto made = project.make(project.clean_dir(), kLookNotSaved); !made)
    return fail(made.error());
  const fs::path target = prepared_path(project, media, tag);
  const auto look = Look::open(*look_file, tag.percent, project.clean_dir());
  if (!look) return fail(look.error());
  if (media.kind == "image") {
    const auto made =
        picture_with_look(tools, project, media, *look, *look_file, target, report, cancel);
    if (made && report) report(1, "Ready.");
    return made;
  }

  LookCopy copy{.target = target, .has_sound = media.has_audio};
  copy.made_from = {media.path, *look_file};
  const auto sound = sound_before_look(tools, project, media, tag, {report, 0, 0.4}, cancel);
  if (!sound) return fail(sound.error());
  const double from = sound->empty() ? 0 : 0.4;
  copy.sound = *sound;
  if (!sound->empty()) copy.made_from.push_back(*sound);
  copy.source = media.path;
  const fs::path cache = project.in_cache(media.id);
  if (needs_master(tools, media)) {
    if (auto made = project.make(cache); !made) return fail(made.error());
    const auto master = ensure_master(tools, media, cache, 1920, {}, cancel);
    if (!master) return fail(master.error());
    if (*master) copy.source = **master;
    copy.made_from.push_back(copy.source);
  }
  if (auto made = copy_video_with_look(tools, media, *look, copy,
                                       {report, from, 0.85, "Applying the look…"}, cancel);
      !made) {
    return fail(made.error());
  }
  if (auto made = preview_with_look(tools, project, media, tag, *look, copy.sound,
                                    {report, 0.85, 0.99, "Applying the look…"}, cancel);
      !made) {
    return fail(made.error());
  }
  if (report) report(1, "Ready.");
  return target;
}

Result<void> ensure_prepared_preview(const Tools& tools, const ProjectDir& project,
                                     const Media& media, const Tag& tag, const Report& report,
                                     const Cancel& cancel) {
  const bool own =
      media.kind == "video" && tag.look && exists_nonempty(project.in_cache(media.id, "proxy.mp4"));
  if (!own) {
    const auto made = ensure_prepared(tools, project, media, tag, report, cancel);
    if (!made) return fail(made.error());
    return {};
  }
  const auto look_file = project.lut_path(*tag.look);
  if (!look_file) return fail(look_file.error());
  if (!exists_nonempty(*look_file)) return fail("The look file was removed from the project.");
  const auto sound = sound_before_look(tools, project, media, tag, {report, 0, 0.6}, cancel);
  if (!sound) return fail(sound.error());
  const auto look = Look::open(*look_file, tag.percent, project.in_cache(media.id));
  if (!look) return fail(look.error());
  return preview_with_look(tools, project, media, tag, *look, *sound,
                           {report, sound->empty() ? 0 : 0.6, 1, "Applying the look…"}, cancel);
}

Result<fs::path> ensure_master_prepared(const Tools& tools, const ProjectDir& project,
                                        const Media& media, const Tag& tag, const fs::path& master,
                                        const Cancel& cancel) {
  const fs::path target =
      master.parent_path() / (master.stem().string() + "." + tag.text() + ".mp4");
  const fs::path copy = prepared_path(project, media, tag);
  if (!tag.look) {
    const auto made = mux(tools, master, copy, target, media.duration, {}, cancel);
    if (!made) return fail(made.error());
    return target;
  }
  const auto look_file = project.lut_path(*tag.look);
  if (!look_file) return fail(look_file.error());
  const std::vector<fs::path> made_from{master, copy, *look_file};
  if (is_fresh(target, made_from)) return target;
  // The export copy was made from the first master; when that is the one asked for, it is the same.
  const auto a = probe(tools, copy), b = probe(tools, master);
  if (a && b && a->width == b->width && a->height == b->height && a->width > 0 &&
      is_fresh(copy, std::vector<fs::path>{master, *look_file})) {
    const auto linked = make_file({.target = target,
                                   .attempts = {[&](const fs::path& temporary) -> Result<bool> {
                                     std::error_code error;
                                     fs::create_hard_link(copy, temporary, error);
                                     if (error) fs::copy_file(copy, temporary, error);
                                     return !error;
                                   }},
                                   .failed = kLookNotSaved,
                                   .not_saved = kLookNotSaved,
                                   .made_from = made_from},
                                  cancel);
    if (linked) return target;
    if (linked.error() == kCancelled) return fail(kCancelled);
  }
  const auto look = Look::open(*look_file, tag.percent, master.parent_path());
  if (!look) return fail(look.error());
  const LookCopy wanted{.source = master,
                        .target = target,
                        .sound = media.has_audio ? copy : fs::path(),
                        .made_from = made_from};
  if (auto made = copy_video_with_look(tools, media, *look, wanted, {}, cancel); !made) {
    return fail(made.error());
  }
  return target;
}

}  // namespace ovr
