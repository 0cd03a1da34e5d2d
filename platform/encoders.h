#pragma once
#include <string>
#include <vector>

namespace ovr::platform {

// ffmpeg's names of the H.264 encoders that this platform offers, the best first.
std::vector<std::string> h264_encoders();

}  // namespace ovr::platform
