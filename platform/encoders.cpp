/*
 * Offers libx264 alone, so H.264 is encoded in software here.
 */
#include "platform/encoders.h"

namespace ovr::platform {

std::vector<std::string> h264_encoders() { return {"libx264"}; }

}  // namespace ovr::platform
