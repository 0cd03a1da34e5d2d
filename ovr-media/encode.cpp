#include "ovr-media/encode.h"

#include <algorithm>
#include <cmath>

#include "ovr-core/files.h"
#include "ovr-core/helpers.h"
#include "ovr-media/alpha.h"
#include "platform/encoders.h"

namespace ovr {
namespace fs = std::filesystem;
namespace {

std::uint32_t even(double side) {
  return std::max<std::uint32_t>(2, 2 * static_cast<std::uint32_t>(std::llround(side / 2)));
}

}  // namespace

std::pair<std::uint32_t, std::uint32_t> copy_size(std::uint32_t width, std::uint32_t height,
                                                  std::uint32_t limit) {
  const double longest = std::max({width, height, 1u});
  const double scale = std::min<double>(limit, longest) / longest;
  return {even(width * scale), even(height * scale)};
}

std::string on_black(const ProbeInfo& info) {
  return info.alpha ? "format=gbrap,premultiply=inplace=1," : "";
}

std::string size_filter(const ProbeInfo& info, std::uint32_t width, std::uint32_t height,
                        bool still) {
  const std::string w = std::to_string(width), h = std::to_string(height);
  const std::string format = still ? "yuvj420p" : "yuv420p";
  if (!info.media.hdr) {
    return on_black(info) + "scale=" + w + ":" + h + ":flags=bicubic,format=" + format;
  }
  // Without its primaries the conversion finds no path from a file that tells only its transfer.
  return std::string(
             info.primaries_told ? "" : "setparams=color_primaries=bt2020:colorspace=bt2020nc,") +
         "zscale=w=" + w + ":h=" + h +
         ":f=bicubic:t=linear:npl=203,format=gbrpf32le,zscale=p=bt709,tonemap=mobius:desat=0,"
         "zscale=t=bt709:m=bt709:r=" +
         (still ? "pc" : "tv") + ",format=" + format;
}

Args h264_args(const std::string& encoder, const std::string& preset, std::uint32_t crf, double fps,
               double keyint) {
  const std::string gop = std::to_string(std::max(1LL, std::llround(fps * keyint)));
  return {"-c:v", encoder,    "-preset", preset, "-crf", std::to_string(crf), "-profile:v",
          "high", "-pix_fmt", "yuv420p", "-g",   gop,    "-keyint_min",       gop};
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

Result<void> make_copy(const Tools& tools, const FfmpegCopy& copy, const Bar& bar,
                       const Cancel& cancel) {
  std::string last_error;
  MakeFile make{.target = copy.target, .failed = copy.failed, .not_saved = copy.not_saved};
  make.made_from = copy.made_from;
  make.detail = [&] { return last_error; };
  const std::size_t count = copy.attempts(copy.target).size();
  for (std::size_t i = 0; i < count; ++i) {
    make.attempts.push_back([&, i](const fs::path& temporary) {
      bar.at(0);
      return run_ffmpeg(tools, copy.attempts(temporary)[i], copy.seconds, bar, cancel, last_error);
    });
  }
  return make_file(make, cancel);
}

namespace {

// The argument lists that make the copy, in the order they are tried.
std::vector<Args> encode_attempts(const ProbeInfo& info, const VideoCopy& copy,
                                  const fs::path& output) {
  const auto [width, height] = copy_size(info.media.width, info.media.height, copy.longest);
  const double fps = info.media.fps > 0 ? info.media.fps : 30;
  std::vector<Args> attempts;
  for (const std::string& encoder : platform::h264_encoders()) {
    const Args decoder = info.alpha ? alpha::decoder(info) : Args();
    Args args = decoder + input(info.media.path) +
                Args{"-map", "0:" + std::to_string(info.video_stream), "-vf",
                     size_filter(info, width, height)};
    args = args + h264_args(encoder, copy.preset, copy.crf, fps, copy.keyint) +
           Args{"-force_key_frames", "expr:gte(t,n_forced*" + number_text(copy.keyint) + ")"};
    if (info.media.hdr) {
      args =
          args + Args{"-color_primaries", "bt709", "-color_trc", "bt709", "-colorspace", "bt709"};
    }
    args = args + (info.media.has_audio
                       ? Args{"-map", "0:a:0?", "-c:a", "aac", "-b:a",
                              std::to_string(copy.audio_kbps) + "k", "-af", kStereo, "-ar", "48000"}
                       : Args{"-an"});
    attempts.push_back(args + Args{"-sn", "-dn", "-map_metadata", "-1", "-movflags", "+faststart",
                                   "-f", "mp4", output.string()});
  }
  return attempts;
}

}  // namespace

Result<void> make_video_copy(const Tools& tools, const ProbeInfo& info, const VideoCopy& copy,
                             const Bar& bar, const Cancel& cancel) {
  return make_copy(
      tools,
      {.target = copy.target,
       .attempts = [&](const fs::path& out) { return encode_attempts(info, copy, out); },
       .seconds = info.media.duration,
       .failed = copy.failed,
       .not_saved = copy.not_saved},
      bar, cancel);
}

bool needs_master(const Media& media) { return media.kind == "video" && media.hdr; }

Result<std::optional<fs::path>> ensure_master(const Tools& tools, const ProbeInfo& info,
                                              const fs::path& cache_dir, std::uint32_t limit,
                                              const Bar& bar, const Cancel& cancel) {
  const Media& media = info.media;
  if (!needs_master(media)) return std::nullopt;
  const std::uint32_t n = std::min(limit, std::max(media.width, media.height));
  if (const auto masters = masters_in(cache_dir); !masters.empty() && masters.back().first >= n) {
    return masters.back().second;
  }
  const fs::path target = cache_dir / ("master-" + std::to_string(n) + ".mp4");
  const VideoCopy copy{.target = target,
                       .longest = n,
                       .preset = "fast",
                       .keyint = 1,
                       .crf = 16,
                       .audio_kbps = 256,
                       .failed = "Could not get the colours of \"" + media.name + "\" ready.",
                       .not_saved = "Could not save the colour copy."};
  const auto made = make_video_copy(tools, info, copy, bar, cancel);
  if (!made) return fail(made.error());
  return target;
}

}  // namespace ovr
