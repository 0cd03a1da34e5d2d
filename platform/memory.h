#pragma once
#include <cstdint>

namespace ovr::platform {

// Bytes of memory that this program may use; 0 when the system does not tell.
std::uint64_t memory_size();

// Bytes of it that are free, or only hold copies of files; 0 when the system does not tell.
std::uint64_t memory_free();

// Whether programs have been waiting for memory in the last seconds: each may stand still for long.
bool is_memory_short();

// From now on large blocks go back to the system when they are freed, instead of into a reserve
// that each thread keeps: some pages and projects are texts of many megabytes.
void keep_no_large_blocks();

}  // namespace ovr::platform
