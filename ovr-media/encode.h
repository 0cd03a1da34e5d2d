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
  bool played = true;  // by the editor's player; else only read frame by frame
};

// The even size of a copy whose longest side is at most `limit`; never larger than the picture.
std::pair<std::uint32_t, std::uint32_t> copy_size(std::uint32_t width, std::uint32_t height,
                                                  std::uint32_t limit);

// The matrix between a file's stored colours and red, green and blue, as ffmpeg's scale filter
// names it. Browsers and the renderer guess alike where a file tells none.
std::string matrix_of(const ProbeInfo& info);

// The filter that brings a picture to a size, upright, whole and in standard BT.709 colour; `still`
// asks for those of a JPEG instead. Two fields taken at two moments become one picture, and what is
// see-through lies on black: what its hidden parts hold is nobody's business.
std::string size_filter(const ProbeInfo& info, std::uint32_t width, std::uint32_t height,
                        bool still = false);

// A file as input of a copy of all of it, with the options that must stand before it.
Args whole_input(const ProbeInfo& info);

// A filter that gives every frame the time at which the renderer shows it, to stand before others:
// at one rate without the errors of rounding, or as it was taken. `seek` is where reading began.
std::string frame_times(const ProbeInfo& info, double seek = 0);

// A filter that tells a picture again while it stands, to follow others. Recordings leave out
// frames in which nothing moves, whatever rate they tell, and there players go to the frame after
// the pause.
std::string without_pauses(const ProbeInfo& info);

// What a copy of pictures in standard colour says of them.
inline const Args kStandardColour = {"-color_primaries", "bt709", "-color_trc",   "bt709",
                                     "-colorspace",      "bt709", "-color_range", "tv"};

// Each frame keeps that time in the copy.
inline const Args kOwnTimes = {"-fps_mode", "vfr", "-enc_time_base", "1:90000"};

// H.264 that every player reads, with a keyframe at least every `keyint` seconds.
Args h264_args(const std::string& encoder, const std::string& preset, std::uint32_t crf, double fps,
               double keyint);

Result<void> make_video_copy(const Tools& tools, const ProbeInfo& info, const VideoCopy& copy,
                             const Bar& bar, const Cancel& cancel);

// Runs the attempts of one ffmpeg copy through `make_file`.
struct FfmpegCopy {
  std::filesystem::path target;
  std::function<std::vector<Args>(const std::filesystem::path& temporary)> attempts;
  double seconds = 0;  // the length of the result, for the bar
  std::string failed, not_saved;
  std::vector<std::filesystem::path> made_from = {};  // see MakeFile
  std::function<bool(const std::filesystem::path& target)> is_fresh = {};
};
Result<void> make_copy(const Tools& tools, const FfmpegCopy& copy, const Bar& bar,
                       const Cancel& cancel);

}  // namespace ovr
