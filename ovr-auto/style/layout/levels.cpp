#include "ovr-auto/style/layout/levels.h"

#include <array>

#include "ovr-auto/style/numbers.h"
#include "ovr-core/parallel.h"

namespace ovr::layout {

Mode row_mode(std::span<const std::uint8_t> values) {
  constexpr std::size_t kAlike = 6;  // how far apart greys of one colour may lie
  if (values.empty()) return {};
  // So many zeros stand before the count of black that every window is whole.
  std::array<int, 256 + kAlike> counts{};
  for (const std::uint8_t value : values) ++counts[value + kAlike];
  int inside = 0, most = 0;
  std::size_t best = 0;  // where the window with the most values begins
  for (std::size_t i = 0; i < counts.size(); ++i) {
    inside += counts[i];
    if (i > kAlike) inside -= counts[i - kAlike - 1];
    if (inside <= most) continue;
    most = inside;
    best = i - kAlike;
  }
  // The middle of the values in the window: the mean of two when their number is even.
  const auto value_at = [&](int place) {
    std::size_t i = best;
    while (place >= counts[i]) place -= counts[i++];
    return static_cast<double>(i) - kAlike;
  };
  return {(value_at((most - 1) / 2) + value_at(most / 2)) / 2,
          most / static_cast<double>(values.size())};
}

Levels::Levels(const style::Pics& pics) : rows_(pics.h64) {
  const auto all = static_cast<std::size_t>(pics.n) * static_cast<std::size_t>(rows_);
  levels_.resize(all);
  plain_.resize(all);
  const auto width = static_cast<std::size_t>(pics.w64);
  in_parallel(static_cast<std::size_t>(pics.n), [&](std::size_t i) {
    const int frame = static_cast<int>(i);
    const auto grey = pics.grey(frame);
    for (int row = 0; row < rows_; ++row) {
      const Mode mode = row_mode(grey.subspan(static_cast<std::size_t>(row) * width, width));
      levels_[at(frame, row)] = static_cast<float>(mode.value);
      plain_[at(frame, row)] = mode.share >= 0.6;
    }
  });
}

double Levels::of(int frame, const style::Rows& rows) const {
  const auto first = levels_.begin() + static_cast<std::ptrdiff_t>(at(frame, rows.first));
  return style::median(std::vector<float>(first, first + rows.count()));
}

}  // namespace ovr::layout
