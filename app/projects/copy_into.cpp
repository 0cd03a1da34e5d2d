#include "app/projects/copy_into.h"

#include <fcntl.h>
#include <linux/fs.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <string_view>
#include <vector>

#include "ovr-core/fd.h"
#include "ovr-core/files.h"
#include "ovr-media/make_file.h"
#include "ovr-media/probe.h"

namespace ovr {
namespace fs = std::filesystem;
namespace {

constexpr std::size_t kStep = 8 * 1024 * 1024;

std::error_code copy_bytes(int from, int to, double size, const Bar& bar, const Cancel& cancel) {
  if (::ioctl(to, FICLONE, from) == 0) return {};
  std::vector<char> block;
  double done = 0;
  while (!cancel.is_cancelled()) {
    ssize_t n = -1;
    if (block.empty()) {
      n = ::copy_file_range(from, nullptr, to, nullptr, kStep, 0);
      // Not every pair of file systems can do that; then the bytes go through this process.
      if (n < 0 && errno != EINTR && errno != ENOSPC && errno != EIO) block.resize(kStep / 8);
      if (n == 0 && done == 0 && size > 0) block.resize(kStep / 8);
    }
    if (!block.empty()) n = ::read(from, block.data(), block.size());
    if (n < 0 && errno == EINTR) continue;
    if (n < 0) return last_error();
    if (n == 0) return {};
    if (!block.empty()) {
      const std::string_view bytes(block.data(), static_cast<std::size_t>(n));
      if (const auto error = write_all(to, bytes)) return error;
    }
    done += static_cast<double>(n);
    bar.at(size > 0 ? done / size : 1);
  }
  return std::make_error_code(std::errc::operation_canceled);
}

}  // namespace

Result<void> copy_into(const fs::path& target, const fs::path& file, const Bar& bar,
                       const Cancel& cancel, const std::string& sentence) {
  std::error_code problem;
  MakeFile make{.target = target, .failed = sentence, .not_saved = sentence};
  make.detail = [&] { return problem.message(); };
  make.is_fresh = [&](const fs::path& copy) {
    std::error_code error;
    return fs::file_size(copy, error) == fs::file_size(file, error) && !error &&
           fingerprint(copy) == fingerprint(file);
  };
  make.attempts = {[&](const fs::path& temporary) -> Result<bool> {
    const Fd from(::open(file.c_str(), O_RDONLY | O_CLOEXEC));
    problem = last_error();
    if (!from) return false;
    const Fd to(::open(temporary.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666));
    problem = last_error();
    if (!to) return false;
    struct stat info {};
    ::fstat(from.get(), &info);
    problem = copy_bytes(from.get(), to.get(), static_cast<double>(info.st_size), bar, cancel);
    if (cancel.is_cancelled()) return fail(kCancelled);
    return !problem;
  }};
  return make_file(make, cancel);
}

}  // namespace ovr
