#pragma once
#include <optional>
#include <string>
#include <vector>

#include "ovr-core/json.h"

namespace ovr::references {

// Ready edits that do what the measured videos do, and a sentence for each that says why. Reads
// sheets as they were stored, whatever they hold. `looks` is the text of the page's table of
// caption styles; without it the size of captions stays open.
Json suggest(const std::vector<Json>& sheets, const Json& project,
             const std::optional<std::string>& looks);

}  // namespace ovr::references
