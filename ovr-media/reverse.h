#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "ovr-core/types.h"
#include "ovr-media/ffmpeg.h"

// Parts of a media file played backwards, named by their start and end in milliseconds.
namespace ovr::reverse {

Result<void> check_range(const Media& media, double in, double out);

struct Reversed {
  std::string file;  // in the cache folder
  double duration = 0;
};

// The small copy that the preview plays, made from the preview copy.
Result<Reversed> ensure_preview(const Tools& tools, const Media& media,
                                const std::filesystem::path& cache_dir, double in, double out,
                                const Report& report, const Cancel& cancel);
// The full copy for an export, at least `long_side` pixels where the source has them.
Result<std::filesystem::path> ensure_master(const Tools& tools, const Media& media,
                                            const std::filesystem::path& cache_dir, double in,
                                            double out, std::uint32_t long_side,
                                            const Report& report, const Cancel& cancel);

// Cuts a stretch into pieces of at most `frames` frames; borders lie between two frames.
std::vector<Span> chunk_plan(double in, double out, double fps, std::uint32_t frames);

// The milliseconds in "1000-9000", as they stand in a copy's name; at most nine digits each.
std::optional<std::pair<int, int>> span_in(std::string_view text);

// The seconds of the source that a copy of that name plays backwards.
std::optional<Span> part_of(std::string_view file);

}  // namespace ovr::reverse
