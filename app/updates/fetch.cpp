/*
 * Turns a release into an unpacked app, with the cheap proofs before the costly download. The
 * addresses are judged first, then the small digest and signature files are loaded and checked
 * against the configured key, and only then is the archive itself fetched, measured and handed to
 * unpack. The signature covers the digest and not the archive, so the archive is tied to the key
 * only through the same digest being passed on to download.
 */
#include "app/updates/fetch.h"

#include <sodium.h>

#include <algorithm>
#include <array>

#include "app/updates/folder.h"
#include "ovr-core/download.h"
#include "ovr-core/files.h"
#include "ovr-core/log.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"

namespace ovr::updates {
namespace {

constexpr std::size_t kSmall = 4096;  // bytes of a digest's or a signature's file
// 4 GiB, the limit given to download when the release tells no size.
constexpr std::uint64_t kLargest = 4ull << 30;

// The whole of a Base64 text of exactly `N` bytes, or nothing.
template <std::size_t N>
std::optional<std::array<unsigned char, N>> decoded(std::string_view text) {
  std::array<unsigned char, N> bytes;
  std::size_t size = 0;
  const char* end = nullptr;
  text = trim(text);
  // A text that decodes to more than N bytes fails for lack of room, and a shorter one is caught
  // by the size: 31 bytes for a 32-byte key leave size at 31.
  const int wrong = sodium_base642bin(bytes.data(), N, text.data(), text.size(), nullptr, &size,
                                      &end, sodium_base64_VARIANT_ORIGINAL);
  // It also succeeds on the beginning of a text.
  if (wrong != 0 || size != N || end != text.data() + text.size()) return std::nullopt;
  return bytes;
}

// A line such as "AB12  app.tar.gz" yields "ab12"; a text without blanks is taken whole.
std::string first_word(std::string_view text) {
  text = trim(text);
  return lower_ascii(text.substr(0, text.find_first_of(" \t\r\n")));
}

// Cancellation must pass through unchanged, because the updater compares the error with kCancelled
// to tell a stop from a failure. Errors not named here read as being offline.
std::string told(const std::string& error) {
  if (error == kCancelled || error == kDamaged || error == kDiskFull) return error;
  if (error.starts_with("Could not save")) return kNotSaved;
  return kOffline;
}

}  // namespace

bool verify_signature(std::string_view public_key, std::string_view digest_hex,
                      std::string_view signature) {
  const auto key = decoded<crypto_sign_PUBLICKEYBYTES>(public_key);
  const auto signed_by = decoded<crypto_sign_BYTES>(signature);
  std::array<unsigned char, crypto_hash_sha256_BYTES> digest;
  std::size_t size = 0;
  // Without an end pointer sodium refuses characters that are not hex, and the size test below
  // refuses a short digest: 62 digits make only 31 bytes.
  const int wrong = sodium_hex2bin(digest.data(), digest.size(), digest_hex.data(),
                                   digest_hex.size(), nullptr, &size, nullptr);
  return key && signed_by && wrong == 0 && size == digest.size() &&
         crypto_sign_verify_detached(signed_by->data(), digest.data(), digest.size(),
                                     key->data()) == 0;
}

Result<fs::path> fetch_and_check(const Config& config, const Release& release,
                                 const fs::path& updates,
                                 const std::function<void(double)>& progress,
                                 const Cancel& cancel) {
  if (release.sha256_url.empty()) return fail(kNoDownload);
  if (release.signature_url.empty()) {
    return fail(plain(kDamaged, "update: the release has no signature"));
  }
  for (const auto& url : {release.url, release.sha256_url, release.signature_url}) {
    if (config.download_allowed(url)) continue;
    return fail(
        plain(kNoDownload, "update: refusing a download address outside GitHub: " + bare(url)));
  }
  const auto source = [&](const std::string& url) { return Source{url, config.feed.has_value()}; };
  const auto sums = download_text(source(release.sha256_url), kSmall, cancel);
  if (!sums) return fail(told(sums.error()));
  const auto signature = download_text(source(release.signature_url), kSmall, cancel);
  if (!signature) return fail(told(signature.error()));
  const std::string digest = first_word(*sums);
  // A digest that nobody signed needs no download.
  if (!verify_signature(config.public_key, digest, *signature)) {
    return fail(plain(kDamaged, "update: the signature does not match the public key"));
  }

  // Broken and older downloads never pile up.
  for (const auto& path : entries(updates)) {
    const std::string name = path.filename().string();
    std::error_code ignored;
    if (name.ends_with(".tar.gz") || name.ends_with(".part")) fs::remove(path, ignored);
  }
  const Unfinished archive(updates / release.name);
  const Unfinished part(archive.path.string() + ".part");
  // A told size of 1000 gives a limit of 1001. Progress is scaled to leave room for the steps
  // after the download, so 0.5 is passed on as 0.475.
  const auto got = download(
      source(release.url), archive.path, digest, [&](double done) { progress(done * 0.95); },
      cancel, release.size ? release.size + 1 : kLargest);
  if (!got) return fail(told(got.error()));
  std::error_code error;
  // If the size cannot be read, file_size answers the largest possible number, which then differs
  // from the told size and ends as damaged.
  const auto size = fs::file_size(archive.path, error);
  if (release.size && size != release.size) {
    return fail(plain(kDamaged, "update: size " + std::to_string(size) + " is not " +
                                    std::to_string(release.size)));
  }
  progress(0.97);
  const fs::path place = updates / "new";
  auto app = unpack(archive.path, place, release.version);
  if (!app) fs::remove_all(place, error);
  return app;
}

}  // namespace ovr::updates
