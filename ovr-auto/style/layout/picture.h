#pragma once
#include <algorithm>
#include <span>

#include "ovr-auto/style/layout/colours.h"

namespace ovr::layout {

// A picture of a video that is large enough to show shapes.
struct Picture {
  std::span<const style::Pixel> pixels;
  int width = 0, height = 0;

  // The nearest one for a place outside.
  const style::Pixel& at(int column, int row) const {
    column = std::clamp(column, 0, width - 1);
    row = std::clamp(row, 0, height - 1);
    return pixels[static_cast<std::size_t>(row) * static_cast<std::size_t>(width) +
                  static_cast<std::size_t>(column)];
  }
};

}  // namespace ovr::layout
