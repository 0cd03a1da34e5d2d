#include "platform/memory.h"

#include <malloc.h>
#include <unistd.h>

#include <algorithm>
#include <fstream>
#include <optional>
#include <string>
#include <string_view>

namespace ovr::platform {
namespace {

// The number that stands behind a name in a file of the system.
std::optional<std::uint64_t> number_after(const char* file, std::string_view name) {
  std::ifstream lines(file);
  std::string word;
  std::uint64_t number = 0;
  while (lines >> word) {
    if (word == name && lines >> number) return number;
  }
  return std::nullopt;
}

}  // namespace

std::uint64_t memory_size() {
  const long pages = ::sysconf(_SC_PHYS_PAGES), page = ::sysconf(_SC_PAGE_SIZE);
  std::uint64_t bytes = pages > 0 && page > 0
                            ? static_cast<std::uint64_t>(pages) * static_cast<std::uint64_t>(page)
                            : 0;
  std::uint64_t limit = 0;  // of a container; "max" reads as no number
  if (std::ifstream("/sys/fs/cgroup/memory.max") >> limit && limit > 0) {
    bytes = bytes ? std::min(bytes, limit) : limit;
  }
  return bytes;
}

std::uint64_t memory_free() {
  const std::uint64_t kib = number_after("/proc/meminfo", "MemAvailable:").value_or(0);
  std::uint64_t bytes = kib * 1024, limit = 0, used = 0;
  if (std::ifstream("/sys/fs/cgroup/memory.max") >> limit &&
      std::ifstream("/sys/fs/cgroup/memory.current") >> used) {
    const std::uint64_t copies =
        number_after("/sys/fs/cgroup/memory.stat", "inactive_file").value_or(0);
    const std::uint64_t taken = used - std::min(used, copies);
    bytes = std::min(bytes, limit - std::min(limit, taken));
  }
  return bytes;
}

bool is_memory_short() {
  std::ifstream waits("/proc/pressure/memory");  // "some avg10=12.50 …", in percent of the time
  int percent = 0;
  waits.ignore(64, '=') >> percent;
  return percent >= 20;
}

void keep_no_large_blocks() {
  constexpr int large = 4 * 1024 * 1024;
  ::mallopt(M_MMAP_THRESHOLD, large);
  ::mallopt(M_TRIM_THRESHOLD, large);
}

}  // namespace ovr::platform
