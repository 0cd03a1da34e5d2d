#pragma once
#include <filesystem>
#include <span>
#include <string>
#include <vector>

#include "ovr-auto/style/measure.h"

// The pictures that stay of an analysis, for people and assistants to look at.
namespace ovr::style {

// Writes "<name>.jpg" into a folder for each of the frames, 720 pixels on the long side.
Result<void> write_frames(const Tools& tools, const std::filesystem::path& video,
                          const VideoInfo& info, std::span<const KeyFrame> frames,
                          const std::filesystem::path& folder, const Cancel& cancel);

// Twelve moments, evenly spread, in one picture.
struct ContactSheet {
  std::string name;           // without ".jpg"
  std::vector<double> times;  // seconds, in the order of the picture
};
// One for a short video of `count` frames, two for one of more than 90 s.
Result<std::vector<ContactSheet>> write_contact(const Tools& tools,
                                                const std::filesystem::path& video,
                                                const VideoInfo& info, int count,
                                                const std::filesystem::path& folder,
                                                const Cancel& cancel);

}  // namespace ovr::style
