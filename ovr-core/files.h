#pragma once
#include <sys/types.h>

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <system_error>
#include <vector>

#include "ovr-core/fd.h"
#include "ovr-core/json.h"
#include "ovr-core/result.h"

namespace ovr {

bool is_file(const std::filesystem::path& path);  // a regular one, also behind a link
// What lies in a folder, as far as it can be read.
std::vector<std::filesystem::path> entries(const std::filesystem::path& folder);

// Reads a whole regular file, unless it has more than `most` bytes. Without a text, the flags tell
// why; none is set for a file that cannot be read.
struct ReadFile {
  std::optional<std::string> text;
  bool missing = false;
  bool no_file = false;  // a folder, a named pipe
  bool too_large = false;
  std::string error;
  std::uint64_t size = 0;  // as the file system tells it
};
ReadFile read_file(const std::filesystem::path& path, std::uint64_t most = UINT64_MAX);
// None when the file is missing or holds something else.
std::optional<Json> read_json(const std::filesystem::path& path);

// Which state of a file something was learnt from; equal while nobody writes it.
struct FileState {
  dev_t device = 0;
  ino_t inode = 0;
  off_t size = -1;           // also of a missing file
  std::int64_t changed = 0;  // nanoseconds since 1970, of the content
  std::int64_t touched = 0;  // nobody can set this one back
  bool operator==(const FileState&) const = default;
  bool missing() const { return size < 0; }
};
FileState state_of(const std::filesystem::path& file);

// Writes beside the file, flushes to disk and renames over it: a reader never sees half a file. The
// new one keeps the permissions of the old one and has a later time.
// `failed` is the sentence when that does not work; the reason goes to the log.
Result<void> write_atomic(const std::filesystem::path& path, std::string_view bytes,
                          const std::string& failed);

// Removes what a crash left of writing a file. Whoever calls it keeps other writers out.
void remove_unfinished(const std::filesystem::path& file);

// The place of unfinished work, a file or a folder: empty at first, and gone however the work ends.
struct Unfinished {
  std::filesystem::path path;

  explicit Unfinished(std::filesystem::path given) : path(std::move(given)) { remove(); }
  Unfinished(const Unfinished&) = delete;
  Unfinished& operator=(const Unfinished&) = delete;
  ~Unfinished() { remove(); }
  void remove() const;
};

// A fresh folder of this person's own for throw-away copies; removed with its owner.
class WorkDir {
 public:
  // `kind` becomes part of its name; `failed` is the sentence when it cannot be made.
  static Result<WorkDir> make(std::string_view kind, const std::string& failed);
  WorkDir(WorkDir&& other) noexcept : path_(std::move(other.path_)), lock_(std::move(other.lock_)) {
    other.path_.clear();
  }
  ~WorkDir();
  const std::filesystem::path& path() const { return path_; }

  // Removes what programs left behind that were killed: it holds the person's projects and
  // pictures.
  static void remove_old();

 private:
  explicit WorkDir(std::filesystem::path path);
  std::filesystem::path path_;
  Fd lock_;  // nobody holds that of a folder whose owner was killed
};

std::error_code last_error();  // errno as a value

std::error_code write_all(int fd, std::string_view bytes);

// Writes `temporary`, which lies in the same folder, and renames it over `target`: a reader sees
// the old file or the new one. Without a flush to disk, so for files that can be made again;
// `write_atomic` is for a person's work.
std::error_code replace_file(const std::filesystem::path& target,
                             const std::filesystem::path& temporary, std::string_view bytes,
                             mode_t mode = 0666);

// Puts `made` in the place of `target`, and what was there in the place of `made`. Nobody sees the
// target missing, and a failure leaves both as they were.
std::error_code exchange(const std::filesystem::path& made, const std::filesystem::path& target);

// Waits until no other program holds the lock of this folder; letting go of the descriptor releases
// it. Empty when the folder cannot be opened, and without `wait` also while somebody else holds it.
Fd lock_folder(const std::filesystem::path& folder, bool wait = true);

// Whether `path` is `folder` or lies below it. Both must be canonical.
bool lies_in(const std::filesystem::path& path, const std::filesystem::path& folder);

}  // namespace ovr
