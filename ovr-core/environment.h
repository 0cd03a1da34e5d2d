#pragma once
#include <optional>
#include <string>

namespace ovr {

std::optional<std::string> env(const char* name);
std::optional<std::string> env_set(const char* name);  // only when not empty

std::string local_time(const char* format);  // now, as strftime writes it

}  // namespace ovr
