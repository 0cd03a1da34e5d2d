#pragma once
#include <filesystem>

#include "ovr-media/ffmpeg.h"

namespace ovr {

// Copies a file to a target inside a project, in blocks, trying a clone first. The target appears
// whole or not at all; one with the same content is left alone. Its folder must exist.
Result<void> copy_into(const std::filesystem::path& target, const std::filesystem::path& file,
                       const Bar& bar, const Cancel& cancel, const std::string& sentence);

}  // namespace ovr
