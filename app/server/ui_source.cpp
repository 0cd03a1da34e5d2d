/*
 * Reads the page's files and copies its stage scripts to disk, either from the table inside the
 * program or from a folder named by the environment. The member folder decides between the two in
 * each call. Both ways of copying end in place, which writes a file only when its bytes differ, so
 * the number they answer counts the files looked at and not those changed.
 */
#include "app/server/ui_source.h"

#include <algorithm>

#include "app/server/ui_tree.h"
#include "ovr-core/environment.h"
#include "ovr-core/files.h"
#include "ovr-core/random.h"
#include "ovr-core/result.h"

namespace ovr {
namespace {

namespace fs = std::filesystem;
constexpr std::string_view kStage = "stage/";

// Other programs may be reading the old file at this moment, so equal bytes are left alone and
// others are replaced whole.
std::error_code place(const fs::path& target, std::string_view bytes) {
  if (read_file(target).text == bytes) return {};
  std::error_code error;
  fs::create_directories(target.parent_path(), error);
  if (error) return error;
  // The hidden name lies in the target's own folder, and its random end keeps writers at the same
  // time apart.
  const std::string hidden = "." + target.filename().string() + "." + random_hex(4);
  return replace_file(target, target.parent_path() / hidden, bytes);
}

Result<std::size_t> copy_folder(const fs::path& source, const fs::path& dest) {
  std::error_code error;
  std::size_t count = 0;
  fs::directory_iterator entries(source, error);
  // A source that cannot be opened counts as empty and is no error.
  if (error) return 0;
  fs::create_directories(dest, error);
  for (; !error && entries != fs::directory_iterator(); entries.increment(error)) {
    const fs::path target = dest / entries->path().filename();
    // symlink_status does not follow links, so a link is neither copied nor entered, and a circle
    // of links cannot trap the recursion.
    const fs::file_type kind = entries->symlink_status(error).type();
    if (error) break;
    if (kind == fs::file_type::directory) {
      const auto below = copy_folder(entries->path(), target);
      if (!below) return below;
      count += *below;
    } else if (kind == fs::file_type::regular) {
      const ReadFile file = read_file(entries->path());
      if (!file.text) return fail(file.error);
      error = place(target, *file.text);
      ++count;
    }
  }
  if (error) return fail(error.message());
  return count;
}

Result<std::size_t> copy_embedded(const fs::path& dest) {
  std::size_t count = 0;
  for (const auto& [path, bytes] : ui_files()) {
    if (!path.starts_with(kStage)) continue;
    if (const auto error = place(dest / path.substr(kStage.size()), bytes)) {
      return fail(error.message());
    }
    ++count;
  }
  return count;
}

}  // namespace

UiSource UiSource::from_env() {
  if (auto folder = env_set("OVR_UI_DIR")) return {fs::path(*folder)};
  return {};
}

std::optional<std::string> UiSource::read(std::string_view path) const {
  if (!folder) {
    const auto files = ui_files();
    // The search halves the table each time and relies on its order by path.
    const auto found = std::ranges::lower_bound(files, path, {}, &UiFile::path);
    if (found == files.end() || found->path != path) return std::nullopt;
    return std::string(found->bytes);
  }
  std::error_code error;
  const fs::path root = fs::canonical(*folder, error);
  if (error) return std::nullopt;
  // canonical resolves ".." and links first, so lies_in judges the place where the file really is.
  // It fails for a file that does not exist.
  const fs::path file = fs::canonical(root / path, error);
  if (error || !lies_in(file, root)) return std::nullopt;
  return read_file(file).text;
}

Result<std::size_t> UiSource::write_stage(const fs::path& dest) const {
  std::error_code error;
  fs::create_directories(dest, error);
  if (error) return fail(error.message());
  if (!folder) return copy_embedded(dest);
  const fs::path source = *folder / "stage";
  std::error_code source_error;
  const fs::path from = fs::canonical(source, source_error);
  const fs::path to = fs::canonical(dest, error);
  // If one folder lies in the other, the copy could read its own output, so nothing is copied and
  // the answer is 0.
  if (!source_error && !error && (lies_in(from, to) || lies_in(to, from))) return 0;
  return copy_folder(source, dest);
}

}  // namespace ovr
