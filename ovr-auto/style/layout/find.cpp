/*
 * Finds out which rows of a video are panels and which show footage, and for how long. Finder
 * first joins shots with similar plain rows to scenes, cuts each scene into bands from top to
 * bottom, and lets is_panel confirm the plain ones. Each scene then becomes a Seg with its rows
 * and footage boxes and, if it is long enough, a segment in the JSON. The queries on Layout at the
 * end read only the Segs, so they also work for scenes that the JSON leaves out.
 */
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <functional>
#include <utility>

#include "ovr-auto/style/cuts.h"
#include "ovr-auto/style/layout.h"
#include "ovr-auto/style/layout/panels.h"
#include "ovr-auto/style/numbers.h"
#include "ovr-core/json.h"

namespace ovr::layout {
namespace {

using style::Frames;
using style::Pics;
using style::Rows;
using style::two;

// Shorter shots join the scene before them; a scene that is still shorter gets no segment.
constexpr double kShortest = 0.3;  // seconds that an arrangement is worth a word

// Neighbouring shots with the same arrangement of rows.
class Scene {
 public:
  Scene(const Levels& levels, const Frames& frames, int rows)
      : frames_(frames), plain_(static_cast<std::size_t>(rows)) {
    for (int frame = frames.start; frame < frames.end; ++frame) {
      for (std::size_t row = 0; row < plain_.size(); ++row) {
        plain_[row] += levels.plain(frame, static_cast<int>(row));
      }
    }
  }
  // The next scene must begin where this one ends, as only the end is moved. Since the counts are
  // added, flat() then votes over the frames of both, and long shots weigh more.
  void append(const Scene& next) {
    frames_.end = next.frames_.end;
    std::ranges::transform(plain_, next.plain_, plain_.begin(), std::plus());
  }
  const Frames& frames() const { return frames_; }
  // The rows that are plain at least half of the time.
  std::vector<bool> flat() const {
    std::vector<bool> flat;
    for (const int count : plain_) flat.push_back(2 * count >= frames_.count());
    return flat;
  }

 private:
  Frames frames_;
  std::vector<int> plain_;  // for each row, the number of frames
};

// Both must have the same number of rows. Fewer than 8 in 100 may differ: of 64 rows, 5 may and 6
// may not.
bool nearly_same(const std::vector<bool>& a, const std::vector<bool>& b) {
  std::size_t different = 0;
  for (std::size_t i = 0; i < a.size(); ++i) different += a[i] != b[i];
  return different * 100 < 8 * a.size();
}

std::vector<Scene> scenes(const Pics& pics, const Levels& levels, std::span<const int> boundaries) {
  std::vector<Frames> shots;
  for (std::size_t i = 1; i < boundaries.size(); ++i) {
    // Equal boundaries would give a shot without frames, so they are passed over.
    if (boundaries[i - 1] < boundaries[i]) shots.push_back({boundaries[i - 1], boundaries[i]});
  }
  if (shots.empty()) shots.push_back({0, pics.n});
  std::vector<Scene> scenes;
  for (const Frames& shot : shots) {
    const Scene scene(levels, shot, pics.h64);
    // Compared with all that the last scene has gathered so far, not just with its last shot. The
    // first shot has nothing to join, however short it is.
    const bool joins = !scenes.empty() && (shot.count() / pics.fps < kShortest ||
                                           nearly_same(scenes.back().flat(), scene.flat()));
    if (joins) {
      scenes.back().append(scene);
    } else {
      scenes.push_back(scene);
    }
  }
  return scenes;
}

// Rows from one side of the picture to the other that are a panel, or show footage.
struct Band {
  Rows rows;
  bool flat = false;
};

// From the top down. Bands that are too thin belong to a neighbour.
std::vector<Band> bands(const std::vector<bool>& flat) {
  std::vector<Band> bands;
  // Joins a band to the one before if both are of one kind, so neighbours in the result differ in
  // kind.
  const auto add = [&](const Band& band) {
    if (!bands.empty() && bands.back().flat == band.flat) {
      bands.back().rows.end = band.rows.end;
    } else {
      bands.push_back(band);
    }
  };
  const auto height = static_cast<int>(flat.size());
  for (int row = 0; row < height; ++row) {
    add({{row, row + 1}, flat[static_cast<std::size_t>(row)]});
  }
  // Three hundredths of the height, rounded up, but at least 2 rows: 2 of 64, and 3 of 100.
  const int thinnest = std::max((3 * height + 99) / 100, 2);
  while (bands.size() > 1) {
    const auto thin =
        std::ranges::min_element(bands, {}, [](const Band& band) { return band.rows.count(); });
    if (thin->rows.count() >= thinnest) break;
    // Neighbours differ in kind, so taking the neighbour's kind turns the band over and it merges
    // with what is around it. Each round leaves fewer bands, so the loop ends.
    thin->flat = thin == bands.begin() ? thin[1].flat : thin[-1].flat;
    // The old bands are moved out first because add() fills the same vector again; `thin` must not
    // be used after this.
    for (const Band& band : std::exchange(bands, {})) add(band);
  }
  return bands;
}

// The columns of footage that are not just the panel beside it going on.
std::pair<int, int> sides(const Pics& pics, const Levels& levels, const Frames& frames,
                          const Rows& footage, const Rows& panel) {
  // For each column, how many of the tested pixels have nearly the grey of the panel in the same
  // frame. Every second frame is enough for this.
  std::vector<int> like_panel(static_cast<std::size_t>(pics.w64));
  int tested = 0;
  for (int frame = frames.start; frame < frames.end; frame += 2) {
    const auto level = static_cast<float>(levels.of(frame, panel));
    const auto grey = pics.grey(frame);
    for (int row = footage.first; row < footage.end; ++row) {
      const std::uint8_t* const values = grey.data() + std::ptrdiff_t{row} * pics.w64;
      for (std::size_t column = 0; column < like_panel.size(); ++column) {
        like_panel[column] += std::abs(values[column] - level) <= 6;
      }
    }
    tested += footage.count();
  }
  // A column shows footage if less than 70 in 100 of its pixels look like the panel. The wide
  // factors keep the products from overflowing in long scenes.
  const auto shows = [&](int count) { return 10LL * count < 7LL * tested; };
  const auto left = std::ranges::find_if(like_panel, shows);
  // Footage that looks like the panel everywhere has no sides to be found, so it keeps the whole
  // width.
  if (left == like_panel.end()) return {0, pics.w64};
  // The base of a reverse iterator is the place after the column found, so the end is exclusive:
  // footage in columns 8 to 55 gives 8 and 56.
  const auto right = std::find_if(like_panel.rbegin(), like_panel.rend(), shows).base();
  return {static_cast<int>(left - like_panel.begin()),
          static_cast<int>(right - like_panel.begin())};
}

// The seconds at which the footage in a box is cut.
Json cuts_in(const Pics& pics, const Frames& frames, const Seg::Box& box) {
  // The first frame has no frame before it in this scene. Its zero keeps the index of a jump equal
  // to the distance from the start, which the sum with `frames.start` below relies on.
  std::vector<double> jumps{0};
  const int width = box.right - box.left;
  for (int frame = frames.start + 1; frame < frames.end; ++frame) {
    const auto before = pics.grey(frame - 1), after = pics.grey(frame);
    int sum = 0;
    for (int row = box.top; row < box.bottom; ++row) {
      const auto first = static_cast<std::size_t>(row * pics.w64 + box.left);
      for (std::size_t i = first; i < first + static_cast<std::size_t>(width); ++i) {
        sum += std::abs(after[i] - before[i]);
      }
    }
    // The mean change per pixel, so that small and large boxes are measured alike; the limit
    // avoids dividing by zero for an empty box.
    jumps.push_back(sum / std::max(1.0 * width * (box.bottom - box.top), 1.0));
  }
  Json times = Json::array();
  for (const int cut : style::detect_cuts(jumps)) {
    times.push_back(two(pics.seconds(frames.start + cut)));
  }
  return times;
}

class Finder {
 public:
  // All the work is done here, and `pics` is kept by reference. The palette and `graphics_` are
  // filled by add(), so they are read only after the loop.
  Finder(const Pics& pics, std::span<const int> boundaries) : pics_(pics), levels_(pics) {
    Json segments = Json::array();
    for (const Scene& scene : scenes(pics, levels_, boundaries)) {
      const Frames& frames = scene.frames();
      // Runs for short scenes as well, as their Segs keep the frames covered for seg_at() and
      // their panels count for the palette.
      Json regions = add(frames, panels_and_footage(scene));
      if (frames.count() / pics.fps < kShortest) continue;
      segments.push_back({{"start", two(pics.seconds(frames.start))},
                          {"end", two(pics.seconds(frames.end))},
                          {"regions", std::move(regions)}});
    }
    Json panels = Json::array();
    for (const auto& [colour, seconds, share] : palette_.sorted()) {
      if (share >= kSeldom) panels.push_back(hex(colour));
    }
    layout_.json = {{"segments", std::move(segments)},
                    {"graphics", graphics_},
                    {"palette", {{"panels", std::move(panels)}, {"text", Json::array()}}},
                    {"sure", graphics_ ? 0.7 : 0.6}};
  }
  // Moves the result out, so it can be taken once.
  Layout take() { return std::move(layout_); }

 private:
  std::vector<Band> panels_and_footage(const Scene& scene) const {
    std::vector<bool> panel;
    for (const auto& [rows, flat] : bands(scene.flat())) {
      // A plain band that is_panel rejects, such as an even wall, turns into footage here.
      const bool is = flat && is_panel(pics_, levels_, scene.frames(), rows);
      panel.insert(panel.end(), static_cast<std::size_t>(rows.count()), is);
    }
    // Divided anew, because rejected bands now merge with the footage beside them.
    return bands(panel);
  }

  // Answers the regions.
  Json add(const Frames& frames, const std::vector<Band>& bands) {
    Seg& seg = layout_.segs.emplace_back(Seg{.start = frames.start, .end = frames.end});
    Json regions = Json::array();
    for (std::size_t i = 0; i < bands.size(); ++i) {
      const auto& [rows, flat] = bands[i];
      // One value for each row of the picture, since the bands follow each other without gaps;
      // where_change() uses the row as index.
      seg.flat.insert(seg.flat.end(), static_cast<std::size_t>(rows.count()), flat);
      const double height = two(1.0 * rows.count() / pics_.h64);
      Json& region = regions.emplace_back(Json{{"y", two(1.0 * rows.first / pics_.h64)},
                                               {"h", height},
                                               {"kind", flat ? "flat" : "footage"},
                                               {"share", height}});
      if (!flat) {
        // A neighbour of footage is always a panel.
        const Band* const panel = i > 0 ? &bands[i - 1] : bands.size() > 1 ? &bands[1] : nullptr;
        seg.boxes.push_back(add_footage(region, frames, rows, panel));
      } else if (bands.size() > 1 || frames.count() / pics_.fps >= 1) {
        region.update(describe_panel(pics_, levels_, frames, rows, palette_));
        // A panel that fills the whole picture is no sign of graphics; it takes another band
        // beside it.
        graphics_ = graphics_ || bands.size() > 1;
      }
    }
    return regions;
  }

  Seg::Box add_footage(Json& region, const Frames& frames, const Rows& rows, const Band* panel) {
    const int width = pics_.w64;
    // Without a panel there is no grey to compare with, and the footage has the whole width.
    const auto [left, right] =
        panel ? sides(pics_, levels_, frames, rows, panel->rows) : std::pair{0, width};
    const Seg::Box box{rows.first, rows.end, left, right};
    region["box"] = {{"x", two(1.0 * left / width)},
                     {"y", region["y"]},
                     {"w", two(1.0 * (right - left) / width)},
                     {"h", region["h"]}};
    region["inset"] = left > 0 || right < width || rows.count() < pics_.h64;
    region["cuts"] = cuts_in(pics_, frames, box);
    return box;
  }

  const Pics& pics_;
  Levels levels_;
  Palette palette_;  // of the panels of the whole video
  bool graphics_ = false;
  Layout layout_;
};

// The end of a Seg belongs to the next one. The pointer leads into `segs` and is good only as long
// as that is not changed.
const Seg* seg_at(const std::vector<Seg>& segs, int frame) {
  const auto found = std::ranges::find_if(
      segs, [&](const Seg& seg) { return seg.start <= frame && frame < seg.end; });
  return found == segs.end() ? nullptr : &*found;
}

bool has_panel(const Seg& seg) { return std::ranges::find(seg.flat, true) != seg.flat.end(); }

bool in_box(const Seg& seg, int row, int column) {
  return std::ranges::any_of(seg.boxes, [&](const Seg::Box& box) {
    return box.top <= row && row < box.bottom && box.left <= column && column < box.right;
  });
}

}  // namespace

// A single frame has no change to measure, so the layout stays empty.
Layout find(const Pics& pics, std::span<const int> boundaries) {
  if (pics.n < 2) return {};
  return Finder(pics, boundaries).take();
}

std::optional<std::string> Layout::where_change(const Pics& pics, int a, int b) const {
  // `b` may be the end of the video, which is one past the last frame.
  const int last = std::min(b, pics.n - 1);
  const Seg* const seg = seg_at(segs, last);
  // The arrangement after the change decides. Without both a panel and footage there is nothing to
  // tell apart.
  if (!seg || !has_panel(*seg) || seg->boxes.empty()) return {};
  struct Mean {
    double sum = 0;
    int count = 0;
    void add(int value) { sum += value, ++count; }
    double value() const { return sum / std::max(count, 1); }
  } panel, footage;
  const auto before = pics.grey(a), after = pics.grey(last);
  for (int row = 0; row < pics.h64; ++row) {
    const bool flat = seg->flat[static_cast<std::size_t>(row)];
    for (int column = 0; column < pics.w64; ++column) {
      const auto i = static_cast<std::size_t>(row * pics.w64 + column);
      const int change = std::abs(after[i] - before[i]);
      if (flat) {
        panel.add(change);
      } else if (in_box(*seg, row, column)) {
        // Pixels beside the box in a row of footage count for neither side.
        footage.add(change);
      }
    }
  }
  const double p = panel.value(), f = footage.value();
  // One side must change more than three times as much as the other, which must be nearly still. A
  // mean of 10 on the panels and 2 in the footage gives "graphics"; 1 and 12 give "footage". If
  // both are still, the answer is "both".
  if (f < 6 && p > 3 * f) return "graphics";
  if (p < 3 && f > 3 * std::max(p, 1.0)) return "footage";
  return "both";
}

std::optional<std::vector<bool>> Layout::footage_cells(const Pics& pics, int frame) const {
  const Seg* const seg = seg_at(segs, frame);
  if (!seg || !has_panel(*seg)) return {};
  std::vector<bool> cells;
  for (int row = 0; row < pics.h16; ++row) {
    for (int column = 0; column < pics.w16; ++column) {
      // A cell counts by its middle, turned into a place in the grey picture: with 16 cells for 64
      // columns, cell 3 is looked up at 7 * 64 / 32 = 14.
      cells.push_back(in_box(*seg, (2 * row + 1) * pics.h64 / (2 * pics.h16),
                             (2 * column + 1) * pics.w64 / (2 * pics.w16)));
    }
  }
  return cells;
}

}  // namespace ovr::layout
