#pragma once
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "ovr-core/proc.h"
#include "ovr-core/progress.h"
#include "ovr-core/result.h"
#include "ovr-core/tools.h"

namespace ovr {

using Args = std::vector<std::string>;
Args operator+(Args a, const Args& b);

// One run of ffmpeg: whether it succeeded, or the error that ends the work (a stop, no ffmpeg).
// `seconds` is the length of what it writes; 0 reports nothing. `last_error` gets its last line.
Result<bool> run_ffmpeg(const Tools& tools, const Args& args, double seconds, const Bar& bar,
                        const Cancel& cancel, std::string& last_error);

// The position that a progress line of ffmpeg tells, in seconds.
std::optional<double> parse_ffmpeg_time(std::string_view line);

// A file from the person's disk as input, with the options that must stand before it: a playlist
// must not make ffmpeg open what it names, and a picture's name with %d is no pattern.
Args input(const std::filesystem::path& file);

// The filter that gives every sound two channels. It leaves a mono one as loud as it is; "-ac 2"
// takes 3 dB away.
extern const char* const kStereo;

extern const char* const kNoVideoTools;

}  // namespace ovr
