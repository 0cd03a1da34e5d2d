#pragma once
#include <filesystem>

#include "ovr-core/proc.h"
#include "ovr-core/result.h"
#include "ovr-core/tools.h"

namespace ovr::sounds {

// Makes the small MP3 copy of a sound that a pack keeps, and answers its length in seconds. The
// target appears whole or not at all. The error is a reason for the log.
Result<double> convert_sound(const Tools& tools, const std::filesystem::path& source,
                             const std::filesystem::path& target, const Cancel& cancel);

}  // namespace ovr::sounds
