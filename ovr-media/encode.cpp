#include "ovr-media/encode.h"

#include <algorithm>
#include <cmath>

#include "ovr-core/files.h"
#include "ovr-core/numbers.h"
#include "ovr-core/result.h"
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

std::string matrix_of(const ProbeInfo& info) {
  static const std::vector<std::pair<std::string, std::string>> names = {
      {"bt709", "bt709"},         {"fcc", "fcc"},
      {"bt470bg", "bt470bg"},     {"smpte170m", "smpte170m"},
      {"smpte240m", "smpte240m"}, {"bt2020nc", "bt2020"},
      {"bt2020c", "bt2020"}};
  const auto name =
      std::ranges::find(names, info.space, &std::pair<std::string, std::string>::first);
  if (name != names.end()) return name->second;
  if (info.media.kind == "image" || info.space == "gbr") return "auto";
  const bool small = info.coded_height < 720 || info.codec == "vp9" || info.codec == "av1";
  return small ? "bt601" : "bt709";
}

Args whole_input(const ProbeInfo& info) {
  // Sounds in Ogg files may hold thousands of empty packets. ffmpeg counts each as an error and as
  // time that has passed, unless it is told to go by the times of the file.
  const Args patient{"-copyts", "-start_at_zero", "-max_error_rate", "1"};
  return (info.format == "ogg" ? patient : Args()) + input(info.media.path);
}

std::string frame_times(const ProbeInfo& info, double seek) {
  if (!info.fps_told) return "fps=60,";
  if (info.uneven) return "";
  const std::string before = number_text(info.lead - seek, 6);
  return "settb=AVTB,setpts='if(isnan(FR),PTS,(" + before + "+round((PTS*TB-(" + before +
         "))*FR)/FR)/TB)',";
}

std::string without_pauses(const ProbeInfo& info) {
  if (!info.fps_told) return "";
  // At the rate that has a place for each frame, or one so high that none comes late.
  const bool known = !info.uneven || info.steady_fps > 0;
  const double rate = info.steady_fps > 0 ? info.steady_fps : 120;
  std::string filter = ",fps=" + (info.uneven ? number_text(rate, 6) : "source_fps") +
                       ":eof_action=pass" + (known ? "" : ":round=down");
  // Of what is the same, one frame each 50 ms is enough.
  const int spare = info.uneven ? static_cast<int>(rate / 20) - 1 : 0;
  if (spare > 0) filter += ",mpdecimate=hi=0:lo=0:frac=0:max=" + std::to_string(spare);
  if (info.lead <= 0) return filter;
  // The frames are counted from the first one.
  const std::string lead = number_text(info.lead, 6) + "/TB";
  return ",setpts=PTS-" + lead + filter + ",settb=1/90000,setpts=PTS+" + lead;
}

std::string size_filter(const ProbeInfo& info, std::uint32_t width, std::uint32_t height,
                        bool still) {
  const std::string w = std::to_string(width), h = std::to_string(height);
  const std::string whole = info.interlaced ? "bwdif=mode=send_frame:deint=interlaced," : "";
  const std::string format = still ? "yuvj420p" : "yuv420p";
  if (!info.media.hdr) {
    const std::string in = "in_color_matrix=" + matrix_of(info);
    const std::string on_black =
        info.alpha ? "scale=" + in + ",format=gbrap,premultiply=inplace=1," : "";
    return whole + on_black + "scale=" + w + ":" + h +
           ":flags=bicubic:" + (info.alpha ? "" : in + ":") +
           (still ? "out_color_matrix=bt601:out_range=pc" : "out_color_matrix=bt709:out_range=tv") +
           ",format=" + format;
  }
  // Without its primaries the conversion finds no path from a file that tells only its transfer.
  return whole +
         (info.primaries_told ? "" : "setparams=color_primaries=bt2020:colorspace=bt2020nc,") +
         "zscale=w=" + w + ":h=" + h +
         ":f=bicubic:t=linear:npl=203,format=gbrpf32le,zscale=p=bt709,tonemap=mobius:desat=0,"
         "zscale=t=bt709:" +
         (still ? "m=470bg:r=pc" : "m=bt709:r=tv") + ",format=" + format;
}

Args h264_args(const std::string& encoder, const std::string& preset, std::uint32_t crf, double fps,
               double keyint) {
  const std::string gop = std::to_string(std::max(1LL, std::llround(fps * keyint)));
  return {"-c:v", encoder,    "-preset", preset, "-crf", std::to_string(crf), "-profile:v",
          "high", "-pix_fmt", "yuv420p", "-g",   gop,    "-keyint_min",       gop};
}

Result<void> make_copy(const Tools& tools, const FfmpegCopy& copy, const Bar& bar,
                       const Cancel& cancel) {
  std::string last_error;
  MakeFile make{.target = copy.target, .failed = copy.failed, .not_saved = copy.not_saved};
  make.made_from = copy.made_from;
  make.is_fresh = copy.is_fresh;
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
    Args args = decoder + whole_input(info) +
                Args{"-map", "0:" + std::to_string(info.video_stream), "-vf",
                     frame_times(info) + size_filter(info, width, height) +
                         (copy.played ? without_pauses(info) : "")};
    args = args + h264_args(encoder, copy.preset, copy.crf, fps, copy.keyint) +
           Args{"-force_key_frames", "expr:gte(t,n_forced*" + number_text(copy.keyint) + ")"};
    args = args + kOwnTimes + kStandardColour +
           (info.media.has_audio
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

}  // namespace ovr
