#pragma once
#include <cstddef>
#include <optional>
#include <string>

namespace ovr {

// Random bytes in lower-case hexadecimal; good for ids and temporary names, also without a
// random device. Secrets come from `secret_hex`, which has nothing without real randomness.
std::string random_hex(std::size_t count);
std::optional<std::string> secret_hex(std::size_t count);

}  // namespace ovr
