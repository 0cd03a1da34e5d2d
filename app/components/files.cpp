#include "app/components/files.h"

#include <sodium.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <map>
#include <mutex>
#include <span>

#include "ovr-core/download.h"
#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/names.h"
#include "ovr-core/png.h"
#include "ovr-core/random.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-media/library.h"

namespace ovr::components {
namespace fs = std::filesystem;
namespace {

constexpr std::uint64_t kMega = 1024 * 1024;
constexpr std::uint64_t kPictureBytes = 8 * kMega, kFontBytes = 4 * kMega, kAllBytes = 40 * kMega;
constexpr int kPictures = 24, kFonts = 4;
constexpr int kLevels = 3;  // of folders below assets/ and fonts/

bool is_small_or_digit(char c) { return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9'); }

bool one_of(std::string_view text, std::initializer_list<std::string_view> list) {
  return std::ranges::find(list, text) != list.end();
}

// The sum of a file, remembered while nobody writes it: a library may hold hundreds of megabytes.
std::optional<std::string> sum_of(const fs::path& file) {
  struct Known {
    FileState state;
    std::string sum;
  };
  static std::mutex mutex;
  static std::map<std::pair<dev_t, ino_t>, Known> all;
  constexpr std::size_t kMost = 20'000;
  constexpr std::chrono::milliseconds kStep(100);
  const FileState state = state_of(file);
  const std::pair place(state.device, state.inode);
  {
    const std::lock_guard lock(mutex);
    const auto found = all.find(place);
    if (found != all.end() && found->second.state == state) return found->second.sum;
  }
  const auto sum = sha256_file(file);
  // Times of files go in steps: one that was written just now may change again unnoticed.
  using std::chrono::system_clock;
  const auto touched = system_clock::time_point(std::chrono::nanoseconds(state.touched));
  if (sum && state == state_of(file) && system_clock::now() - touched > kStep) {
    const std::lock_guard lock(mutex);
    if (all.size() >= kMost) all.clear();
    all[place] = {state, *sum};
  }
  return sum;
}

void find_paths(const fs::path& folder, const std::string& below, int level,
                std::vector<std::string>& paths) {
  for (const auto& entry : entries(folder)) {
    const std::string name = entry.filename().string();
    if (name.starts_with('.')) continue;
    std::error_code error;
    // A linked folder may lead to a whole disk.
    if (!fs::is_directory(fs::symlink_status(entry, error)))
      paths.push_back(below + name);
    else if (level < kLevels)
      find_paths(entry, below + name + "/", level + 1, paths);
  }
}

std::vector<std::string> paths_in(const fs::path& folder) {
  std::vector<std::string> paths;
  for (const std::string root : {"assets", "fonts"}) {
    find_paths(folder / root, root + "/", 0, paths);
  }
  std::ranges::sort(paths);
  return paths;
}

}  // namespace

bool valid_key(std::string_view text) {
  return text.starts_with("k-") && text.size() >= 4 && text.size() <= 34 &&
         std::ranges::all_of(text.substr(2), is_small_or_digit);
}

Kind file_kind(std::string_view path) {
  const auto parts = split(path, '/');
  if (path.size() > 200 || parts.size() < 2 || parts.size() > 2 + kLevels) return Kind::None;
  for (const auto part : std::span(parts).subspan(1)) {
    if (!safe_name(part) || part.starts_with('-')) return Kind::None;
  }
  const std::string_view name = parts.back();
  const auto dot = name.rfind('.');
  if (dot == std::string_view::npos) return Kind::None;
  const std::string extension = lower_ascii(name.substr(dot + 1));
  if (parts[0] == "assets" && one_of(extension, {"png", "jpg", "jpeg", "webp", "svg"}))
    return Kind::Picture;
  if (parts[0] == "fonts" && one_of(extension, {"ttf", "otf", "woff2"})) return Kind::Font;
  return Kind::None;
}

std::uint64_t most_bytes(Kind kind) { return kind == Kind::Font ? kFontBytes : kPictureBytes; }

std::string too_large(Kind kind) {
  return std::string(kind == Kind::Font ? "A font" : "A picture") + " of a component can be " +
         std::to_string(most_bytes(kind) >> 20) + " MB at most.";
}

bool looks_like(std::string_view bytes, std::string_view extension) {
  using namespace std::string_view_literals;
  const auto begins = [&](std::string_view signature) { return bytes.starts_with(signature); };
  if (extension == "png") return is_png(bytes);
  if (one_of(extension, {"jpg", "jpeg"})) return begins("\xFF\xD8\xFF");
  if (extension == "webp")
    return bytes.size() > 12 && begins("RIFF") && bytes.substr(8).starts_with("WEBP");
  if (extension == "woff2") return begins("wOF2");
  if (extension == "ttf") return begins("\0\1\0\0"sv) || begins("true");
  if (extension == "otf") return begins("OTTO") || begins("\0\1\0\0"sv);
  return extension == "svg";
}

void to_json(Json& json, const FileRecord& file) {
  json = {{"path", file.path}, {"bytes", file.bytes}, {"sha", file.sha}};
}

std::size_t count_files(const fs::path& folder) { return paths_in(folder).size(); }

std::vector<FileRecord> listing_in(const fs::path& folder) {
  std::vector<FileRecord> files;
  for (auto& path : paths_in(folder)) {
    const auto file = inside(folder, path);
    const auto sum = file ? sum_of(*file) : std::nullopt;
    std::error_code error;
    const std::uint64_t bytes = sum ? fs::file_size(*file, error) : 0;
    if (sum && !error) files.push_back({std::move(path), bytes, *sum});
  }
  return files;
}

std::vector<FileRecord> listing(const ProjectDir& project, std::string_view key) {
  return valid_key(key) ? listing_in(comp_dir(project, key)) : std::vector<FileRecord>();
}

bool fit(const std::vector<FileRecord>& files) {
  int pictures = 0, fonts = 0;
  std::uint64_t bytes = 0;
  for (const auto& file : files) {
    const bool font = file_kind(file.path) == Kind::Font;
    ++(font ? fonts : pictures);
    if (!font) bytes += file.bytes;
  }
  return pictures <= kPictures && fonts <= kFonts && bytes <= kAllBytes;
}

std::string sha_hex(std::string_view bytes) {
  std::array<unsigned char, crypto_hash_sha256_BYTES> digest;
  crypto_hash_sha256(digest.data(), reinterpret_cast<const unsigned char*>(bytes.data()),
                     bytes.size());
  std::array<char, 2 * crypto_hash_sha256_BYTES + 1> hex;
  return sodium_bin2hex(hex.data(), hex.size(), digest.data(), digest.size());
}

std::optional<fs::path> inside(const fs::path& folder, std::string_view path) {
  const Kind kind = file_kind(path);
  if (kind == Kind::None) return std::nullopt;
  auto file = library::resolve_inside(folder, path);
  std::error_code error;
  if (!file || !is_file(*file) || fs::file_size(*file, error) > most_bytes(kind) || error) {
    return std::nullopt;
  }
  return file;
}

fs::path comp_dir(const ProjectDir& project, std::string_view key) {
  return project.components_dir() / key;
}

std::string folder_key(std::string_view key, const Json& def) {
  const std::string other = s(def, "fileKey");
  return valid_key(other) ? other : std::string(key);
}

std::vector<const Json*> readers_of(const Json& stored, std::string_view folder) {
  std::vector<const Json*> readers;
  for (const auto& [key, def] : object_in(stored, "compDefs").items()) {
    if (folder_key(key, def) == folder) readers.push_back(&def);
  }
  return readers;
}

Result<std::string> new_key(const ProjectDir& project, const Json& stored) {
  for (int attempt = 0; attempt < 100; ++attempt) {
    const std::string key = "k-" + random_hex(4);
    std::error_code error;
    if (!fs::exists(fs::symlink_status(comp_dir(project, key), error)) &&
        !member(object_in(stored, "compDefs"), key)) {
      return key;
    }
  }
  return fail("Could not make a new component key.");
}

void fill_files(const ProjectDir& project, const Json& stored, Json& args) {
  const std::string key = s(args, "key");
  if (!valid_key(key) || member(args, "files") || member(object_in(args, "def"), "files")) return;
  const std::string folder = folder_key(key, object_in(object_in(stored, "compDefs"), key));
  std::error_code error;
  if (fs::is_directory(comp_dir(project, folder), error)) args["files"] = listing(project, folder);
}

}  // namespace ovr::components
