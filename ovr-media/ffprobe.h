#pragma once
#include <filesystem>
#include <optional>

#include "ovr-core/json.h"
#include "ovr-media/ffmpeg.h"

namespace ovr {

// What ffprobe tells of a file. Fails with the sentence for one that cannot be read.
Result<Json> ffprobe(const Tools& tools, const std::filesystem::path& path, const Args& args);

// How its values are read.
namespace probed {

std::optional<double> number(const Json* value);  // also one that is written as a text
// "30000/1001" and "4:3"; nothing unless both parts are above 0.
std::optional<double> rate(const Json* value);

bool is_cover(const Json& stream);  // a picture that only stands for the file
// Degrees clockwise that a stream has to be turned, and the same of other holders of side data.
double stream_rotation(const Json& stream);
std::optional<double> side_rotation(const Json& holder);

}  // namespace probed
}  // namespace ovr
