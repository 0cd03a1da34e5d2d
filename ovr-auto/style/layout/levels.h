#pragma once
#include <cstdint>
#include <span>
#include <vector>

#include "ovr-auto/style/pics.h"

namespace ovr::layout {

// The grey that most of the values have, give or take a little, and the share of those.
struct Mode {
  double value = 0, share = 0;
};
Mode row_mode(std::span<const std::uint8_t> values);

// The greys of all rows of a video: where a panel is, one grey fills most of a row.
class Levels {
 public:
  explicit Levels(const style::Pics& pics);

  double of(int frame, int row) const { return levels_[at(frame, row)]; }
  double of(int frame, const style::Rows& rows) const;  // the middle one of them
  bool plain(int frame, int row) const { return plain_[at(frame, row)] != 0; }

 private:
  std::size_t at(int frame, int row) const {
    return static_cast<std::size_t>(frame) * static_cast<std::size_t>(rows_) +
           static_cast<std::size_t>(row);
  }
  int rows_;
  std::vector<float> levels_;
  std::vector<std::uint8_t> plain_;
};

}  // namespace ovr::layout
