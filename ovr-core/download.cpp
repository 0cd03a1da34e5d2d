/*
 * Fetches files and small texts with curl, checks files with SHA-256 and unpacks archives with
 * tar. `download` lets `fetch` fill a ".part" file beside the target, compares its digest and only
 * then renames it. That part is the one thing kept between calls: it lets a later call go on, and
 * it means that two calls for the same target must not run at once. `curl` begins the command for
 * each kind of request, so the same limits on protocols hold for all. Failures come back as a
 * sentence for the person, often with a technical detail.
 */
#include "ovr-core/download.h"

#include <fcntl.h>
#include <sodium.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <cmath>
#include <thread>

#include "ovr-core/fd.h"
#include "ovr-core/files.h"
#include "ovr-core/log.h"
#include "ovr-core/numbers.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"

namespace fs = std::filesystem;

namespace ovr {
namespace {

constexpr const char* kNotSaved = "Could not save the download on this computer.";
constexpr const char* kBroken =
    "Could not download a file. Check the internet connection and try again.";
constexpr const char* kNotReached =
    "Could not reach the download server. Check the internet connection and try again.";
constexpr int kTries = 3;
constexpr auto kPause = std::chrono::seconds(2);

Command curl(const Source& source) {
  const bool plain = source.local && (source.url.starts_with("http://127.0.0.1:") ||
                                      source.url.starts_with("http://127.0.0.1/"));
  // The "=" makes curl allow just these protocols instead of adding them to its defaults.
  const char* const protocols = plain ? "=http,https" : "=https";
  // The person's own settings may allow what must not be; an address is never a pattern.
  Command command{.program = "/usr/bin/curl"};
  // curl heeds -q only as the first argument. -f turns an HTTP error into exit code 22, which
  // `fetch` looks for.
  command.add({"-q", "--globoff", "-fL", "--connect-timeout", "20", "--proto", protocols,
               "--proto-redir", protocols});
  if (!source.accept.empty()) command.add({"-H", "Accept: " + source.accept});
  return command;
}

// A size in curl's meter: "1523", "998k", "66.5M".
double meter_size(std::string_view text) {
  constexpr std::string_view units = "kMGT";
  // For "66.5M" the unit is at index 1, so the power is 2 and the size 66.5 * 1024 * 1024 =
  // 69730304 bytes. Without a unit the power is 0.
  const auto unit = text.empty() ? std::string_view::npos : units.find(text.back());
  if (unit != std::string_view::npos) text.remove_suffix(1);
  const double power = unit == std::string_view::npos ? 0 : static_cast<double>(unit) + 1;
  return read_number(text).value_or(0) * std::pow(1024, power);
}

// How much of a file is there. A line of curl's meter begins with the percentage and the size of
// what it gets now, which is the rest after the bytes of `before`.
std::optional<double> reached(std::string_view line, double before) {
  std::vector<std::string_view> fields = split(trim(line), ' ');
  std::erase(fields, "");
  if (fields.size() < 6) return std::nullopt;
  const auto percent = read_number(fields[0]);
  const double rest = meter_size(fields[1]);
  // When some bytes were there before, a rest of unknown size says nothing about the share of the
  // whole, so such a line is passed over.
  if (!percent || *percent < 0 || *percent > 100 || (before > 0 && rest <= 0)) return std::nullopt;
  // With 300 bytes there before, 700 to come and 50 percent of those received, this is (300 + 350)
  // / 1000 = 0.65.
  return before > 0 ? (before + rest * *percent / 100) / (before + rest) : *percent / 100;
}

// A file that is missing or cannot be looked at counts as empty, so callers need no special case
// for a first try.
std::uintmax_t size_of(const fs::path& file) {
  std::error_code error;
  const auto size = fs::file_size(file, error);
  return error ? 0 : size;
}

// Waits for the next try; false when the work was stopped meanwhile.
bool rest(const Cancel& cancel) {
  // Sleeps in short steps, so that a stop is noticed after about 50 ms and not at the end of the
  // pause.
  const auto end = std::chrono::steady_clock::now() + kPause;
  while (!cancel.is_cancelled() && std::chrono::steady_clock::now() < end) {
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
  }
  return !cancel.is_cancelled();
}

// Gets the whole file into `part`, in a few tries that go on where the last one broke off.
Result<void> fetch(const Source& source, const fs::path& part, const OnFraction& progress,
                   const Cancel& cancel, std::size_t limit) {
  const char* sentence = kBroken;
  for (int attempt = 1; attempt <= kTries; ++attempt) {
    if (attempt > 1 && !rest(cancel)) return fail(kCancelled);
    Command command = curl(source);
    // "-C -" goes on at the present size of the part. A transfer slower than 1 byte a second for
    // 30 seconds is given up, so a stalled connection leads to the next try.
    command.add({"--speed-limit", "1", "--speed-time", "30", "-C", "-", "-o", part.string()});
    if (limit) command.add({"--max-filesize", std::to_string(limit)});
    command.add({"--", source.url});
    // Read anew for each try: the last one may have added bytes, and curl's meter leaves out what
    // was there before.
    const auto before = size_of(part);
    const auto output = run(command, cancel, [&](Stream, std::string_view line) {
      const auto part = reached(line, static_cast<double>(before));
      if (part && progress) progress(*part);
    });
    // An error of `run` itself ends the work at once; only exit codes of curl can lead to another
    // try.
    if (!output) return fail(output.error());
    if (output->code == 0) return {};
    // A range behind the end was refused: the file is whole already.
    if (output->code == 22 && output->err.contains("416") && before > 0) return {};
    // These are curl's codes for a resume that failed. With the part still there the next try
    // would ask for the same resume; without it, it starts at byte 0.
    if (output->code == 33 || output->code == 36) {
      log("download of " + source.url + ": cannot resume from " + std::to_string(before) +
          " bytes, starting again");
      std::error_code ignored;
      fs::remove(part, ignored);
    } else {
      log("download of " + source.url + " failed (try " + std::to_string(attempt) + "): curl " +
          std::to_string(output->code) + ": " + std::string(trim(output->err)));
    }
    // What cannot be written now cannot be written in two seconds either.
    if (output->code == 23) {
      // Code 23 is curl's write error. Unless the file could not even be opened, a full disk is
      // taken as the cause, and `download` then removes the part.
      sentence = output->err.contains("Failed to open") ? kNotSaved : kDiskFull;
      break;
    }
  }
  // Leaves no empty file behind; a part with bytes stays for the next call.
  if (size_of(part) == 0) {
    std::error_code ignored;
    fs::remove(part, ignored);
  }
  return fail(sentence);
}

}  // namespace

Result<void> download(const Source& source, const fs::path& target, std::string_view sha256,
                      const OnFraction& progress, const Cancel& cancel, std::size_t limit) {
  // In the same folder as the target, so that the rename at the end can replace it in one step.
  fs::path part = target;
  part += ".part";
  std::error_code error;
  fs::create_directories(target.parent_path(), error);
  if (error) {
    return fail(plain(kNotSaved,
                      "could not make " + target.parent_path().string() + ": " + error.message()));
  }
  // `sha256_file` gives lower-case digits, so the expected digest is brought to that form before
  // the two are compared.
  const std::string expected = lower_ascii(trim(sha256));
  while (true) {
    // Asked before `fetch` adds bytes of its own, because it decides what a wrong digest means:
    // with bytes from an earlier call, another round from zero is worth it; without them, the
    // download counts as damaged.
    const bool continued = size_of(part) > 0;
    if (const auto whole = fetch(source, part, progress, cancel, limit); !whole) {
      // Nobody could find the hidden half of a download that keeps the disk full.
      if (whole.error() == kDiskFull) fs::remove(part, error);
      return whole;
    }
    const auto digest = sha256_file(part);
    if (!digest) return fail("Could not read the download.");
    if (*digest == expected) break;
    log("checksum mismatch for " + source.url + ": got " + *digest + ", expected " + expected);
    fs::remove(part, error);
    // The beginning may have been that of another version.
    if (!continued) return fail(kDamaged);
  }
  // The last line of the meter need not say 100 percent, so the end is reported here, once the
  // digest is right.
  if (progress) progress(1);
  fs::rename(part, target, error);
  if (error) {
    return fail(
        plain(kNotSaved, "could not move " + part.string() + " into place: " + error.message()));
  }
  return {};
}

Result<std::string> download_text(const Source& source, std::size_t limit, const Cancel& cancel) {
  Command command = curl(source);
  // -sS silences the meter but not the errors, so the failure below carries curl's message alone.
  // There is one try, of at most 60 seconds.
  command.add(
      {"-sS", "--max-time", "60", "--max-filesize", std::to_string(limit), "--", source.url});
  const auto output = run(command, cancel);
  if (!output) return fail(output.error());
  if (output->code == 0) return output->out;
  return fail(plain(kNotReached, "download of " + source.url + " failed (curl " +
                                     std::to_string(output->code) +
                                     "): " + std::string(trim(output->err))));
}

Result<std::string> final_address(const Source& source, const Cancel& cancel) {
  Command command = curl(source);
  // -I asks for the headers only, and these go to /dev/null, so the output holds nothing but the
  // address that -w writes after the last redirect.
  command.add({"-sS", "--max-time", "60", "-I", "-o", "/dev/null", "-w", "%{url_effective}", "--",
               source.url});
  const auto output = run(command, cancel);
  if (!output) return fail(output.error());
  if (output->code == 0) return std::string(trim(output->out));
  return fail(plain(kNotReached, "could not resolve " + source.url + " (curl " +
                                     std::to_string(output->code) +
                                     "): " + std::string(trim(output->err))));
}

Result<void> unpack_archive(const fs::path& archive, const fs::path& folder, const Cancel& cancel) {
  // LC_ALL=C keeps tar's messages in one language whatever the system is set to. Files unpacked
  // before a failure stay in the folder.
  const Command tar{.program = "/usr/bin/tar",
                    .args = {"-xzf", archive.string(), "-C", folder.string()},
                    .env = {{"LC_ALL", "C"}}};
  const auto output = run(tar, cancel);
  if (!output) return fail(output.error());
  if (output->code == 0) return {};
  return fail(plain(kDamaged, "could not unpack " + archive.filename().string() + ": " +
                                  std::string(trim(output->err))));
}

std::optional<std::string> sha256_file(const fs::path& path) {
  // O_NONBLOCK keeps the call from waiting for a writer when the path is a named pipe.
  const Fd file(::open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
  if (!file) return std::nullopt;
  crypto_hash_sha256_state state;
  crypto_hash_sha256_init(&state);
  std::array<unsigned char, 65536> block;
  while (true) {
    // Reading in blocks of 64 KiB keeps the memory small for a file of any size. A read broken off
    // by a signal is repeated; zero bytes mean the end.
    const ssize_t read = ::read(file.get(), block.data(), block.size());
    if (read < 0 && errno == EINTR) continue;
    if (read < 0) return std::nullopt;
    if (read == 0) break;
    crypto_hash_sha256_update(&state, block.data(), static_cast<unsigned long long>(read));
  }
  std::array<unsigned char, crypto_hash_sha256_BYTES> digest;
  crypto_hash_sha256_final(&state, digest.data());
  // Two digits for each of the 32 bytes and the zero that ends the string: 65 characters.
  std::array<char, 2 * crypto_hash_sha256_BYTES + 1> hex;
  return sodium_bin2hex(hex.data(), hex.size(), digest.data(), digest.size());
}

std::optional<std::string> sum_for(std::string_view list, std::string_view name) {
  const auto is_hex = [](char c) { return std::isxdigit(static_cast<unsigned char>(c)) != 0; };
  for (auto line : split(list, '\n')) {
    line = trim(line);
    const auto gap = line.find_first_of(" \t");
    if (gap == std::string_view::npos) continue;
    const auto digest = line.substr(0, gap);
    auto file = trim(line.substr(gap));
    // Just the first word after the digest counts as the name, so a name with a space in it is not
    // found.
    file = file.substr(0, file.find_first_of(" \t"));
    // Lists mark files read in binary mode with a star, so "*tool.tar.gz" counts as "tool.tar.gz".
    // When nothing but stars is there, the search gives npos and the minimum empties the name.
    file.remove_prefix(std::min(file.size(), file.find_first_not_of('*')));
    // A line with the right name but a malformed digest is passed over, and the first good one
    // wins.
    if (file == name && digest.size() == 64 && std::ranges::all_of(digest, is_hex)) {
      return lower_ascii(digest);
    }
  }
  return std::nullopt;
}

}  // namespace ovr
