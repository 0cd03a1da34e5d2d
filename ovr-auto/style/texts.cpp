#include "ovr-auto/style/texts.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numeric>

#include "ovr-auto/style/numbers.h"

namespace ovr::style {
namespace {

constexpr int kW = Pics::kGridW, kH = Pics::kGridH;

using Grid = std::span<const std::uint8_t>;

Grid row_of(Grid grid, int row) {
  return grid.subspan(static_cast<std::size_t>(row * kW), static_cast<std::size_t>(kW));
}
int sum(Grid values) { return std::accumulate(values.begin(), values.end(), 0); }
int difference(Grid a, Grid b) {
  int all = 0;
  for (std::size_t i = 0; i < a.size(); ++i) all += std::abs(a[i] - b[i]);
  return all;
}

// White letters with sharp edges.
bool has_text(const Pics& pics, int frame, int row) {
  return sum(row_of(pics.edges(frame), row)) > 40 * kW &&
         sum(row_of(pics.white(frame), row)) > 12 * kW;
}

// The rows where text often stands, and comes and goes; a logo stays as it is.
std::optional<Caps::Band> find_band(const Pics& pics, std::span<const int> usable,
                                    std::span<const int> hard_cuts) {
  struct Row {
    int frames = 0, change = 0;
  };
  std::vector<Row> rows(kH);
  int pairs = 0;
  for (std::size_t i = 0; i < usable.size(); ++i) {
    const int frame = usable[i];
    for (int row = 0; row < kH; ++row) {
      rows[static_cast<std::size_t>(row)].frames += has_text(pics, frame, row);
    }
    const bool next = i + 1 < usable.size() && usable[i + 1] == frame + 1;
    if (!next || std::ranges::binary_search(hard_cuts, frame + 1)) continue;
    ++pairs;
    for (int row = 0; row < kH; ++row) {
      rows[static_cast<std::size_t>(row)].change +=
          difference(row_of(pics.white(frame), row), row_of(pics.white(frame + 1), row));
    }
  }

  std::optional<Caps::Band> best, band;
  int most = 0, frames = 0;
  for (int i = 0; i < kH; ++i) {
    const Row& row = rows[static_cast<std::size_t>(i)];
    const bool often = 4 * row.frames >= static_cast<int>(usable.size());
    if (!often || pairs == 0 || row.change < pairs * kW) continue;
    if (!band || i > band->bottom + 2) {
      band = {i, i};
      frames = 0;
    }
    band->bottom = i;
    frames += row.frames;
    if (frames < most) continue;
    most = frames;
    best = band;
  }
  return best;
}

// Where another text appears in the band.
std::vector<int> find_changes(const Pics& pics, const Caps::Band& band,
                              std::span<const int> hard_cuts, std::span<const Frames> titles) {
  const auto first = static_cast<std::size_t>(band.top * kW);
  const auto size = static_cast<std::size_t>((band.bottom - band.top + 1) * kW);
  std::vector<double> scores(static_cast<std::size_t>(pics.n));
  for (int k = 1; k < pics.n; ++k) {
    scores[static_cast<std::size_t>(k)] =
        difference(pics.white(k - 1).subspan(first, size), pics.white(k).subspan(first, size)) /
        static_cast<double>(size);
  }
  const auto near_cut = [&](int frame) {
    return std::ranges::any_of(hard_cuts, [&](int cut) { return std::abs(cut - frame) <= 1; });
  };
  const int least = static_cast<int>(std::lround(0.1 * pics.fps));
  std::vector<int> changes;
  for (int l = 2; l <= pics.n - 2; ++l) {
    const double* const score = &scores[static_cast<std::size_t>(l)];
    if (*score <= 8 || *score < score[-1] || *score < score[1]) continue;
    if (!changes.empty() && l - changes.back() < least) continue;
    if (!in_title(titles, l) && !near_cut(l)) changes.push_back(l);
  }
  return changes;
}

// What the texts of a band look like, and how many frames have one.
void measure(const Pics& pics, std::span<const int> usable, const Caps::Band& band, Caps& caps) {
  std::vector<int> heights, widths, lines;
  for (const int frame : usable) {
    int height = 0, breaks = 0, last = 0, left = kW, right = -1;
    for (int row = band.top; row <= band.bottom; ++row) {
      if (!has_text(pics, frame, row)) continue;
      if (height > 0 && row > last + 1) ++breaks;
      last = row;
      ++height;
      const Grid edges = row_of(pics.edges(frame), row);
      for (int column = 0; column < kW; ++column) {
        if (edges[static_cast<std::size_t>(column)] <= 60) continue;
        left = std::min(left, column);
        right = std::max(right, column);
      }
    }
    if (height == 0) continue;
    heights.push_back(height);
    lines.push_back(1 + breaks);
    if (right >= left) widths.push_back(right - left + 1);
  }
  caps.centre = (band.top + band.bottom + 1) / 2.0 / kH;
  caps.height = median(heights) / kH;
  caps.width = median(widths) / kW;
  caps.lines = std::round(median(lines));
  caps.coverage = static_cast<double>(heights.size()) / static_cast<double>(usable.size());
}

}  // namespace

std::vector<Frames> detect_titles(const Pics& pics) {
  std::vector<Frames> titles;
  for (int start = 0; start < pics.n; ++start) {
    int end = start;
    while (end < pics.n && pics.p90(end) - pics.p10(end) <= 5) ++end;
    if (end - start >= 10) titles.push_back({start, end});
    start = end;
  }
  return titles;
}

bool in_title(std::span<const Frames> titles, int frame) {
  return std::ranges::any_of(titles, [&](const Frames& title) { return title.has(frame); });
}

Caps detect_captions(const Pics& pics, std::span<const int> hard_cuts,
                     std::span<const Frames> titles) {
  Caps caps;
  std::vector<int> usable;
  for (int frame = 0; frame < pics.n; ++frame) {
    if (!in_title(titles, frame)) usable.push_back(frame);
  }
  if (usable.size() < 10) return caps;
  caps.band = find_band(pics, usable, hard_cuts);
  caps.sure = 0.6;
  if (!caps.band) return caps;

  measure(pics, usable, *caps.band, caps);
  caps.changes = find_changes(pics, *caps.band, hard_cuts, titles);
  std::vector<double> times;
  for (std::size_t i = 1; i < caps.changes.size(); ++i) {
    const double seconds = (caps.changes[i] - caps.changes[i - 1]) / pics.fps;
    if (seconds < 4) times.push_back(seconds);
  }
  caps.seconds = median(times);
  caps.found = caps.coverage >= 0.15 && caps.changes.size() > 2;
  caps.sure = caps.found ? std::min(0.4 * caps.coverage + 0.5, 0.8) : 0.5;
  return caps;
}

}  // namespace ovr::style
