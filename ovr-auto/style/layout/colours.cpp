/*
 * Brings pixels into a form that can be averaged and compared, and sums up colours by medians,
 * which a few odd pixels hardly move. region_rgb takes the small coloured cells of a frame for
 * this, and Palette adds up the time for which similar colours are shown.
 */
#include "ovr-auto/style/layout/colours.h"

#include <algorithm>
#include <cmath>

#include "ovr-auto/style/numbers.h"

namespace ovr::layout {

Rgb rgb(const style::Pixel& pixel) {
  return {static_cast<double>(pixel.r), static_cast<double>(pixel.g), static_cast<double>(pixel.b)};
}

double distance(const Rgb& a, const Rgb& b) {
  const double r = a[0] - b[0], g = a[1] - b[1], blue = a[2] - b[2];
  return std::sqrt(r * r + g * g + blue * blue);
}

std::string hex(const Rgb& colour) {
  const auto byte = [](double value) {
    // Rounded and limited first, because converting a double outside the range of a byte is
    // undefined.
    return static_cast<std::uint8_t>(std::clamp(std::round(value), 0.0, 255.0));
  };
  return style::hex({byte(colour[0]), byte(colour[1]), byte(colour[2])});
}

Rgb median(const std::vector<Rgb>& colours) {
  Rgb middle{};
  for (std::size_t channel = 0; channel < middle.size(); ++channel) {
    std::vector<double> values;
    values.reserve(colours.size());
    for (const Rgb& colour : colours) values.push_back(colour[channel]);
    middle[channel] = style::median(std::move(values));
  }
  return middle;
}

Rgb region_rgb(const style::Pics& pics, int frame, const style::Rows& rows) {
  // Rows of cells that lie inside as a whole; if there are none, the one in the middle.
  const int grey = pics.h64, cells = pics.h16;
  std::vector<int> used;
  for (int row = 0; row < cells; ++row) {
    // The start is rounded down and the end up, so a cell that is partly outside does not count.
    // With 36 grey rows and 16 cells, cell 1 covers rows 2 to 4.
    const int first = row * grey / cells, end = ((row + 1) * grey + cells - 1) / cells;
    if (first >= rows.first && end <= rows.end) used.push_back(row);
  }
  if (used.empty()) {
    used.push_back(std::min(cells - 1, (rows.first + rows.end) * cells / (2 * grey)));
  }
  const auto picture = pics.cells(frame);
  const auto width = static_cast<std::size_t>(pics.w16);
  std::vector<Rgb> colours;
  for (const int row : used) {
    for (const style::Pixel& pixel : picture.subspan(static_cast<std::size_t>(row) * width, width))
      colours.push_back(rgb(pixel));
  }
  return median(colours);
}

void Palette::add(const Rgb& colour, double seconds) {
  // The first entry that is near enough takes the time, not the nearest, and it keeps its own
  // colour. The order of the calls can therefore change the result.
  const auto known = std::ranges::find_if(
      entries_, [&](const Entry& entry) { return distance(entry.colour, colour) < 20; });
  if (known == entries_.end()) {
    entries_.push_back({colour, seconds});
  } else {
    known->seconds += seconds;
  }
}

std::vector<Palette::Entry> Palette::sorted() const {
  auto sorted = entries_;
  std::ranges::stable_sort(sorted, std::greater(), &Entry::seconds);
  double all = 0;
  for (const Entry& entry : sorted) all += entry.seconds;
  // The lower limit avoids dividing zero by zero when no entry has any time.
  for (Entry& entry : sorted) entry.share = entry.seconds / std::max(all, 1e-6);
  return sorted;
}

}  // namespace ovr::layout
