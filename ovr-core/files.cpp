#include "ovr-core/files.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <ctime>
#include <mutex>

#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/numbers.h"
#include "ovr-core/random.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"

namespace ovr {
namespace fs = std::filesystem;

bool is_file(const fs::path& path) {
  std::error_code ignored;
  return fs::is_regular_file(path, ignored);
}

std::vector<fs::path> entries(const fs::path& folder) {
  std::vector<fs::path> list;
  std::error_code error;
  for (fs::directory_iterator it(folder, error), end; !error && it != end; it.increment(error)) {
    list.push_back(it->path());
  }
  return list;
}

std::error_code exchange(const fs::path& made, const fs::path& target) {
  std::error_code error;
  if (!fs::exists(fs::symlink_status(target, error))) {
    fs::rename(made, target, error);
    return error;
  }
  if (::renameat2(AT_FDCWD, made.c_str(), AT_FDCWD, target.c_str(), RENAME_EXCHANGE) == 0)
    return {};
  if (errno != EINVAL && errno != ENOSYS && errno != ENOTSUP) return last_error();
  // Some file systems cannot do it in one step.
  const fs::path aside = target.parent_path() / (".old-" + random_hex(4));
  fs::rename(target, aside, error);
  if (error) return error;
  fs::rename(made, target, error);
  std::error_code ignored;
  if (error) {
    fs::rename(aside, target, ignored);
    return error;
  }
  fs::rename(aside, made, ignored);
  return {};
}

void Unfinished::remove() const {
  std::error_code ignored;
  fs::remove_all(path, ignored);
}

// Whether a name is one that `WorkDir` gives: "ovr-", a kind and eight digits.
static bool is_work_dir(std::string_view name) {
  const auto parts = split(name, '-');
  return parts.size() == 3 && parts[0] == "ovr" && parts[2].size() == 8 &&
         read_whole<std::uint32_t>(parts[2], 16);
}

void WorkDir::remove_old() {
  std::error_code error;
  for (const auto& path : entries(fs::temp_directory_path(error))) {
    struct stat info {};
    if (!is_work_dir(path.filename().string()) || ::lstat(path.c_str(), &info) != 0) continue;
    if (!S_ISDIR(info.st_mode) || info.st_uid != ::getuid()) continue;
    if (!lock_folder(path, false)) continue;
    fs::remove_all(path, error);
  }
}

Result<WorkDir> WorkDir::make(std::string_view kind, const std::string& failed) {
  static std::once_flag once;
  std::call_once(once, remove_old);
  const fs::path path =
      fs::temp_directory_path() / ("ovr-" + std::string(kind) + "-" + random_hex(4));
  // Its final name comes after its lock: another program would take it for an old one.
  const fs::path fresh = path.string() + "-new";
  // The temporary folder is everybody's: a name that exists is somebody else's.
  if (::mkdir(fresh.c_str(), 0700) != 0) return fail(plain(failed, last_error()));
  WorkDir dir(fresh);
  if (::rename(fresh.c_str(), path.c_str()) != 0) return fail(plain(failed, last_error()));
  dir.path_ = path;
  return dir;
}

WorkDir::WorkDir(fs::path path) : path_(std::move(path)), lock_(lock_folder(path_)) {}

WorkDir::~WorkDir() {
  std::error_code ignored;
  if (!path_.empty()) fs::remove_all(path_, ignored);
}

std::error_code last_error() { return {errno, std::system_category()}; }

std::error_code write_all(int fd, std::string_view bytes) {
  while (!bytes.empty()) {
    const ssize_t n = ::write(fd, bytes.data(), bytes.size());
    if (n < 0 && errno == EINTR) continue;
    if (n < 0) return last_error();
    bytes.remove_prefix(static_cast<std::size_t>(n));
  }
  return {};
}

std::error_code replace_file(const std::filesystem::path& target,
                             const std::filesystem::path& temporary, std::string_view bytes,
                             mode_t mode) {
  std::error_code error;
  {
    const Fd file(::open(temporary.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, mode));
    if (!file) return last_error();
    error = write_all(file.get(), bytes);
  }
  if (!error && ::rename(temporary.c_str(), target.c_str()) != 0) error = last_error();
  if (error) ::unlink(temporary.c_str());
  return error;
}

ReadFile read_file(const std::filesystem::path& path, std::uint64_t most) {
  ReadFile result;
  // Without O_NONBLOCK, opening a named pipe waits for a writer.
  const Fd file(::open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
  if (!file) {
    result.missing = errno == ENOENT || errno == ENOTDIR;
    result.error = std::strerror(errno);
    return result;
  }
  struct stat info {};
  if (::fstat(file.get(), &info) != 0 || !S_ISREG(info.st_mode)) {
    result.no_file = true;
    result.error = "not a regular file";
    return result;
  }
  result.size = static_cast<std::uint64_t>(info.st_size);
  std::string text;
  if (result.size <= most) text.resize(result.size);
  std::size_t done = 0;
  while (result.size <= most && done <= most) {
    if (done == text.size()) text.resize(text.size() + 4096);
    const ssize_t n = ::read(file.get(), text.data() + done, text.size() - done);
    if (n < 0 && errno == EINTR) continue;
    if (n < 0) {
      result.error = std::strerror(errno);
      return result;
    }
    if (n == 0) {
      text.resize(done);
      result.text = std::move(text);
      return result;
    }
    done += static_cast<std::size_t>(n);
  }
  result.too_large = true;
  result.error = "too large";
  return result;
}

std::optional<Json> read_json(const std::filesystem::path& path) {
  const auto text = read_file(path).text;
  return text ? parse_json(*text) : std::nullopt;
}

FileState state_of(const fs::path& file) {
  constexpr std::int64_t second = 1'000'000'000;
  struct stat info {};
  if (::stat(file.c_str(), &info) != 0) return {};
  return {info.st_dev, info.st_ino, info.st_size,
          info.st_mtim.tv_sec * second + info.st_mtim.tv_nsec,
          info.st_ctim.tv_sec * second + info.st_ctim.tv_nsec};
}

// Gives a file that takes the place of `old` its permissions. File systems stamp with steps of some
// milliseconds and give numbers of removed files again: it also gets a later time, so that no
// program takes it for the old one.
static void succeed(int fd, const fs::path& old) {
  struct stat before {
  }, now{};
  if (::stat(old.c_str(), &before) != 0 || ::fstat(fd, &now) != 0) return;
  if (before.st_mode != now.st_mode) (void)::fchmod(fd, before.st_mode & 0777);
  const timespec &then = before.st_mtim, &stamp = now.st_mtim;
  if (std::pair(stamp.tv_sec, stamp.tv_nsec) > std::pair(then.tv_sec, then.tv_nsec)) return;
  const long next = then.tv_nsec + 1, second = 1'000'000'000;
  const timespec times[] = {{.tv_sec = 0, .tv_nsec = UTIME_OMIT},
                            {.tv_sec = then.tv_sec + next / second, .tv_nsec = next % second}};
  ::futimens(fd, times);
}

Result<void> write_atomic(const std::filesystem::path& path, std::string_view bytes,
                          const std::string& failed) {
  const auto parent = path.parent_path();
  if (parent.empty() || !path.has_filename()) return fail("Bad file path.");
  const auto temporary =
      parent / ("." + to_utf8(path.filename().string()) + ".tmp-" + random_hex(4));
  const auto give_up = [&](int fd) {
    const std::error_code reason = last_error();
    if (fd >= 0) ::close(fd);
    ::unlink(temporary.c_str());
    return fail(plain(failed, reason));
  };
  const int fd = ::open(temporary.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0666);
  if (fd < 0) return give_up(fd);
  if (write_all(fd, bytes)) return give_up(fd);
  succeed(fd, path);
  if (::fsync(fd) != 0 || ::rename(temporary.c_str(), path.c_str()) != 0) return give_up(fd);
  ::close(fd);
  // Until the folder is on the disk too, a power failure brings the old file back.
  const int folder = ::open(parent.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (folder >= 0) {
    ::fsync(folder);
    ::close(folder);
  }
  return {};
}

void remove_unfinished(const fs::path& file) {
  // "….tmp-…" is this program's, "….tmp" that of operations run by hand.
  const std::string start = "." + file.filename().string() + ".";
  for (const auto& path : entries(file.parent_path())) {
    const std::string name = path.filename().string();
    std::error_code ignored;
    if (name.starts_with(start) && name.find(".tmp", start.size() - 1) != std::string::npos) {
      fs::remove(path, ignored);
    }
  }
}

Fd lock_folder(const std::filesystem::path& folder, bool wait) {
  for (;;) {
    Fd fd(::open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (!fd) return fd;
    while (::flock(fd.get(), LOCK_EX | (wait ? 0 : LOCK_NB)) != 0) {
      if (errno == EWOULDBLOCK) return {};
      if (errno != EINTR) break;
    }
    // Another folder may have come to this place during the wait.
    struct stat held {
    }, now{};
    if (::fstat(fd.get(), &held) != 0 || ::stat(folder.c_str(), &now) != 0) return fd;
    if (held.st_dev == now.st_dev && held.st_ino == now.st_ino) return fd;
  }
}

bool lies_in(const std::filesystem::path& path, const std::filesystem::path& folder) {
  return std::ranges::mismatch(folder, path).in1 == folder.end();
}

}  // namespace ovr
