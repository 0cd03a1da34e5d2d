#pragma once
#include <algorithm>
#include <cmath>
#include <utility>

namespace matte {

// The even size of a copy whose long side is at most `side`; never enlarged by more than a pixel.
inline std::pair<int, int> even_size(int side, int width, int height) {
  const double scale = std::min(1.0, static_cast<double>(side) / std::max({width, height, 1}));
  const auto even = [&](int length) {
    return std::max(2, 2 * static_cast<int>(std::lround(length * scale / 2)));
  };
  return {even(width), even(height)};
}

}  // namespace matte
