#include "ovr-core/walk.h"

#include <algorithm>
#include <array>
#include <clocale>
#include <cwctype>

#include "ovr-core/helpers.h"

namespace ovr {
namespace fs = std::filesystem;
namespace {

constexpr std::size_t kMostFiles = 2000;
constexpr int kDeepest = 8;

constexpr std::array<std::string_view, 20> kMedia = {
    "mp4", "mov", "m4v", "mkv", "avi",  "mp3",  "wav",  "m4a",  "aac",  "ogg",
    "aif", "jpg", "png", "gif", "webm", "flac", "aiff", "jpeg", "webp", "heic"};

// Folders that stand for one document or program.
constexpr std::array<std::string_view, 21> kPackages = {
    "app",         "bundle",        "framework",    "plugin",        "kext",
    "xpc",         "photoslibrary", "fcpbundle",    "imovielibrary", "lrlibrary",
    "lrdata",      "rtfd",          "pkg",          "mpkg",          "xcodeproj",
    "xcworkspace", "playground",    "musiclibrary", "tvlibrary",     "theatre",
    "dmg"};

// Lower case of a UTF-8 text, letter by letter, in a Unicode locale whatever the program's own.
std::string lower(std::string_view text) {
  static const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  std::string out;
  for (std::size_t i = 0; i < text.size();) {
    const std::string one = cut_chars(text.substr(i), 1);
    i += one.size();
    const unsigned char a = static_cast<unsigned char>(one[0]);
    if (a < 0x80) {
      out += lower_ascii(one);
      continue;
    }
    char32_t c = one.size() == 2 ? a & 0x1F : one.size() == 3 ? a & 0x0F : a & 0x07;
    for (std::size_t k = 1; k < one.size(); ++k) c = c << 6 | (one[k] & 0x3F);
    if (unicode) c = static_cast<char32_t>(towlower_l(static_cast<wint_t>(c), unicode));
    if (c < 0x80) {
      out += static_cast<char>(c);
    } else if (c < 0x800) {
      out += static_cast<char>(0xC0 | c >> 6);
      out += static_cast<char>(0x80 | (c & 0x3F));
    } else if (c < 0x10000) {
      out += static_cast<char>(0xE0 | c >> 12);
      out += static_cast<char>(0x80 | (c >> 6 & 0x3F));
      out += static_cast<char>(0x80 | (c & 0x3F));
    } else {
      out += static_cast<char>(0xF0 | c >> 18);
      out += static_cast<char>(0x80 | (c >> 12 & 0x3F));
      out += static_cast<char>(0x80 | (c >> 6 & 0x3F));
      out += static_cast<char>(0x80 | (c & 0x3F));
    }
  }
  return out;
}

struct Entry {
  fs::path path;
  std::string name, sorted;
  bool folder = false, file = false;
};

std::vector<Entry> list(const fs::path& folder) {
  std::vector<Entry> entries;
  std::error_code error;
  for (fs::directory_iterator it(folder, error), end; !error && it != end; it.increment(error)) {
    std::error_code unknown;
    const auto kind = it->symlink_status(unknown).type();
    Entry entry{.path = it->path(), .name = to_utf8(it->path().filename().string())};
    if (unknown || entry.name.starts_with('.')) continue;
    entry.folder = kind == fs::file_type::directory;
    entry.file = kind == fs::file_type::regular ||
                 (kind == fs::file_type::symlink && fs::is_regular_file(entry.path, unknown));
    entry.sorted = lower(entry.name);
    entries.push_back(std::move(entry));
  }
  std::ranges::sort(entries, [](const Entry& a, const Entry& b) {
    return std::tie(a.folder, a.sorted, a.name) < std::tie(b.folder, b.sorted, b.name);
  });
  return entries;
}

// False ends the whole walk.
bool visit(const fs::path& folder, const std::vector<std::string>& folders, int depth, Walk& walk) {
  for (const auto& entry : list(folder)) {
    if (entry.folder) {
      if (std::ranges::find(kPackages, extension_of(entry.path)) != kPackages.end()) continue;
      if (depth >= kDeepest) {
        walk.truncated = true;
        continue;
      }
      auto inner = folders;
      inner.push_back(entry.name);
      if (!visit(entry.path, inner, depth + 1, walk)) return false;
    } else if (entry.file) {
      if (!is_media_extension(extension_of(entry.path))) {
        ++walk.skipped;
      } else if (walk.files.size() >= kMostFiles) {
        walk.truncated = true;
        return false;
      } else {
        walk.files.push_back({entry.path, folders});
      }
    }
  }
  return true;
}

}  // namespace

bool is_media_extension(std::string_view lower_case) {
  return std::ranges::find(kMedia, lower_case) != kMedia.end();
}

Walk walk(const std::vector<fs::path>& roots) {
  Walk walk;
  for (const auto& root : roots) {
    const auto bare = root.has_filename() ? root : root.parent_path();  // "a/" is "a"
    const std::string label = to_utf8(bare.filename().string());
    const bool unnamed = label.empty() || label == "." || label == "..";
    if (!visit(root, {unnamed ? "Folder" : label}, 0, walk)) break;
  }
  return walk;
}

}  // namespace ovr
