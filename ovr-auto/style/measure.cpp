#include "ovr-auto/style/measure.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "ovr-auto/style/cuts.h"
#include "ovr-auto/style/layout.h"
#include "ovr-auto/style/numbers.h"
#include "ovr-auto/style/texts.h"
#include "ovr-auto/style/zooms.h"
#include "ovr-core/numbers.h"
#include "ovr-core/parallel.h"

namespace ovr::style {
namespace {

constexpr std::size_t kMostShots = 40;  // that get a picture

// What was found, in frames; the sheet is made from it.
struct Found {
  const Pics& pics;
  std::vector<double> diffs;
  std::vector<Frames> titles;
  std::vector<Trans> transitions;
  std::vector<int> cuts;  // hard ones
  Caps captions;
  std::vector<int> boundaries;  // the first frames of shots, and the number of frames
  std::vector<Frames> shots;
  layout::Layout layout;
};

Found find_all(const Pics& pics) {
  Found found{pics, diffs(pics), detect_titles(pics)};
  const auto cuts = find_cuts(pics, found.diffs);
  found.transitions = detect_transitions(pics, found.diffs, cuts);
  found.cuts = hard_cuts(cuts, found.transitions);
  found.captions = detect_captions(pics, found.cuts, found.titles);

  auto& boundaries = found.boundaries;
  boundaries = found.cuts;
  boundaries.insert(boundaries.end(), {0, pics.n});
  for (const Trans& one : found.transitions) boundaries.push_back((one.start + one.end) / 2);
  std::ranges::sort(boundaries);
  boundaries.erase(std::ranges::unique(boundaries).begin(), boundaries.end());
  for (std::size_t i = 1; i < boundaries.size(); ++i) {
    found.shots.push_back({boundaries[i - 1], boundaries[i]});
  }
  found.layout = layout::find(pics, boundaries);
  return found;
}

// The rows of a picture that captions may stand in.
Rows caption_rows(const Caps& captions, int height) {
  if (!captions.band || !captions.found) return {};
  const auto [top, bottom] = *captions.band;
  const int rows = Pics::kGridH;
  return {std::max(top * height / rows - 1, 0), ((bottom + 1) * height + rows - 1) / rows + 1};
}

double median_jump_before(const Found& found, int cut) {
  const auto begin = found.diffs.begin();
  return median(std::vector<double>(begin + std::max(cut - 8, 1), begin + cut));
}

Sheet::Cut cut_at(const Found& found, int cut, const Rows& captions) {
  const Pics& pics = found.pics;
  const double jump = found.diffs[static_cast<std::size_t>(cut)];
  const double usual = std::max(median_jump_before(found, cut), 0.5);
  Sheet::Cut one{.t = pics.seconds(cut), .sure = std::min(jump / usual / 40 + 0.6, 0.95)};
  one.where = found.layout.where_change(pics, cut - 1, cut);
  const bool beside_title = in_title(found.titles, cut) || in_title(found.titles, cut - 1);
  if (cut <= 1 || cut + 2 >= pics.n || beside_title) return one;
  if (const auto punch = punch_at(pics, cut, captions)) {
    one.punch = punch->scale;
    one.punch_sure = std::min(0.4 + 0.6 * punch->sure, 0.9);
  }
  return one;
}

Sheet::Pace pace(const Found& found, const Rows& captions) {
  const Pics& pics = found.pics;
  Sheet::Pace pace;
  for (const Frames& shot : found.shots) pace.shots.push_back(pics.seconds(shot.end - shot.start));
  if (found.shots.size() > 1) pace.first_cut = pics.seconds(found.boundaries[1]);

  const double windows = std::max(std::ceil(pics.n / pics.fps / 5), 1.0);
  pace.cuts_per_5s.resize(static_cast<std::size_t>(windows));
  for (std::size_t i = 1; i < found.shots.size(); ++i) {
    const auto window = static_cast<std::size_t>(pics.seconds(found.boundaries[i]) / 5);
    ++pace.cuts_per_5s[std::min(window, pace.cuts_per_5s.size() - 1)];
  }

  pace.cuts.resize(found.cuts.size());
  in_parallel(found.cuts.size(),
              [&](std::size_t i) { pace.cuts[i] = cut_at(found, found.cuts[i], captions); });

  for (const Trans& one : found.transitions) {
    pace.transitions.push_back(
        {.t = pics.seconds(one.start),
         .end = pics.seconds(one.end),
         .sure = one.kind == "fade" ? 0.7 : 0.6,
         .kind = one.kind,
         .dir = one.dir,
         .where = found.layout.where_change(pics, std::max(one.start - 1, 0),
                                            std::min(one.end + 1, pics.n - 1))});
  }
  return pace;
}

double punch_in_share(std::span<const Sheet::Cut> cuts) {
  const auto punches = std::ranges::count_if(cuts, [](const Sheet::Cut& cut) {
    return cut.punch && std::abs(std::log(*cut.punch)) > std::log(1.1);
  });
  return cuts.empty() ? 0 : static_cast<double>(punches) / static_cast<double>(cuts.size());
}

std::vector<Sheet::Zoom> slow_zooms(const Found& found, const Rows& captions) {
  const Pics& pics = found.pics;
  std::vector<Frames> shots;
  for (const Frames& shot : found.shots) {
    const bool plain = std::ranges::any_of(found.titles, [&](const Frames& title) {
      return title.start < shot.end && shot.start < title.end;
    });
    if (!plain && shot.end - shot.start >= std::floor(1.5 * pics.fps)) shots.push_back(shot);
  }
  std::vector<double> scales(shots.size());
  in_parallel(shots.size(), [&](std::size_t i) {
    scales[i] = shot_zoom(pics, shots[i].start, shots[i].end, captions);
  });
  std::vector<Sheet::Zoom> zooms;
  for (std::size_t i = 0; i < shots.size(); ++i) {
    if (std::abs(scales[i] - 1) < 0.08) continue;
    zooms.push_back({pics.seconds(shots[i].start), pics.seconds(shots[i].end), scales[i], 0.6});
  }
  return zooms;
}

Sheet::Captions captions(const Found& found) {
  const Caps& caps = found.captions;
  if (!caps.band) return {.sure = std::max(caps.sure, 0.5)};
  return {.band = Sheet::Captions::Found{.present = caps.found,
                                         .share = caps.coverage,
                                         .y = caps.centre,
                                         .height = caps.height,
                                         .width = caps.width,
                                         .lines = caps.lines,
                                         .median_on_screen = caps.seconds,
                                         .changes = static_cast<int>(caps.changes.size())},
          .sure = caps.sure};
}

std::vector<Sheet::Title> titles(const Found& found) {
  const Pics& pics = found.pics;
  std::vector<Sheet::Title> titles;
  for (const Frames& title : found.titles) {
    const auto cells = pics.cells((title.start + title.end) / 2);
    const auto middle = [&](std::uint8_t Pixel::*channel) {
      std::vector<std::uint8_t> values;
      for (const Pixel& cell : cells) values.push_back(cell.*channel);
      return static_cast<std::uint8_t>(std::lround(median(std::move(values))));
    };
    titles.push_back({.start = pics.seconds(title.start),
                      .end = pics.seconds(title.end),
                      .sure = 0.8,
                      .colour = {middle(&Pixel::r), middle(&Pixel::g), middle(&Pixel::b)}});
  }
  return titles;
}

// The pixels of a frame that belong to footage; nothing when panels fill it.
std::optional<std::vector<Pixel>> footage_pixels(const Found& found, int frame,
                                                 const Rows& captions) {
  const auto cells = found.pics.cells(frame);
  const auto footage = found.layout.footage_cells(found.pics, frame);
  std::vector<Pixel> pixels;
  for (std::size_t i = 0; i < cells.size(); ++i) {
    const int row = static_cast<int>(i) / found.pics.w16;
    if (!captions.has(row) && (!footage || (*footage)[i])) pixels.push_back(cells[i]);
  }
  if (footage && pixels.empty()) return {};
  return pixels;
}

bool is_black(std::span<const Pixel> pixels) {
  double sum = 0;
  for (const auto& [r, g, b] : pixels) sum += 0.2126 * r + 0.7152 * g + 0.0722 * b;
  return sum / 255 < 0.06 * static_cast<double>(pixels.size()) || pixels.empty();
}

Sheet::Colour colour(const Found& found) {
  const Rows captions = caption_rows(found.captions, found.pics.h16);
  std::vector<Pixel> all;
  int counted = 0, black = 0;
  for (int frame = 0; frame < found.pics.n; frame += 2) {
    if (in_title(found.titles, frame)) continue;
    const auto pixels = footage_pixels(found, frame, captions);
    if (!pixels) continue;
    ++counted;
    if (is_black(*pixels)) {
      ++black;
    } else {
      all.insert(all.end(), pixels->begin(), pixels->end());
    }
  }
  // A video of titles, panels or black alone has their colours.
  const bool footage = !all.empty();
  for (int frame = 0; !footage && frame < found.pics.n; frame += 2) {
    const auto cells = found.pics.cells(frame);
    all.insert(all.end(), cells.begin(), cells.end());
  }
  Sheet::Colour colour{.look = look_summary(all), .sure = 0.7, .stats = colour_stats(all)};
  colour.mono = is_grey(colour.stats);
  colour.black_share = static_cast<double>(black) / std::max(counted, 1);
  return colour;
}

std::vector<KeyFrame> key_frames(const Found& found) {
  std::vector<KeyFrame> all;
  const auto add = [&](int frame, const char* kind, std::size_t number, const char* end,
                       const std::string& why) {
    char name[40];
    std::snprintf(name, sizeof name, "%s-%02zu%s", kind, number, end);
    all.push_back({std::clamp(frame, 0, found.pics.n - 1), name, why});
  };
  const std::size_t shots = found.shots.size(), chosen = std::min(shots, kMostShots);
  for (std::size_t i = 0; i < chosen; ++i) {
    const std::size_t shot = i * shots / chosen;
    const auto [start, end] = found.shots[shot];
    add((start + end) / 2, "shot", shot + 1, "", "shot " + std::to_string(shot + 1) + " middle");
  }
  for (std::size_t i = 0; i < found.transitions.size(); ++i) {
    const Trans& one = found.transitions[i];
    const std::string what = one.kind + " " + std::to_string(i + 1);
    add(one.start - 1, "trans", i + 1, "-a", "before " + what);
    add(one.end + 1, "trans", i + 1, "-b", "after " + what);
  }
  for (std::size_t i = 0; i < found.titles.size(); ++i) {
    const auto [start, end] = found.titles[i];
    add((start + end) / 2, "title", i + 1, "", "title card " + std::to_string(i + 1));
  }
  return all;
}

}  // namespace

Measured measure(const Pics& pics, const Sound* sound, const VideoInfo& video) {
  const Found found = find_all(pics);
  const Rows rows = caption_rows(found.captions, pics.h64);
  Sheet sheet;
  sheet.video = video;
  sheet.analysed_seconds = pics.seconds(pics.n);
  sheet.analysed_fps = pics.fps;
  sheet.pace = pace(found, rows);
  sheet.punch_in_share = punch_in_share(sheet.pace.cuts);
  sheet.zooms = slow_zooms(found, rows);
  sheet.captions = captions(found);
  sheet.titles = titles(found);
  sheet.layout = found.layout.json;
  sheet.colour = colour(found);
  if (sound) {
    std::vector<double> cuts;  // also the middles of transitions
    for (std::size_t i = 1; i < found.shots.size(); ++i) {
      cuts.push_back(pics.seconds(found.boundaries[i]));
    }
    sheet.sound = measure_sound(*sound, cuts);
  }
  return {std::move(sheet), key_frames(found)};
}

}  // namespace ovr::style
