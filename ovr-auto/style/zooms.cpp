#include "ovr-auto/style/zooms.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace ovr::style {
namespace {

constexpr float kNoMatch = std::numeric_limits<float>::max();
constexpr float kOther = 22;  // how far from each other pictures of two things are at least

using Grey = std::span<const std::uint8_t>;

// One picture, magnified about a point and then moved.
struct View {
  double scale = 1, x = 0, y = 0, dx = 0, dy = 0;
};

// Says how far a picture is from a view of another one. Only every second row and column is looked
// at, without the margins.
class Matcher {
 public:
  Matcher(const Pics& pics, int before, int after, const Rows& captions)
      : w_(pics.w64), h_(pics.h64), before_(pics.grey(before)), after_(pics.grey(after)) {
    for (int row = 6; h_ > 12; row += 2) {
      if (!captions.has(row)) rows_.push_back(row);
      if (row + 8 >= h_) break;
    }
    for (int column = 4; w_ > 8; column += 2) {
      columns_.push_back(column);
      if (column + 6 >= w_) break;
    }
  }

  // The mean difference from 0 to 255, or `kNoMatch` when hardly anything can be compared. Stops
  // looking when it will be more than `best`.
  float error(const View& view, float best = kNoMatch) const {
    // Which columns of the first picture mix into each looked at, and how.
    struct Place {
      int at;
      float share;  // of the next one
    };
    const auto places = [](const std::vector<int>& all, double middle, double moved, double scale,
                           int size, std::vector<Place>& out) {
      out.clear();
      for (const int one : all) {
        const double from = middle + (one - middle - moved) / scale;
        const double whole = std::floor(from);
        const bool inside = from >= 0 && whole + 1 < size;
        out.push_back({inside ? static_cast<int>(whole) : -1, static_cast<float>(from - whole)});
      }
    };
    thread_local std::vector<Place> across, down;
    places(columns_, view.x, view.dx, view.scale, w_, across);
    places(rows_, view.y, view.dy, view.scale, h_, down);
    // What lies inside is one stretch of the columns.
    std::size_t first = 0, end = across.size();
    while (first < end && across[first].at < 0) ++first;
    while (end > first && across[end - 1].at < 0) --end;

    const auto inside =
        std::ranges::count_if(down, [](const Place& place) { return place.at >= 0; });
    const auto count = static_cast<float>(inside) * static_cast<float>(end - first);
    if (count <= 39) return kNoMatch;
    const float most = best * 1.001f * count;  // infinite at first
    float sum = 0;
    for (std::size_t j = 0; j < rows_.size(); ++j) {
      if (down[j].at < 0) continue;
      if (sum > most) return kNoMatch;
      const std::uint8_t* const upper = before_.data() + down[j].at * w_;
      const std::uint8_t* const lower = upper + w_;
      const std::uint8_t* const now = after_.data() + rows_[j] * w_;
      const float share = down[j].share;
      for (std::size_t i = first; i < end; ++i) {
        const auto [at, part] = across[i];
        const float a = upper[at] + part * (upper[at + 1] - upper[at]);
        const float b = lower[at] + part * (lower[at + 1] - lower[at]);
        sum += std::abs(now[columns_[i]] - (a + share * (b - a)));
      }
    }
    return sum / count;
  }

 private:
  int w_, h_;
  Grey before_, after_;
  std::vector<int> rows_, columns_;
};

}  // namespace

std::optional<Punch> punch_at(const Pics& pics, int cut, const Rows& captions) {
  const Matcher matcher(pics, cut - 1, cut, captions);
  const double w = pics.w64, h = pics.h64;
  const float unchanged = matcher.error({1, w / 2, 0.45 * h, 0, 0});
  float best = kNoMatch;
  double scale = 1;
  for (int step = 0; step <= 40; ++step) {
    const double trial = 0.66 * std::pow(1.6 / 0.66, step / 40.0);
    for (const double x : {0.35, 0.5, 0.65}) {
      for (const double y : {0.35, 0.45, 0.55}) {
        for (const int dx : {-2, 0, 2}) {
          for (const int dy : {-2, 0, 2}) {
            const float error = matcher.error({trial, x * w, y * h, 1.0 * dx, 1.0 * dy}, best);
            if (error >= best) continue;
            best = error;
            scale = trial;
          }
        }
      }
    }
  }
  if (best >= 0.6f * unchanged || best >= kOther || std::abs(scale - 1) <= 0.04) return {};
  return Punch{scale, 1 - best / std::max(unchanged, 1e-9f)};
}

double shot_zoom(const Pics& pics, int first, int end, const Rows& captions) {
  double zoom = 1;
  int closer = 0, back = 0;  // steps
  if (first + 10 >= end) return zoom;
  for (int i = first + 2;; i += 6) {
    const Matcher matcher(pics, i, i + 6, captions);
    float best = kNoMatch;
    double scale = 1;
    bool lost = false;  // it moved further than was looked
    // From no zoom outwards: what fits equally well has not changed.
    for (const int step : {0, -1, 1, -2, 2, -3, 3, -4, 4, -5, 5, -6, 6}) {
      const double trial = 1 + 0.004 * step;
      for (const double dx : {-1.0, -0.5, 0.0, 0.5, 1.0}) {
        for (const double dy : {-1.0, -0.5, 0.0, 0.5, 1.0}) {
          const float error = matcher.error({trial, pics.w64 / 2.0, pics.h64 / 2.0, dx, dy}, best);
          if (error >= best) continue;
          best = error;
          scale = trial;
          lost = std::abs(dx) == 1 || std::abs(dy) == 1;
        }
      }
    }
    if (!lost) {
      zoom *= scale;
      closer += scale > 1;
      back += scale < 1;
    }
    if (i + 14 < end) continue;
    // A camera goes one way for a while. A head or a hand goes to and fro, or comes at once.
    const int most = std::max(closer, back), steps = (i - first) / 6 + 1;
    return most > 3 * std::min(closer, back) && 5 * most >= steps ? zoom : 1;
  }
}

bool has_moved(const Pics& pics, int before, int after) {
  const Matcher matcher(pics, before, after, {});
  const View still{1, pics.w64 / 2.0, pics.h64 / 2.0, 0, 0};
  const float unmoved = matcher.error(still);
  float least = unmoved;
  View best = still;
  const auto look = [&](double across, double down, double step) {
    const View middle = best;
    for (double dy = -down; dy <= down; dy += step) {
      for (double dx = -across; dx <= across; dx += step) {
        View view = middle;
        view.dx += dx;
        view.dy += dy;
        const float error = matcher.error(view, least);
        if (error >= least) continue;
        least = error;
        best = view;
      }
    }
  };
  look(16, 8, 2);
  look(1, 1, 1);
  look(0.5, 0.5, 0.5);
  return least < 0.7f * unmoved && least < kOther;
}

}  // namespace ovr::style
