#include "ovr-core/walk.h"

#include <algorithm>
#include <array>

#include "ovr-core/file_kinds.h"
#include "ovr-core/names.h"
#include "ovr-core/text.h"

namespace ovr {
namespace fs = std::filesystem;
namespace {

constexpr std::size_t kMostFiles = 2000;
constexpr int kDeepest = 8;

// Folders that stand for one document or program.
constexpr std::array<std::string_view, 21> kPackages = {
    "app",         "bundle",        "framework",    "plugin",        "kext",
    "xpc",         "photoslibrary", "fcpbundle",    "imovielibrary", "lrlibrary",
    "lrdata",      "rtfd",          "pkg",          "mpkg",          "xcodeproj",
    "xcworkspace", "playground",    "musiclibrary", "tvlibrary",     "theatre",
    "dmg"};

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
    entry.sorted = lower_text(entry.name);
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
