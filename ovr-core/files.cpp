#include "ovr-core/files.h"

#include <fcntl.h>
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

bool lies_in(const std::filesystem::path& path, const std::filesystem::path& folder) {
  return std::ranges::mismatch(folder, path).in1 == folder.end();
}

}  // namespace ovr
