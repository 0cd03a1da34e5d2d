#pragma once
#include <algorithm>
#include <cstddef>
#include <cstdint>

namespace matte {

// The middle one of three values, for each of `count` bytes.
inline void median3(const std::uint8_t* a, const std::uint8_t* b, const std::uint8_t* c,
                    std::uint8_t* out, std::size_t count) {
  for (std::size_t i = 0; i < count; ++i) {
    out[i] = std::max(std::min(a[i], b[i]), std::min(std::max(a[i], b[i]), c[i]));
  }
}

}  // namespace matte
