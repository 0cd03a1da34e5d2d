#include "ovr-auto/style/layout/panels.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "ovr-auto/style/layout/blocks.h"
#include "ovr-auto/style/numbers.h"
#include "ovr-core/json.h"

namespace ovr::layout {
namespace {

constexpr std::size_t kMostTimes = 30;
constexpr double kBlack = 8, kWhite = 250;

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

// The same for a single frame; nothing when no row of it is plain.
std::optional<bool> is_panel_at(const style::Pics& pics, const Levels& levels, int frame,
                                const style::Rows& rows) {
  std::vector<double> greys;  // of the rows
  double off = 0;             // how far their pixels are from them
  int count = 0;
  const auto width = static_cast<std::size_t>(pics.w64);
  for (int row = rows.first; row < rows.end; ++row) {
    if (!levels.plain(frame, row)) continue;
    greys.push_back(levels.of(frame, row));
    for (const int value : pics.grey(frame).subspan(static_cast<std::size_t>(row) * width, width)) {
      const double distance = std::abs(value - greys.back());
      if (distance > 6) continue;  // text and pictures on it
      off += distance;
      ++count;
    }
  }
  if (greys.empty()) return {};
  return style::quantile(greys, 0.9) - style::quantile(greys, 0.1) <= 3 && off <= 0.8 * count;
}

// Whether the rows have one grey from side to side where they meet the rest of the picture.
bool has_straight_edges(const style::Pics& pics, const Levels& levels, int frame,
                        const style::Rows& rows) {
  const double level = levels.of(frame, rows);
  const auto width = static_cast<std::size_t>(pics.w64);
  const auto is_whole = [&](int row) {
    const auto values = pics.grey(frame).subspan(static_cast<std::size_t>(row) * width, width);
    const auto alike =
        std::ranges::count_if(values, [&](int value) { return std::abs(value - level) <= 6; });
    return 100 * alike >= 95 * std::ssize(values);
  };
  // The outermost row may be a mixture.
  return (rows.first == 0 || is_whole(rows.first + 1)) &&
         (rows.end == pics.h64 || is_whole(rows.end - 2));
}

}  // namespace

bool is_panel(const style::Pics& pics, const Levels& levels, const style::Frames& frames,
              const style::Rows& rows) {
  constexpr int kStep = 5;
  int votes = 0;
  for (int frame = frames.start; frame < frames.end; frame += kStep) {
    auto vote = is_panel_at(pics, levels, frame, rows);
    // Footage has parts that are black or white all over, too.
    const double level = levels.of(frame, rows);
    if (vote && (level < kBlack || level > kWhite))
      vote = *vote && has_straight_edges(pics, levels, frame, rows);
    if (vote) votes += *vote ? 1 : -1;
  }
  return votes >= 0;
}

Json describe_panel(const style::Pics& pics, const Levels& levels, const style::Frames& frames,
                    const style::Rows& rows, Palette& video) {
  std::vector<double> greys;
  for (int frame = frames.start; frame < frames.end; ++frame) {
    greys.push_back(levels.of(frame, rows));
  }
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
