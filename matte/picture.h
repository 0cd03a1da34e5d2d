#pragma once
#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace matte {

// One byte for each pixel: a matte, or one colour of a picture.
struct Plane {
  int width = 0, height = 0;
  std::vector<std::uint8_t> values = {};

  Plane() = default;
  Plane(int w, int h) : width(w), height(h), values(static_cast<std::size_t>(w) * h) {}
  std::uint8_t* row(int y) { return values.data() + static_cast<std::size_t>(y) * width; }
  const std::uint8_t* row(int y) const {
    return values.data() + static_cast<std::size_t>(y) * width;
  }
};

using Picture = std::array<Plane, 3>;  // red, green, blue

// The same, half as large on each side.
Plane halved(const Plane& plane);

// The plane at another size; every pixel counts when it becomes smaller.
Plane resized(const Plane& plane, int width, int height);

}  // namespace matte
