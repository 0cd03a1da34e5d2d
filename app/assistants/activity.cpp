#include "app/assistants/activity.h"

#include <fcntl.h>
#include <unistd.h>

#include <mutex>
#include <vector>

#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/text.h"

namespace ovr::activity {
namespace fs = std::filesystem;
namespace {

std::mutex ACTIVITY_LOCK;
constexpr std::uintmax_t kLargest = 1024 * 1024;
constexpr std::size_t kKept = 2000;

fs::path file_in(const fs::path& data_dir) { return data_dir / "agent-activity.jsonl"; }

std::vector<std::string_view> lines_of(std::string_view text) {
  std::vector<std::string_view> lines;
  while (!text.empty()) {
    const auto end = text.find('\n');
    std::string_view line = text.substr(0, end);
    text = end == std::string_view::npos ? std::string_view() : text.substr(end + 1);
    if (end != std::string_view::npos && line.ends_with('\r')) line.remove_suffix(1);
    lines.push_back(line);
  }
  return lines;
}

void trim_file(const fs::path& file) {
  const auto text = read_file(file).text;
  if (!text) return;
  const auto lines = lines_of(*text);
  std::string kept;
  for (std::size_t i = lines.size() > kKept ? lines.size() - kKept : 0; i < lines.size(); ++i) {
    kept += lines[i];
    kept += '\n';
  }
  (void)write_atomic(file, kept, "Could not shorten the record.");
}

}  // namespace

void record(const fs::path& data_dir, std::string_view tool, std::string_view summary, bool ok,
            const std::optional<std::string>& client) {
  std::lock_guard lock(ACTIVITY_LOCK);
  std::error_code error;
  fs::create_directories(data_dir, error);
  Json line = {
      {"time", now_iso()}, {"tool", tool}, {"summary", cut_chars(summary, 300)}, {"ok", ok}};
  if (client && !client->empty()) line["client"] = cut_chars(*client, 80);
  const std::string text = to_text(line) + "\n";
  const fs::path file = file_in(data_dir);
  const int fd = ::open(file.c_str(), O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC, 0666);
  if (fd >= 0) {
    (void)!::write(fd, text.data(), text.size());
    ::close(fd);
  }
  const auto size = fs::file_size(file, error);
  if (!error && size > kLargest) trim_file(file);
}

Json newest(const fs::path& data_dir, std::size_t limit) {
  std::lock_guard lock(ACTIVITY_LOCK);
  Json list = Json::array();
  const auto text = read_file(file_in(data_dir)).text;
  if (!text) return list;
  const auto lines = lines_of(*text);
  for (auto line = lines.rbegin(); line != lines.rend() && list.size() < limit; ++line) {
    if (auto value = parse_json(*line)) list.push_back(std::move(*value));
  }
  return list;
}

}  // namespace ovr::activity
