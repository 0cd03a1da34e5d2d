#pragma once
#include <filesystem>

#include "ovr-core/json.h"
#include "ovr-core/result.h"

namespace ovr {

// Writes the outcome of an analysis so that a reader sees the old file or the new one.
Result<void> write_json(const std::filesystem::path& path, const Json& value);

}  // namespace ovr
