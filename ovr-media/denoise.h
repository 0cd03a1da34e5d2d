#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "ovr-media/ffmpeg.h"

// Less background noise, at three levels, set from the quiet passages of the sound itself.
namespace ovr::denoise {

std::vector<std::string> levels();  // light, medium and strong
bool is_level(std::string_view text);
Result<std::string> check_level(std::string_view text);

// The level of the quiet passages in dBFS; none when nothing could be measured.
Result<std::optional<double>> measure(const Tools& tools, const std::filesystem::path& media,
                                      std::string_view level, double seconds, const Bar& bar,
                                      const Cancel& cancel);
std::optional<double> quiet_level(std::vector<double> levels);

std::string filter_for(std::string_view level, std::optional<double> quiet);
// The whole chain; the cleaned sound keeps its length and its place.
std::string chain_for(std::string_view level, std::optional<double> quiet);

}  // namespace ovr::denoise
