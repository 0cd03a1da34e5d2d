#pragma once
#include <filesystem>
#include <span>
#include <string>
#include <vector>

#include "ovr-auto/style/measure.h"

// The pictures that stay of an analysis, for people and assistants to look at.
namespace ovr::style {

// Twelve moments, evenly spread, in one picture.
struct ContactSheet {
  std::string name;           // of its file, without ".jpg"
  std::vector<double> times;  // seconds, in the order of the picture
};

// Writes "<name>.jpg" into a folder for each of the key frames, 720 pixels on the long side, and
// the contact sheets: one for a short video, two for one of more than 90 s. `frames` is the length
// of the video.
Result<std::vector<ContactSheet>> write_pictures(const Tools& tools,
                                                 const std::filesystem::path& video,
                                                 const VideoInfo& info, int frames,
                                                 std::span<const KeyFrame> key_frames,
                                                 const std::filesystem::path& folder,
                                                 const Report& report, const Cancel& cancel);

}  // namespace ovr::style
