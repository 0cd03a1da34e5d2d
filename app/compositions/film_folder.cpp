#include "app/compositions/film_folder.h"

#include <system_error>

#include "ovr-core/files.h"
#include "ovr-core/log.h"
#include "ovr-hf/session.h"
#include "ovr-media/make_file.h"

namespace ovr {
namespace fs = std::filesystem;
namespace {

constexpr const char* kNotPrepared = "Could not prepare the video.";

// The same file under another name, which takes no room; a copy where the disk has no such names.
std::error_code put(const fs::path& file, const fs::path& place) {
  std::error_code error;
  if (fs::is_symlink(file, error)) {
    const fs::path target = fs::canonical(file, error);
    if (!error) fs::create_symlink(target, place, error);
    return error;
  }
  fs::create_hard_link(file, place, error);
  if (error) fs::copy_file(file, place, error);
  return error;
}

Result<void> fill(const fs::path& folder, const fs::path& own, const std::string& page) {
  std::error_code error;
  fs::create_directory(own, error);
  for (fs::recursive_directory_iterator it(folder, error), end; !error && it != end;
       it.increment(error)) {
    const fs::path path = it->path().lexically_relative(folder);
    const auto type = it->symlink_status(error).type();
    if (path == ".ovr" || path == ".git") {
      it.disable_recursion_pending();
    } else if (type == fs::file_type::directory) {
      fs::create_directory(own / path, error);
    } else if (type == fs::file_type::regular || type == fs::file_type::symlink) {
      std::error_code ignored;  // a file that goes meanwhile, a link that leads nowhere
      if (path != "index.html") ignored = put(it->path(), own / path);
    }
    if (error) break;
  }
  if (error) return fail(plain(kNotPrepared, error));
  return write_atomic(own / "index.html", page, kNotPrepared);
}

}  // namespace

Result<Json> draw_composition(const fs::path& folder, const std::string& lasting,
                              const std::function<Result<Json>(const fs::path&)>& draw) {
  if (lasting.empty()) return draw(folder);
  const auto pages = hf::session::hidden_folder(folder, "pages", kNotPrepared);
  if (!pages) return fail(pages.error());
  remove_leftovers(*pages);
  const Unfinished own{temporary_for(*pages / "page")};
  if (auto filled = fill(folder, own.path, lasting); !filled) return fail(filled.error());
  return draw(own.path);
}

}  // namespace ovr
