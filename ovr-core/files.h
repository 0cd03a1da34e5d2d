#pragma once
#include <sys/types.h>

#include <filesystem>
#include <string_view>
#include <system_error>

#include "ovr-core/fd.h"

namespace ovr {

std::error_code last_error();  // errno as a value

std::error_code write_all(int fd, std::string_view bytes);

// Writes `temporary`, which lies in the same folder, and renames it over `target`: a reader sees
// the old file or the new one. Without a flush to disk, so for files that can be made again;
// `write_atomic` is for a person's work.
std::error_code replace_file(const std::filesystem::path& target,
                             const std::filesystem::path& temporary, std::string_view bytes,
                             mode_t mode = 0666);

// Waits until no other program holds the lock of this folder; letting go of the descriptor releases
// it. Empty when the folder cannot be opened.
Fd lock_folder(const std::filesystem::path& folder);

// Whether `path` is `folder` or lies below it. Both must be canonical.
bool lies_in(const std::filesystem::path& path, const std::filesystem::path& folder);

}  // namespace ovr
