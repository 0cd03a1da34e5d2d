#pragma once
#include <cstddef>
#include <functional>
#include <string>
#include <string_view>

#include "ovr-media/ffmpeg.h"

namespace ovr {

inline constexpr const char* kNotAVideo = "This file is not a video we can read.";

// Runs ffmpeg and hands over what it writes to its output in pieces of `chunk` bytes; only the last
// may be shorter. Answers all that it wrote to standard error.
using OnChunk = std::function<void(std::string_view bytes)>;
Result<std::string> stream(const Tools& tools, const Args& args, std::size_t chunk,
                           const Cancel& cancel, const OnChunk& on_chunk);

// The same for callers who tell failures apart by what ffmpeg says.
struct Streamed {
  int code = 0;
  std::string err;
};
Result<Streamed> run_stream(const Tools& tools, const Args& args, std::size_t chunk,
                            const Cancel& cancel, const OnChunk& on_chunk);

// The last three lines that ffmpeg wrote, the last one first, for the log.
std::string last_lines(std::string_view err);

}  // namespace ovr
