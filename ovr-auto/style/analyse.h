#pragma once
#include <filesystem>
#include <string>

#include "ovr-auto/style/pics.h"
#include "ovr-core/json.h"

// How videos that somebody likes are edited.
namespace ovr::style {

// The names of what lies in the folder of such a video.
inline constexpr const char* kVideo = "ref.mp4";
inline constexpr const char* kSheet = "sheet.json";
inline constexpr const char* kFrames = "frames.json";   // lists the pictures
inline constexpr const char* kFramesFolder = "frames";  // holds them

// Measures the video of a folder, and writes the sheet and the pictures there; what an earlier
// analysis wrote stays until all is done. Answers the sheet. `note` says what the person wants to
// learn from the video, `made` when this happens; both go into the sheet as they are.
Result<Json> analyse(const Tools& tools, const std::filesystem::path& folder, const VideoInfo& info,
                     const std::string& note, const std::string& made, const Report& report,
                     const Cancel& cancel);

}  // namespace ovr::style
