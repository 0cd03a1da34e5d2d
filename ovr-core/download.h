#pragma once
#include <cstddef>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "ovr-core/proc.h"
#include "ovr-core/result.h"

// Files and small texts from the internet, fetched by curl.
namespace ovr {

inline constexpr const char* kDamaged = "The download was damaged. Please try again.";

// Where something comes from: over HTTPS, also after every redirect.
struct Source {
  std::string url;
  bool local = false;       // plain HTTP is taken too, when the address names this computer
  std::string accept = {};  // the form that is asked for
};

using OnFraction = std::function<void(double)>;

// Downloads a file of at most `limit` bytes and puts it in place once its SHA-256 is right. What
// arrived before a stop or a broken line stays beside the target, and the next call goes on there;
// after a full disk it goes.
Result<void> download(const Source& source, const std::filesystem::path& target,
                      std::string_view sha256, const OnFraction& progress, const Cancel& cancel,
                      std::size_t limit = 0);

Result<std::string> download_text(const Source& source, std::size_t limit, const Cancel& cancel);
// Where the redirects of an address lead.
Result<std::string> final_address(const Source& source, const Cancel& cancel);

// Unpacks a .tar.gz into a folder that exists. What tar refuses is damaged.
Result<void> unpack_archive(const std::filesystem::path& archive,
                            const std::filesystem::path& folder, const Cancel& cancel);

// The digest of a file in lower-case hexadecimal; none when it cannot be read.
std::optional<std::string> sha256_file(const std::filesystem::path& file);
// The digest that a published list ("<digest>  <name>" a line) gives for a file.
std::optional<std::string> sum_for(std::string_view list, std::string_view name);

}  // namespace ovr
