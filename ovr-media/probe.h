#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "ovr-core/json.h"
#include "ovr-core/result.h"
#include "ovr-core/tools.h"
#include "ovr-core/types.h"

namespace ovr {

// What a media file is, and what only the makers of copies need to know of it.
struct ProbeInfo {
  Media media;
  std::string format;          // the container, as ffprobe names it
  std::string codec;           // of the chosen video stream
  std::string transfer;        // its colour transfer; empty when not told
  std::string space, range;    // its colour space and range, as ffprobe names them
  bool primaries_told = true;  // false: an HDR file that names only its transfer
  bool alpha = false;          // the stream carries see-through parts
  bool interlaced = false;     // a frame holds two fields, taken one after the other
  int channels = 0;            // of the first sound stream
  std::uint32_t rotation = 0;  // 0, 90, 180 or 270 degrees clockwise to stand upright
  std::uint32_t coded_width = 0, coded_height = 0;
  double steady_fps = 0;  // of a recording that leaves frames out: with all of them; else 0
  bool fps_told = true;   // false: the file tells no rate that can be true
  bool uneven = false;    // frames do not follow each other at one rate
  double begins = 0;      // the time that the file gives its start
  double lead = 0;        // seconds from the start of the file to its first picture
  int video_stream = -1;  // its index in the file, for -map 0:<index>
};

Result<Media> probe(const Tools& tools, const std::filesystem::path& path);
Result<ProbeInfo> probe_info(const Tools& tools, const std::filesystem::path& path);
// From ffprobe's JSON; without id and size.
Result<ProbeInfo> parse_probe(std::string_view json, const std::filesystem::path& path);

// Tells a file by path, size and time: changing or moving it gives another id.
Result<std::string> media_id(const std::filesystem::path& path);
// Tells a file by its content, wherever it lies.
Result<std::string> fingerprint(const std::filesystem::path& path);
std::optional<std::string> read_fingerprint(const std::filesystem::path& cache_dir);
Result<void> write_fingerprint(const std::filesystem::path& cache_dir,
                               const std::filesystem::path& media);

std::string file_name(const std::filesystem::path& path);
std::string unreadable(const std::filesystem::path& path);  // the sentence for that file

}  // namespace ovr
