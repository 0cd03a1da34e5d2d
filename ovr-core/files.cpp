#include "ovr-core/files.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

namespace ovr {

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

Fd lock_folder(const std::filesystem::path& folder) {
  for (;;) {
    Fd fd(::open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (!fd) return fd;
    while (::flock(fd.get(), LOCK_EX) != 0 && errno == EINTR) {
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
