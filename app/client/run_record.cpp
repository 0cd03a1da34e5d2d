#include <unistd.h>

#include "app/client/client.h"
#include "app/updates/folder.h"
#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/text.h"

namespace ovr {

void write_run(const std::filesystem::path& data_dir, std::uint16_t port,
               const std::string& token) {
  std::error_code error;
  std::filesystem::create_directories(data_dir, error);
  const Json record = {{"pid", ::getpid()},
                       {"port", port},
                       {"token", token},
                       {"version", updates::running_version()}};
  const auto file = data_dir / "run.json";
  // Only the owner may read the token.
  error = replace_file(file, data_dir / (".run.json." + std::to_string(::getpid())),
                       to_text(record), 0600);
  if (error) log("could not write " + to_utf8(file.string()) + ": " + error.message());
}

std::optional<RunRecord> read_run(const std::filesystem::path& file) {
  const auto json = read_json(file);
  if (!json) return std::nullopt;
  const auto whole = [&](const char* key, std::uint64_t largest) -> std::optional<std::uint64_t> {
    const Json* value = member(*json, key);
    if (!value || !value->is_number_unsigned() || value->get<std::uint64_t>() > largest) return {};
    return value->get<std::uint64_t>();
  };
  const auto pid = whole("pid", UINT32_MAX);
  const auto port = whole("port", UINT16_MAX);
  const Json* token = member(*json, "token");
  if (!pid || !port || !token || !token->is_string()) return std::nullopt;
  return RunRecord{static_cast<std::uint32_t>(*pid), static_cast<std::uint16_t>(*port),
                   token->get<std::string>()};
}

void remove_run(const std::filesystem::path& data_dir) {
  const auto file = data_dir / "run.json";
  const auto record = read_run(file);
  if (record && record->pid == static_cast<std::uint32_t>(::getpid())) ::unlink(file.c_str());
}

}  // namespace ovr
