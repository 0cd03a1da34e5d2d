#pragma once
#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "ovr-core/proc.h"
#include "ovr-core/tools.h"
#include "ovr-core/types.h"

// What a finished film is like, measured before it is handed over.
namespace ovr::checks {

// Seconds, frames a second, LUFS and dB; what the file does not tell is missing.
struct Facts {
  std::optional<double> nominal_fps, average_fps;
  std::optional<double> loudness, true_peak;
  std::optional<double> video_start, audio_start, video_duration, audio_duration;
  std::string video_codec, pixel_format, audio_codec;
  std::vector<Span> black;
  std::optional<std::uint32_t> sample_rate, channels;
  std::uint64_t size = 0;  // bytes
  double duration = 0;
  std::uint32_t width = 0, height = 0;  // as shown
  bool has_video = false, has_audio = false;
  int video_stream = 0;  // its index in the file
};

Result<Json> probe(const Tools& tools, const std::filesystem::path& file);
// The first stream of a type ("video", "audio") that is no cover picture, or null.
const Json* stream(const Json& probed, std::string_view type);
std::pair<std::uint32_t, std::uint32_t> shown_size(const Json& stream);
double duration_of(const Json& probed);

// All but loudness, peaks and black, which `measure` adds.
Facts facts_from(const Json& probed, std::uint64_t size);
Result<void> measure(const Tools& tools, const std::filesystem::path& file, Facts& facts,
                     const Cancel& cancel);

// How much a small grey copy of the picture changes from one look to the next.
struct Changes {
  std::vector<double> diffs;  // mean difference, from 0 to 255
  std::vector<bool> same;     // whether nothing differs at all
  double sample_fps = 10;
};
Result<Changes> read_changes(const Tools& tools, const std::filesystem::path& file,
                             const Json& video_stream, const Cancel& cancel,
                             const std::function<void(double seconds)>& progress);

}  // namespace ovr::checks
