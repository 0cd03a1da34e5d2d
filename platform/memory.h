#pragma once
#include <cstdint>

namespace ovr::platform {

// Bytes of memory that this program may use; 0 when the system does not tell.
std::uint64_t memory_size();

}  // namespace ovr::platform
