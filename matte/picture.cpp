#include "matte/picture.h"

#include <algorithm>
#include <cmath>

namespace matte {

Plane halved(const Plane& plane) {
  Plane half((plane.width + 1) / 2, (plane.height + 1) / 2);
  for (int y = 0; y < half.height; ++y) {
    const std::uint8_t* above = plane.row(2 * y);
    const std::uint8_t* below = plane.row(std::min(2 * y + 1, plane.height - 1));
    std::uint8_t* out = half.row(y);
    const int whole = plane.width / 2;
    for (int x = 0; x < whole; ++x) {
      out[x] = static_cast<std::uint8_t>(
          (above[2 * x] + above[2 * x + 1] + below[2 * x] + below[2 * x + 1] + 2) >> 2);
    }
    if (whole < half.width) {
      out[whole] = static_cast<std::uint8_t>((above[2 * whole] + below[2 * whole] + 1) >> 1);
    }
  }
  return half;
}

namespace {

// Which pixels of a line make one pixel of the new line, and how much each of them counts.
struct Share {
  int first = 0;
  std::vector<float> weights;
};

std::vector<Share> shares(int from, int to) {
  std::vector<Share> list;
  const double scale = static_cast<double>(from) / to, reach = std::max(1.0, scale);
  for (int i = 0; i < to; ++i) {
    const double middle = (i + 0.5) * scale - 0.5;
    const int first = static_cast<int>(std::ceil(middle - reach)),
              last = static_cast<int>(std::floor(middle + reach));
    Share share{std::clamp(first, 0, from - 1), {}};
    share.weights.resize(static_cast<std::size_t>(std::clamp(last, 0, from - 1) - share.first + 1));
    double sum = 0;
    for (int j = first; j <= last; ++j) sum += std::max(0.0, 1 - std::abs(j - middle) / reach);
    for (int j = first; j <= last; ++j) {
      const int inside = std::clamp(j, 0, from - 1) - share.first;
      share.weights[static_cast<std::size_t>(inside)] +=
          static_cast<float>(std::max(0.0, 1 - std::abs(j - middle) / reach) / sum);
    }
    list.push_back(std::move(share));
  }
  return list;
}

}  // namespace

Plane resized(const Plane& plane, int width, int height) {
  if (plane.width == width && plane.height == height) return plane;
  const auto across = shares(plane.width, width), down = shares(plane.height, height);
  Plane out(width, height);
  std::vector<float> line(static_cast<std::size_t>(plane.width));
  for (int y = 0; y < height; ++y) {
    const Share& rows = down[static_cast<std::size_t>(y)];
    std::ranges::fill(line, 0.0f);
    for (std::size_t i = 0; i < rows.weights.size(); ++i) {
      const std::uint8_t* row = plane.row(rows.first + static_cast<int>(i));
      const float weight = rows.weights[i];
      for (int x = 0; x < plane.width; ++x) line[static_cast<std::size_t>(x)] += weight * row[x];
    }
    std::uint8_t* to = out.row(y);
    for (int x = 0; x < width; ++x) {
      const Share& columns = across[static_cast<std::size_t>(x)];
      const float* from = line.data() + columns.first;
      float sum = 0.5f;
      for (std::size_t i = 0; i < columns.weights.size(); ++i) sum += columns.weights[i] * from[i];
      to[x] = static_cast<std::uint8_t>(std::min(255.0f, sum));
    }
  }
  return out;
}

}  // namespace matte
