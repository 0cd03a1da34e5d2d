#pragma once
#include <filesystem>
#include <string>
#include <string_view>

#include "ovr-media/ffmpeg.h"
#include "ovr-media/probe.h"

// Still pictures of one moment of a video.
namespace ovr::freeze {

std::string file_name(std::string_view media_id, double at);
std::string label(double at);  // "Freeze 01:05.5"

Result<void> make(const Tools& tools, const Media& media, const std::filesystem::path& output,
                  double at, const Cancel& cancel);

}  // namespace ovr::freeze
