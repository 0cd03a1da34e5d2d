#pragma once
#include <filesystem>
#include <vector>

#include "ovr-core/tools.h"
#include "ovr-core/types.h"
#include "ovr-media/cutout/names.h"
#include "ovr-media/ffmpeg.h"

// See-through copies, made from a file and its mattes. They lie in the file's cache folder.
namespace ovr::cutout {

bool is_ready(const std::filesystem::path& cache_dir, const Need& need);  // for the preview

// A copy for the preview has at most 960 pixels on the longest side of a video, 1920 of a picture;
// one for films as many as the file has, or `side`.
Result<void> ensure_copy(const Tools& tools, const Media& media,
                         const std::filesystem::path& cache_dir, const Need& need, For use,
                         std::uint32_t side, const Bar& bar, const Cancel& cancel);

// Removes copies of a file that nothing needs any more. A copy for films stays as long as some need
// holds its whole range: other sequences have copies of their own.
void prune(const std::filesystem::path& cache_dir, std::string_view media, std::string_view kind,
           const std::vector<Need>& needs, For use);

}  // namespace ovr::cutout
