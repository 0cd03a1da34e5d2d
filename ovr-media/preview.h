#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>

#include "ovr-media/encode.h"

namespace ovr {

// Makes everything that the editor needs to show and play a file, in its cache folder, which must
// exist: meta.json, preview copy, film strip, sound wave, preview sound and fingerprint. What is
// there already is not made again. `info` is the probed file, with the id and name of its record;
// its length and frame rate are set right where the file told them wrongly, or not at all.
Result<void> prepare(const Tools& tools, ProbeInfo& info, const std::filesystem::path& cache_dir,
                     const Report& report, const Cancel& cancel);

// Whether somebody speaks in a file, so that it is no music and no noise. Previews tell it; where
// they are gone, or older than this question, the file is listened to.
Result<bool> is_spoken(const Tools& tools, const Media& media,
                       const std::filesystem::path& cache_dir, const Cancel& cancel);

// How a film strip is divided: one row of pictures, `step` seconds apart.
struct Strip {
  std::uint32_t count = 1, width = 2;
  double step = 1;
};
Strip strip_of(const Media& media);

// The sharper preview copy of videos above 960 pixels; none for a file that needs none.
bool needs_sharp_proxy(const Media& media);
Result<std::optional<std::filesystem::path>> ensure_sharp_proxy(
    const Tools& tools, const Media& media, const std::filesystem::path& cache_dir, const Bar& bar,
    const Cancel& cancel);

// Pictures that no browser draws (HEIC, TIFF) get an upright copy in the cache folder, which stands
// for them everywhere: upright.png when it is see-through, else upright.jpg.
bool needs_upright(const std::filesystem::path& picture);
std::optional<std::filesystem::path> upright_in(const std::filesystem::path& cache_dir);
Result<std::filesystem::path> ensure_upright(const Tools& tools,
                                             const std::filesystem::path& picture,
                                             const std::filesystem::path& cache_dir,
                                             const Cancel& cancel);

}  // namespace ovr
