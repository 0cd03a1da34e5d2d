#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "ovr-core/json.h"
#include "ovr-media/ffmpeg.h"

// Less background noise, at three levels, set from the quiet passages of the sound itself.
namespace ovr::denoise {

bool is_level(std::string_view text);  // light, medium or strong
Result<std::string> check_level(std::string_view text);

// The level of the quiet passages in dBFS; none when nothing could be measured.
Result<std::optional<double>> measure(const Tools& tools, const std::filesystem::path& media,
                                      std::string_view level, double seconds, const Bar& bar,
                                      const Cancel& cancel);
std::optional<double> quiet_level(std::vector<double> levels);

std::string filter_for(std::string_view level, std::optional<double> quiet);
// The whole chain; the cleaned sound keeps its length and its place.
std::string chain_for(std::string_view level, std::optional<double> quiet);

// The media and levels that a project's items ask for.
std::vector<std::pair<std::string, std::string>> in_use(const Json& project);

}  // namespace ovr::denoise
