#include "ovr-core/log.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <mutex>

#include "ovr-core/files.h"
#include "ovr-core/text.h"

namespace ovr {

std::atomic<bool> QUIET = false;

namespace {

std::mutex LOG_LOCK;
constexpr std::uintmax_t kLongest = 2 * 1024 * 1024;

void append(std::string_view line) {
  const int fd = ::open(log_file().c_str(), O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC, 0666);
  if (fd < 0) return;
  write_all(fd, line);
  ::close(fd);
}

}  // namespace

std::filesystem::path log_file() {
  const char* home = std::getenv("HOME");
  return std::filesystem::path(home ? home : "/") / "Library/Logs/Ovrel.log";
}

void init_log() {
  std::error_code ignored;
  const auto file = log_file();
  std::filesystem::create_directories(file.parent_path(), ignored);
  const auto size = std::filesystem::file_size(file, ignored);
  if (!ignored && size > kLongest) std::filesystem::resize_file(file, 0, ignored);
}

void log(std::string_view message) {
  std::string line = now_iso();
  line += ' ';
  line += message;
  line += '\n';
  std::lock_guard lock(LOG_LOCK);
  if (!QUIET) write_all(STDERR_FILENO, line);
  append(line);
}

void note(std::string_view text) {
  std::string line = "detail: ";
  line += trim(text);
  line += '\n';
  append(line);
}

std::string plain(std::string message, std::string_view detail) {
  note(message + " (" + std::string(detail) + ")");
  return tells_full_disk(detail) ? kDiskFull : message;
}

bool tells_full_disk(std::string_view detail) {
  const std::string text = lower_ascii(detail);
  return std::ranges::any_of(
      std::array{"no space left on device", "disk quota exceeded", "low disk space"},
      [&](const char* words) { return text.find(words) != std::string::npos; });
}

std::string plain(std::string message, const std::error_code& detail) {
  return plain(std::move(message), detail.message());
}

std::int64_t now_secs() {
  using namespace std::chrono;
  const auto secs = duration_cast<seconds>(system_clock::now().time_since_epoch()).count();
  return secs < 0 ? 0 : secs;
}

std::string iso_from_secs(std::int64_t seconds) {
  using namespace std::chrono;
  const std::int64_t day = 86400;
  std::int64_t days_since = seconds / day, rest = seconds % day;
  if (rest < 0) {
    rest += day;
    --days_since;
  }
  const year_month_day date{sys_days{days{days_since}}};
  char text[64];
  std::snprintf(text, sizeof text, "%04d-%02u-%02uT%02d:%02d:%02dZ", static_cast<int>(date.year()),
                static_cast<unsigned>(date.month()), static_cast<unsigned>(date.day()),
                static_cast<int>(rest / 3600), static_cast<int>(rest % 3600 / 60),
                static_cast<int>(rest % 60));
  return text;
}

std::optional<std::int64_t> secs_from_iso(const std::string& text) {
  std::tm time{};
  const char* rest = ::strptime(text.c_str(), "%Y-%m-%dT%H:%M:%SZ", &time);
  if (!rest || *rest) return std::nullopt;
  return ::timegm(&time);
}

std::string now_iso() { return iso_from_secs(now_secs()); }

}  // namespace ovr
