#pragma once
#include <filesystem>
#include <functional>
#include <string>
#include <string_view>

#include "app/updates/feed.h"
#include "ovr-core/proc.h"

namespace ovr::updates {

// Downloads a release into the folder `updates`, proves that its publisher signed it, and answers
// the unpacked app. Whatever fails leaves nothing behind.
Result<std::filesystem::path> fetch_and_check(const Config& config, const Release& release,
                                              const std::filesystem::path& updates,
                                              const std::function<void(double)>& progress,
                                              const Cancel& cancel);

// Whether the holder of the key signed the 32 bytes of a digest. Key and signature are Base64.
bool verify_signature(std::string_view public_key, std::string_view digest_hex,
                      std::string_view signature);

}  // namespace ovr::updates
