#include "ovr-media/film_place.h"

#include <fcntl.h>
#include <stdio.h>

#include <cerrno>
#include <chrono>

#include "ovr-core/files.h"
#include "ovr-core/log.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-media/make_file.h"
#include "ovr-media/probe.h"
#include "platform/process.h"

namespace ovr::render {
namespace fs = std::filesystem;
namespace {

constexpr const char* kComputer = ".computer";  // whose work a folder is

// Moves the film to its place, or beside a file that took the name while the film was made.
std::error_code move_to_free(const fs::path& made, fs::path& target) {
  const fs::path wanted = target;
  while (::renameat2(AT_FDCWD, made.c_str(), AT_FDCWD, target.c_str(), RENAME_NOREPLACE) != 0) {
    if (errno != EEXIST && errno != EINVAL) return last_error();
    const bool supported = errno == EEXIST;
    target = free_path(wanted);
    if (supported) continue;
    std::error_code error;
    fs::rename(made, target, error);
    return error;
  }
  return {};
}

}  // namespace

fs::path work_beside(const fs::path& target) {
  return temporary_for(target.parent_path() / "film");
}

Result<void> make_work(const fs::path& work, const char* sentence) {
  const fs::path parent = work.parent_path();
  std::error_code error;
  fs::create_directories(parent, error);
  // What a crash left here goes. The folder may be shared: of another computer's work nobody here
  // knows whether its process lives, so that goes after a day.
  const std::string computer = platform::computer();
  for (const auto& old : entries(parent)) {
    std::error_code ignored;
    if (!old.filename().string().starts_with(".film.") || !is_leftover(old)) continue;
    const auto age = fs::file_time_type::clock::now() - fs::last_write_time(old, ignored);
    const bool ours = read_file(old / kComputer).text == computer;
    if (ours || (!ignored && age > std::chrono::hours(24))) fs::remove_all(old, ignored);
  }
  if (!error) fs::create_directory(work, error);
  if (!error) error = replace_file(work / kComputer, work / ".computer-new", computer);
  if (error) return fail(plain(sentence, error));
  return {};
}

Result<Saved> put_in_place(const Tools& tools, const fs::path& made, fs::path target, bool replace,
                           double duration, const char* sentence, const Report& report,
                           const Cancel& cancel) {
  if (cancel.is_cancelled()) return fail(kCancelled);
  std::error_code error;
  if (replace) {
    fs::rename(made, target, error);  // replaces an earlier export by itself
  } else {
    error = move_to_free(made, target);
  }
  if (error) return fail(plain(sentence, error));
  const auto size = fs::file_size(target, error);
  const auto info = probe(tools, target);
  if (report) report(1, "Done.");
  return Saved{to_utf8(target.string()), error ? 0 : size, info ? info->duration : duration};
}

}  // namespace ovr::render
