#pragma once
#include <cstdint>
#include <filesystem>
#include <string>
#include <utility>
#include <vector>

#include "ovr-media/ffmpeg.h"
#include "ovr-media/make_file.h"
#include "ovr-media/probe.h"

namespace ovr {

// A whole H.264 copy of a video in standard colour.
struct VideoCopy {
  std::filesystem::path target;
  std::uint32_t longest;  // side, at most
  std::string preset;     // of x264
  double keyint;          // seconds between keyframes
  std::uint32_t crf;
  std::uint32_t audio_kbps;
  std::string failed, not_saved;
};

// The even size of a copy whose longest side is at most `limit`; never larger than the picture.
std::pair<std::uint32_t, std::uint32_t> copy_size(std::uint32_t width, std::uint32_t height,
                                                  std::uint32_t limit);

// A filter in front of others that lays a see-through picture on black: what its hidden parts hold
// is nobody's business. Empty for others.
std::string on_black(const ProbeInfo& info);

// The filter that brings a picture to a size, upright and, from HDR, to standard BT.709 colour.
// `still` asks for the full range of a JPEG.
std::string size_filter(const ProbeInfo& info, std::uint32_t width, std::uint32_t height,
                        bool still = false);

// H.264 that every player reads, with a keyframe at least every `keyint` seconds.
Args h264_args(const std::string& encoder, const std::string& preset, std::uint32_t crf, double fps,
               double keyint);

Result<void> make_video_copy(const Tools& tools, const ProbeInfo& info, const VideoCopy& copy,
                             const Bar& bar, const Cancel& cancel);

// Colour masters: standard-colour copies of an HDR video, master-<n>.mp4 with at most n pixels on
// the longest side. The usable one is the largest that is not empty, for the program and the
// film's page alike.
std::vector<std::pair<std::uint32_t, std::filesystem::path>> masters_in(
    const std::filesystem::path& cache_dir);  // smallest first

// Whether a film shows such a copy instead of the file.
bool needs_master(const Media& media);

// A master that suffices for `limit`, made when it has to be; none when the source needs none.
Result<std::optional<std::filesystem::path>> ensure_master(const Tools& tools,
                                                           const ProbeInfo& info,
                                                           const std::filesystem::path& cache_dir,
                                                           std::uint32_t limit, const Bar& bar,
                                                           const Cancel& cancel);

// Runs the attempts of one ffmpeg copy through `make_file`.
struct FfmpegCopy {
  std::filesystem::path target;
  std::function<std::vector<Args>(const std::filesystem::path& temporary)> attempts;
  double seconds = 0;  // the length of the result, for the bar
  std::string failed, not_saved;
  std::vector<std::filesystem::path> made_from = {};  // see MakeFile
};
Result<void> make_copy(const Tools& tools, const FfmpegCopy& copy, const Bar& bar,
                       const Cancel& cancel);

}  // namespace ovr
