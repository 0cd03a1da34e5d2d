#include "ovr-media/master.h"

#include <algorithm>

#include "ovr-core/files.h"
#include "ovr-core/numbers.h"
#include "ovr-core/result.h"
#include "ovr-media/alpha.h"
#include "ovr-media/encode.h"

namespace ovr {
namespace fs = std::filesystem;
namespace {

bool is_one_of(std::string_view name, std::initializer_list<std::string_view> names) {
  return std::ranges::find(names, name) != names.end();
}

// The renderer shows and plays what does not begin at 0 that much later. Sounds of some encoders
// begin within 30 ms, with samples that nobody plays.
bool begins_late(const ProbeInfo& info) { return info.begins > 0.03; }

// The renderer goes by the length that a file tells, misses places in a sound that tells a wrong
// one, and mixes more than two channels far quieter.
bool sound_is_exact(const ProbeInfo& info, const Media& media) {
  const double longer = media.duration - info.media.duration;
  return info.channels <= 2 && !begins_late(info) && longer <= 0.1 &&
         (finds_frames(info) || longer >= -0.1);
}

bool picture_is_exact(const ProbeInfo& info) {
  return !info.media.hdr && !info.interlaced && !begins_late(info) && finds_frames(info);
}

// What a film reads instead of a file.
struct Needs {
  bool picture = false, sound = false;
};

Needs needs_of(const Tools& tools, const Media& media) {
  if (media.kind == "image") return {};
  const auto info = probe_info(tools, media.path);
  if (!info) return {};
  const bool heard = media.has_audio && !sound_is_exact(*info, media);
  return {.picture = media.kind == "video" && (heard || !picture_is_exact(*info)), .sound = heard};
}

Args stereo(int kbps) {
  return {"-c:a", "aac", "-b:a", std::to_string(kbps) + "k", "-af", kStereo, "-ar", "48000"};
}

// The frames as they are, in a container that finds them.
Args rewrap(const ProbeInfo& info, const char* format, const fs::path& out) {
  Args args = input(info.media.path) +
              Args{"-map", "0:" + std::to_string(info.video_stream), "-c:v", "copy"};
  if (info.media.has_audio) args = args + Args{"-map", "0:a:0"} + stereo(256);
  return args + Args{"-sn",        "-dn", "-map_metadata", "-1",        "-movflags",
                     "+faststart", "-f",  format,          out.string()};
}

// Whether that is enough. Recordings of browsers have one keyframe at their start and no list.
bool can_rewrap(const ProbeInfo& info) {
  if (info.media.hdr || info.interlaced || !alpha::decoder(info).empty()) return false;
  return finds_frames(info) ||
         (is_one_of(info.codec, {"h264", "hevc"}) && is_one_of(info.format, {"mpegts", "flv"}));
}

// See-through pictures keep their alpha.
Args see_through(const ProbeInfo& info, std::uint32_t limit, const fs::path& out) {
  const auto [width, height] = copy_size(info.media.width, info.media.height, limit);
  Args args =
      alpha::decoder(info) + input(info.media.path) +
      Args{"-map",
           "0:" + std::to_string(info.video_stream),
           "-vf",
           frame_times(info) + "scale=" + std::to_string(width) + ":" + std::to_string(height) +
               ":flags=bicubic:in_color_matrix=" + matrix_of(info) + ",format=rgba",
           "-c:v",
           "png"} +
      kOwnTimes;
  if (info.media.has_audio) args = args + Args{"-map", "0:a:0"} + stereo(256);
  return args + Args{"-map_metadata", "-1", "-f", "mov", out.string()};
}

}  // namespace

bool finds_frames(const ProbeInfo& info) {
  return info.media.duration > 0 &&
         is_one_of(info.format, {"mov,mp4,m4a,3gp,3g2,mj2", "matroska,webm", "mxf"});
}

bool needs_master(const Tools& tools, const Media& media) { return needs_of(tools, media).picture; }

bool needs_sound_master(const Tools& tools, const Media& media) {
  return needs_of(tools, media).sound;
}

std::vector<std::pair<std::uint32_t, fs::path>> masters_in(const fs::path& cache_dir) {
  std::vector<std::pair<std::uint32_t, fs::path>> masters;
  for (const auto& path : entries(cache_dir)) {
    const std::string name = path.filename().string();
    if (!name.starts_with("master-") || !name.ends_with(".mp4") || name.size() < 12) continue;
    const auto n = read_whole<std::uint32_t>(std::string_view(name).substr(7, name.size() - 11));
    if (n && exists_nonempty(path)) masters.emplace_back(*n, path);
  }
  std::ranges::sort(masters);
  return masters;
}

Result<std::optional<fs::path>> ensure_master(const Tools& tools, const Media& media,
                                              const fs::path& cache_dir, std::uint32_t limit,
                                              const Bar& bar, const Cancel& cancel) {
  if (!needs_master(tools, media)) return std::nullopt;
  const std::uint32_t full = std::max(media.width, media.height), n = std::min(limit, full);
  if (const auto masters = masters_in(cache_dir); !masters.empty() && masters.back().first >= n) {
    return masters.back().second;
  }
  auto info = probe_info(tools, media.path);
  if (!info) return fail(info.error());
  info->media.duration = media.duration;
  const auto master = [&](std::uint32_t side) {
    return cache_dir / ("master-" + std::to_string(side) + ".mp4");
  };
  const std::string failed = media.hdr
                                 ? "Could not get the colours of \"" + media.name + "\" ready."
                                 : "Could not get \"" + media.name + "\" ready for the film.";
  const char* not_saved = "Could not save the colour copy.";
  const auto copy = [&](const fs::path& target, const auto& attempts) {
    return make_copy(tools,
                     {.target = target,
                      .attempts = attempts,
                      .seconds = media.duration,
                      .failed = failed,
                      .not_saved = not_saved},
                     bar, cancel);
  };
  if (can_rewrap(*info)) {
    const auto made = copy(master(full), [&](const fs::path& out) {
      return std::vector<Args>{rewrap(*info, "mov", out), rewrap(*info, "mp4", out)};
    });
    if (made) return master(full);
    if (made.error() == kCancelled) return fail(kCancelled);
  }
  const auto made =
      info->alpha
          ? copy(master(n),
                 [&](const fs::path& out) { return std::vector<Args>{see_through(*info, n, out)}; })
          : make_video_copy(tools, *info,
                            {.target = master(n),
                             .longest = n,
                             .preset = "fast",
                             .keyint = 1,
                             .crf = 16,
                             .audio_kbps = 256,
                             .failed = failed,
                             .not_saved = not_saved,
                             .played = false},
                            bar, cancel);
  if (!made) return fail(made.error());
  return master(n);
}

Result<void> ensure_sound_master(const Tools& tools, const Media& media, const fs::path& cache_dir,
                                 const Bar& bar, const Cancel& cancel) {
  if (!needs_sound_master(tools, media)) return {};
  return make_copy(tools,
                   {.target = cache_dir / "master.m4a",
                    .attempts =
                        [&](const fs::path& out) {
                          return std::vector<Args>{
                              input(media.path) + Args{"-map", "0:a:0", "-vn"} + stereo(256) +
                              Args{"-sn", "-dn", "-map_metadata", "-1", "-movflags", "+faststart",
                                   "-f", "mp4", out.string()}};
                        },
                    .seconds = media.duration,
                    .failed = "Could not read the sound in \"" + media.name + "\".",
                    .not_saved = "Could not save the copy of the sound."},
                   bar, cancel);
}

}  // namespace ovr
