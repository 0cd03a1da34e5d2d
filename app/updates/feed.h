#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "ovr-core/json.h"
#include "ovr-core/result.h"

// Where new versions are published, and what a release says of itself.
namespace ovr::updates {

inline constexpr const char* kOffline =
    "Could not reach the update page. Check your internet connection.";
inline constexpr const char* kNoDownload = "The new version has no download for this computer yet.";

struct Config {
  std::string repo;        // owner/name; empty without a place for releases
  std::string public_key;  // Base64; without it nothing can be trusted, so nothing is looked for
  std::optional<std::string> feed;  // an address that stands in for the repository's

  bool configured() const { return !public_key.empty() && (!repo.empty() || feed); }
  std::string address() const;
  // Releases come from the hosts that publish them; with a feed of one's own also from this
  // computer.
  bool feed_allowed() const;
  bool download_allowed(std::string_view url) const;
};

Config load_config();

struct Release {
  std::string version;  // without "v" and build data
  std::string notes, published;
  std::string name;                            // of the archive
  std::string url, sha256_url, signature_url;  // empty when the release lacks them
  std::uint64_t size = 0;                      // 0 when it is not told
};

// Reads the feed's answer.
Result<Release> read_release(std::string_view answer);

// The scheme and the host of an address, or nothing for one that must not be asked.
struct Host {
  std::string scheme, name;
};
std::optional<Host> url_host(std::string_view url);
// An address for the log, without its query.
std::string bare(std::string_view url);

}  // namespace ovr::updates
