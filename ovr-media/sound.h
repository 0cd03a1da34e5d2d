#pragma once
#include <filesystem>

#include "ovr-core/types.h"
#include "ovr-media/ffmpeg.h"

// Uncompressed preview sound, which the page decodes and seeks exactly.
namespace ovr::sound {

// Makes `output` from `source` unless it is there and not older than the source.
Result<void> make(const Tools& tools, const Media& media, const std::filesystem::path& source,
                  const std::filesystem::path& output, const Bar& bar, const Cancel& cancel);

}  // namespace ovr::sound
