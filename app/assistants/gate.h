#pragma once
#include <optional>
#include <string_view>

#include "ovr-core/json.h"

// What AI assistants may ask for. The gate guards against mistakes of an assistant; it cannot stop
// another program of the same person, which can reach the app without it.
namespace ovr {

// The sentence that refuses a request under the person's settings, or none.
std::optional<std::string> refusal(std::string_view method, const Json& args, const Json& settings);

bool is_refusal(std::string_view sentence);

extern const char* const kAccessOff;

}  // namespace ovr
