#pragma once
#include <optional>
#include <string>

#include "ovr-core/json.h"

namespace ovr::mcp {

// What is wrong with the arguments of a call, by the tool's own schema: a name that the tool does
// not know, or a value of another type. Null counts as left out. What is missing, and which values
// are good, the tool and the application judge.
std::optional<std::string> misuse(const Json& tool, const Json& args);

}  // namespace ovr::mcp
