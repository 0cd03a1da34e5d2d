#include "ovr-auto/style/layout/panels.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "ovr-auto/style/layout/blocks.h"
#include "ovr-auto/style/numbers.h"
#include "ovr-core/json.h"

namespace ovr::layout {
namespace {

constexpr std::size_t kMostTimes = 30;
constexpr double kAlike = 6;  // how far greys of one colour lie apart at most
constexpr double kDark = 24, kLight = 240;

std::vector<double> greys_of(const Levels& levels, const style::Frames& frames,
                             const style::Rows& rows) {
  std::vector<double> greys;
  for (int frame = frames.start; frame < frames.end; ++frame) {
    greys.push_back(levels.of(frame, rows));
  }
  return greys;
}

// The stretches in which the rows keep their grey.
std::vector<style::Frames> steady(const std::vector<double>& greys, int first, double fps) {
  std::vector<style::Frames> all;
  const auto count = static_cast<int>(greys.size());
  for (int start = 0, end = 1; end <= count; ++end) {
    const auto next = greys.begin() + end;
    if (end < count && std::abs(next[0] - next[-1]) <= 2) continue;
    if ((end - start) / fps >= 0.3) all.push_back({first + start, first + end});
    start = end;
  }
  return all;
}

Rgb colour_of(const style::Pics& pics, const style::Frames& panel, const style::Rows& rows) {
  std::vector<Rgb> colours;
  for (const int tenths : {1, 3, 5, 7, 9}) {
    colours.push_back(region_rgb(pics, panel.start + panel.count() * tenths / 10, rows));
  }
  return median(colours);
}

struct Change {
  double time = 0, length = 0;  // seconds
};

Json changes_json(const std::vector<Change>& changes) {
  std::vector<double> times, gaps, lengths;
  for (const Change& change : changes) {
    if (!lengths.empty()) gaps.push_back(change.time - changes[lengths.size() - 1].time);
    lengths.push_back(change.length);
    if (times.size() < kMostTimes) times.push_back(style::two(change.time));
  }
  const auto middle = [](const std::vector<double>& values) {
    return values.empty() ? Json() : Json(style::two(style::median(values)));
  };
  return {{"count", changes.size()},
          {"times", times},
          {"every", middle(gaps)},
          {"dissolve", middle(lengths)},
          {"sure", 0.7}};
}

// Whether a drawing has one grey there in a frame; nothing when no row of it is plain. Light falls
// off on the most even wall, and noise is left of it.
std::optional<bool> is_even(const style::Pics& pics, const Levels& levels, int frame,
                            const style::Rows& rows) {
  std::array<int, 257> counts{};  // of the pixels of each grey
  int all = 0;
  const auto width = static_cast<std::size_t>(pics.w64);
  const double level = levels.of(frame, rows);
  for (int row = rows.first; row < rows.end; ++row) {
    // The outermost row may be a mixture.
    const bool outermost =
        (row == rows.first && row > 0) || (row + 1 == rows.end && row + 1 < pics.h64);
    if (!levels.plain(frame, row) || (outermost && rows.count() > 2)) continue;
    for (const auto value :
         pics.grey(frame).subspan(static_cast<std::size_t>(row) * width, width)) {
      if (std::abs(value - level) > kAlike) continue;  // text and pictures on it
      ++counts[value];
      ++all;
    }
  }
  if (all == 0) return {};
  // A grey between two is now the one, now the other.
  int most = 0;
  for (std::size_t i = 1; i < counts.size(); ++i) most = std::max(most, counts[i - 1] + counts[i]);
  return 100 * most >= 85 * all;
}

// Whether the rows reach from side to side and end at one height where they meet the rest of the
// picture, but for what rises from there.
bool has_straight_edges(const style::Pics& pics, const Levels& levels, int frame,
                        const style::Rows& rows) {
  constexpr int kAround = 3;  // rows on each side of an edge
  const double level = levels.of(frame, rows);
  const auto grey = pics.grey(frame);
  const auto is_alike = [&](int row, int column) {
    return std::abs(grey[static_cast<std::size_t>(row * pics.w64 + column)] - level) <= kAlike;
  };
  const auto is_whole = [&](int row) {
    int alike = 0;
    for (int column = 0; column < pics.w64; ++column) alike += is_alike(row, column);
    return 100 * alike >= 95 * pics.w64;
  };
  // Takes the last row inside, and the way out.
  const auto is_straight = [&](int last, int out) {
    // Behind a line of text it goes on.
    for (int i = kAround; i <= pics.h64 / 6; ++i) {
      const int row = last + i * out;
      if (row >= 0 && row < pics.h64 && is_whole(row)) return true;
    }
    std::array<int, 2 * kAround + 1> ends{};  // how many columns end at each row
    for (int column = 0; column < pics.w64; ++column) {
      for (std::size_t i = 0; i < ends.size(); ++i) {
        const int row = last + (static_cast<int>(i) - kAround) * out;
        if (row < 0 || row >= pics.h64 || is_alike(row, column)) continue;
        ++ends[i];
        break;
      }
    }
    // What rises higher ends at the first of them.
    int all = ends[1], most = ends[1];
    for (std::size_t i = 2; i < ends.size(); ++i) {
      all += ends[i];
      most = std::max(most, ends[i - 1] + ends[i]);
    }
    return 4 * all >= pics.w64 && 10 * most >= 9 * all;
  };
  const int middle = (rows.first + rows.end) / 2;
  return is_alike(middle, 0) && is_alike(middle, pics.w64 - 1) &&
         (rows.first == 0 || is_straight(rows.first, -1)) &&
         (rows.end == pics.h64 || is_straight(rows.end - 1, 1));
}

}  // namespace

bool is_panel(const style::Pics& pics, const Levels& levels, const style::Frames& frames,
              const style::Rows& rows) {
  constexpr int kStep = 5;
  // A film that fades in from white has other greys in each frame.
  if (steady(greys_of(levels, frames, rows), frames.start, pics.fps).empty()) return false;
  int votes = 0;
  for (int frame = frames.start; frame < frames.end; frame += kStep) {
    const auto even = is_even(pics, levels, frame, rows);
    if (!even) continue;
    // Night and burnt-out light are as even in footage, too.
    const double level = levels.of(frame, rows);
    const bool is = *even && ((level >= kDark && level <= kLight) ||
                              has_straight_edges(pics, levels, frame, rows));
    votes += is ? 1 : -1;
  }
  return votes >= 0;
}

Json describe_panel(const style::Pics& pics, const Levels& levels, const style::Frames& frames,
                    const style::Rows& rows, Palette& video) {
  const auto greys = greys_of(levels, frames, rows);
  const auto grey = [&](int frame) {
    return greys[static_cast<std::size_t>(frame - frames.start)];
  };

  const auto panels = steady(greys, frames.start, pics.fps);
  std::vector<Rgb> colours;
  std::vector<Change> changes;
  Palette palette;
  for (const style::Frames& panel : panels) {
    const Rgb colour = colour_of(pics, panel, rows);
    palette.add(colour, panel.count() / pics.fps);
    if (!colours.empty()) {
      const style::Frames& before = panels[colours.size() - 1];
      if (distance(colours.back(), colour) > 25 ||
          std::abs(grey(before.end - 1) - grey(panel.start)) > 12) {
        changes.push_back(
            {(before.end + panel.start) / 2.0 / pics.fps, (panel.start - before.end) / pics.fps});
      }
    }
    colours.push_back(colour);
  }

  Json shares = Json::array();
  for (const auto& [colour, seconds, share] : palette.sorted()) {
    video.add(colour, seconds);
    if (share >= kSeldom) shares.push_back({{"hex", hex(colour)}, {"share", style::two(share)}});
  }
  return {{"colours", std::move(shares)},
          {"changes", changes_json(changes)},
          {"text", describe_texts(pics, levels, panels, rows)}};
}

}  // namespace ovr::layout
