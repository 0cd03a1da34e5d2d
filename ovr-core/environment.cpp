#include "ovr-core/environment.h"

#include <cstdlib>
#include <ctime>

namespace ovr {

std::optional<std::string> env(const char* name) {
  const char* value = std::getenv(name);
  if (!value) return std::nullopt;
  return std::string(value);
}

std::optional<std::string> env_set(const char* name) {
  auto value = env(name);
  if (value && value->empty()) return std::nullopt;
  return value;
}

std::string local_time(const char* format) {
  char text[64];
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  ::localtime_r(&now, &local);
  return {text, std::strftime(text, sizeof text, format, &local)};
}

}  // namespace ovr
