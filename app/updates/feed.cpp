/*
 * Settles where the app asks for a new release, which addresses it may use for that, and what the
 * answer means. load_config builds a Config from a JSON file and the environment, and its address
 * and two checks all depend on whether a feed was set there. read_release turns the answer into a
 * Release without using the network or applying those checks to the addresses in it, so
 * download_allowed has to be asked for each of them separately.
 */
#include "app/updates/feed.h"

#include <algorithm>

#include "app/updates/version.h"
#include "ovr-core/embed.h"
#include "ovr-core/environment.h"
#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-core/tools.h"

OVR_EMBED(ovr_update_config, OVR_ASSETS_DIR "/update.json");

namespace ovr::updates {
namespace {

constexpr std::string_view kApiHost = "api.github.com";
constexpr std::string_view kWebHost = "github.com";
// The leading dot lets ends_with match only names below this domain, not a longer name that merely
// ends in the same letters.
constexpr std::string_view kFilesDomain = ".githubusercontent.com";
constexpr std::string_view kHere = "127.0.0.1";
constexpr std::size_t kNotesMax = 20000;

#ifdef __aarch64__
constexpr const char* kSystem = "linux-arm64";
#else
constexpr const char* kSystem = "linux-x64";
#endif

Json config_file() {
  std::optional<Json> read;
  // The first source that applies is the only one read. If the named file can't be read, the
  // result is an empty object, not the next source.
  if (const auto named = env_set("OVR_UPDATE_CONFIG")) {
    read = read_json(*named);
  } else if (const auto folder = resources_dir(); folder && is_file(*folder / "update.json")) {
    read = read_json(*folder / "update.json");
  } else {
    read = parse_json({ovr_update_config_begin, ovr_update_config_end});
  }
  return read ? *read : Json::object();
}

// owner/name
bool repo_ok(std::string_view repo) {
  const auto parts = split(repo, '/');
  return parts.size() == 2 && std::ranges::all_of(parts, [](std::string_view part) {
           // The name becomes part of a path in Config::address, where "." and ".." would mean a
           // different place.
           return !part.empty() && part != "." && part != ".." &&
                  std::ranges::all_of(part, [](char c) {
                    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') ||
                           (c >= '0' && c <= '9') || c == '.' || c == '_' || c == '-';
                  });
         });
}

// The address of the first file of that name, and its size.
std::pair<std::string, std::uint64_t> asset(const Json& release, const std::string& name) {
  for (const auto& file : list_in(release, "assets")) {
    if (s(file, "name") != name) continue;
    const Json* size = member(file, "size");
    // A size that is missing or not a whole number is given as 0, which here means unknown.
    // Without a file of that name both parts are empty.
    const bool told = size && size->is_number_unsigned();
    return {s(file, "browser_download_url"), told ? size->get<std::uint64_t>() : 0};
  }
  return {};
}

}  // namespace

std::string Config::address() const {
  return feed ? *feed : "https://" + std::string(kApiHost) + "/repos/" + repo + "/releases/latest";
}

// The API host needs https. This machine's own address is accepted only if a feed was set, and a
// feed on some other host is refused.
bool Config::feed_allowed() const {
  const auto host = url_host(address());
  if (!host) return false;
  return (host->scheme == "https" && host->name == kApiHost) || (feed && host->name == kHere);
}

// Plain http is for a feed on this machine only. Over https the host must be the website itself or
// lie below the files domain, so a local address with https is refused.
bool Config::download_allowed(std::string_view url) const {
  const auto host = url_host(url);
  if (!host) return false;
  if (host->scheme == "http") return feed && host->name == kHere;
  return host->name == kWebHost || host->name.ends_with(kFilesDomain);
}

Config load_config() {
  const Json file = config_file();
  Config config;
  config.repo = trim(s(file, "repo"));
  config.public_key = trim(s(file, "publicKey"));
  // An empty name is left as it is without a message; an invalid one is logged and then treated as
  // empty.
  if (!config.repo.empty() && !repo_ok(config.repo)) {
    log("update.json: ignoring an invalid repo name " + to_text(Json(config.repo)));
    config.repo.clear();
  }
  // A variable that is unset or blank leaves `feed` without a value, so the address is made from
  // the repo.
  const std::string feed(trim(env("OVR_UPDATE_FEED").value_or("")));
  if (!feed.empty()) config.feed = feed;
  return config;
}

Result<Release> read_release(std::string_view answer) {
  const auto json = parse_json(answer);
  if (!json) return fail("The update page gave an answer the app does not understand.");
  if (flag(*json, "draft") || flag(*json, "prerelease")) {
    return fail("There is no finished new version yet.");
  }
  const std::string tag = s(*json, "tag_name");
  // The "v" is required, and the tag is parsed together with it.
  const auto version = tag.starts_with('v') ? Ver::parse(tag) : std::nullopt;
  if (!version) {
    return fail(
        "The newest release on the update page has a version name the app does not understand.");
  }
  Release release;
  release.version = version->to_string();
  // The name is built from the parsed version and this build's system, so only the archive for
  // this system is looked up. Its checksum and signature files have the same name plus ".sha256"
  // or ".sig". A file that the release lacks leaves its address empty and is no error here.
  release.name = "Ovrel-" + release.version + "-" + kSystem + ".tar.gz";
  std::tie(release.url, release.size) = asset(*json, release.name);
  release.sha256_url = asset(*json, release.name + ".sha256").first;
  release.signature_url = asset(*json, release.name + ".sig").first;
  release.notes = cut_chars(s(*json, "body"), kNotesMax);
  release.published = s(*json, "published_at");
  return release;
}

std::optional<Host> url_host(std::string_view url) {
  std::string scheme;
  for (const char* known : {"https", "http"}) {
    if (scheme.empty() && url.starts_with(std::string(known) + "://")) scheme = known;
  }
  // White space and control characters are refused anywhere in the address, not just in the host.
  const bool odd = std::ranges::any_of(characters(url), [](char32_t c) {
    return c <= 0x20 || (c >= 0x7f && c <= 0x9f) || is_white(c);
  });
  if (scheme.empty() || odd) return std::nullopt;
  auto host = url.substr(scheme.size() + 3);
  host = host.substr(0, host.find_first_of("/?#"));
  // Text before an "@" would be a login and not the host, and some readers take a backslash for a
  // slash, so neither may occur here.
  if (host.empty() || host.contains('@') || host.contains('\\')) return std::nullopt;
  if (const auto colon = host.rfind(':'); colon != std::string_view::npos) {
    const auto port = host.substr(colon + 1);
    if (!std::ranges::all_of(port, [](char c) { return c >= '0' && c <= '9'; }))
      return std::nullopt;
    host = host.substr(0, colon);
  }
  return Host{scheme, lower_ascii(host)};
}

// Cuts off the query from the first "?" on; an address without one comes back whole.
std::string bare(std::string_view url) { return std::string(url.substr(0, url.find('?'))); }

}  // namespace ovr::updates
