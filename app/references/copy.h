#pragma once
#include <filesystem>

#include "app/references/store.h"
#include "ovr-core/proc.h"
#include "ovr-core/progress.h"
#include "ovr-core/tools.h"
#include "ovr-core/types.h"

namespace ovr::references {

inline constexpr double kLongest = 180;  // seconds of a video that are looked at

// What a dropped file is, when it can become a reference video.
Result<Media> check_file(const Tools& tools, const std::filesystem::path& file);

// Makes the copy that is analysed and the picture of the card, and notes in the record what the
// copy is like. An earlier copy stays until the new one is whole.
Result<Json> make_copy(const Tools& tools, const Folder& folder,
                       const std::filesystem::path& source, const Report& report,
                       const Cancel& cancel);

// Notes why work on a video failed, for its card; a stop is no failure. Answers the outcome.
Result<Json> noted(const Folder& folder, Result<Json> outcome);

}  // namespace ovr::references
