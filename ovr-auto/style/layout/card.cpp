/*
 * Moves the expected edges of a card to where the pictures show them, by walking over the panel
 * until a pixel differs from its colour. A Look measures one picture while it is built: the sides
 * first, then top and bottom at columns that depend on the sides, then the corners. refine_card
 * gathers the measures of all Looks and writes the medians into the region, top and sides each
 * only if at least half of the pictures showed them. Without pictures, or without panel above or
 * below the card, the region stays as it was.
 */
#include "ovr-auto/style/layout/card.h"

#include <cmath>
#include <numbers>
#include <optional>
#include <vector>

#include "ovr-auto/style/layout/regions.h"
#include "ovr-auto/style/numbers.h"

namespace ovr::layout {
namespace {

using style::number_in;
using style::two;

constexpr double kMargin = 10;   // pixels that a panel needs to be looked at
constexpr double kReach = 0.08;  // how far from its expected place an edge is looked for

// Where a card is expected, in pixels.
struct Box {
  double top = 0, bottom = 0, left = 0, right = 0;
};

// A corner, and the way to the middle of the card.
struct Corner {
  // An edge that was not found stays empty, and probe() then passes over the corner.
  std::optional<int> column, row;
  int right = 1, down = 1;
};

// What one picture shows of a card. All edges are pixels that belong to it.
class Look {
 public:
  Look(const Picture& picture, const Box& box)
      : picture_(picture), box_(box), panel_(panel_colour()) {
    const int width = picture.width, middle = whole((box.top + box.bottom) / 2);
    // The sides are looked for only in the outer fifths, at half the height of the card, where its
    // corners don't matter.
    const int fifth = width / 5;
    // Where it touches the side of the picture, the card has no edge.
    const auto from_left = steps_to_card(1, middle, 1, 0, fifth - 1);
    const auto from_right = steps_to_card(width - 2, middle, -1, 0, fifth - 1);
    // The walk began at column 1, so 12 steps mean that column 13 is the first of the card. No hit
    // and a hit at once both leave the side empty.
    if (from_left.value_or(0) > 0) left = 1 + *from_left;
    if (from_right.value_or(0) > 0) right = width - 2 - *from_right;
    int near = fifth, far = width - fifth;
    if (left && right) {
      // A fifth of the way in, the top and bottom edges are straight even if the corners are
      // round. With edges at 100 and 599 the columns are 199 and 500.
      near = *left + (*right - *left) / 5;
      far = *right - (*right - *left) / 5;
    }
    const auto top_near = top_at(near), top_far = top_at(far);
    if (top_near && top_far) {
      // Rows count downwards, so the larger one is the lower one: something that rises above the
      // card at one side does not lift its top.
      top = std::max(*top_near, *top_far);
      middle_top = top_at(whole((box.left + box.right) / 2));
    }
    for (const Corner& corner :
         {Corner{left, top_near, 1, 1}, Corner{right, top_far, -1, 1},
          Corner{left, bottom_at(near), 1, -1}, Corner{right, bottom_at(far), -1, -1}}) {
      // Each walk starts at the corner of the square around the card and goes diagonally inwards,
      // so a square corner is met at once and a round one later.
      probe(corner);
    }
  }

  std::optional<int> left, right, top, middle_top;
  int probes = 0;          // corners that were looked at
  std::vector<int> steps;  // from each of them to the card

 private:
  static int whole(double value) { return static_cast<int>(std::floor(value)); }

  // Beside the card the panel may have another colour in each picture.
  Rgb panel_colour() const {
    const double below = picture_.height - box_.bottom;
    // Above the card if there is room, else below it, and at some distance from the edge, which is
    // only roughly known. With the top at 200 these are rows 100 to 179.
    const int first = whole(box_.top > kMargin ? 0.5 * box_.top : box_.bottom + 0.1 * below);
    const int end = whole(box_.top > kMargin ? 0.9 * box_.top : box_.bottom + 0.5 * below);
    std::vector<Rgb> colours;
    for (int row = first; row < end; ++row) colours.push_back(rgb(picture_.at(1, row)));
    return median(colours);
  }
  bool differs(int column, int row) const {
    return distance(rgb(picture_.at(column, row)), panel_) > 40;
  }

  // How many steps lead from a place to the first pixel that is not the panel's.
  std::optional<int> steps_to_card(int column, int row, int right, int down, int most) const {
    // The starting place counts as step 0, so an answer is less than `most`. Places left of or
    // above the picture use up a step without being read.
    for (int step = 0; step < most; ++step, column += right, row += down) {
      if (column >= 0 && row >= 0 && differs(column, row)) return step;
    }
    return {};
  }

  std::optional<int> top_at(int column) const {
    if (box_.top <= kMargin) return {};
    const double around = kReach * picture_.height;
    // The walk goes down from outside the card. In a picture of 1000 rows with the top expected at
    // 300, it covers rows 220 to 379.
    const int first = whole(std::max(box_.top - around, 0.0));
    const int end = whole(std::min<double>(picture_.height, box_.top + around));
    const auto steps = steps_to_card(column, first, 0, 1, end - first);
    return steps ? std::optional(first + *steps) : std::nullopt;
  }
  std::optional<int> bottom_at(int column) const {
    if (box_.bottom >= picture_.height - kMargin) return {};
    const double around = kReach * picture_.height;
    const int last = whole(std::min<double>(picture_.height, box_.bottom + around)) - 1;
    const int first = whole(std::max(box_.bottom - around, 0.0));
    // From below upwards, so that the first hit is the last row of the card; both ends belong to
    // the walk, hence the 1.
    const auto steps = steps_to_card(column, last, 0, -1, last - first + 1);
    return steps ? std::optional(last - *steps) : std::nullopt;
  }

  void probe(const Corner& corner) {
    if (!corner.column || !corner.row) return;
    // Counted before the walk, so that `probes` also has the corners at which no card was met
    // within 30 steps.
    ++probes;
    const auto way = steps_to_card(*corner.column, *corner.row, corner.right, corner.down, 30);
    if (way) steps.push_back(*way);
  }

  const Picture& picture_;
  Box box_;
  Rgb panel_;
};

// Needs at least one step, since it divides by their number. If 3 of 4 corners are 3 or more steps
// away, the card is rounded and the sureness is 0.25 + 0.45 = 0.7; an even split gives 0.45. A
// median of 12 steps means a radius of about 12 / 0.293 = 41 pixels.
Json corners(const std::vector<int>& steps, int probes, double width) {
  const auto count = static_cast<double>(steps.size());
  const double far =
      static_cast<double>(std::ranges::count_if(steps, [](int step) { return step >= 3; })) / count;
  const bool round = far >= 0.5;
  // A diagonal from the corner of its square meets an arc after this share of the radius.
  constexpr double kToArc = 1 - 1 / std::numbers::sqrt2;
  return {{"rounded", round},
          {"sure", two(std::min(std::abs(far - 0.5) + 0.45, 0.9))},
          {"radius", round ? Json(two(style::median(steps) / kToArc / width)) : Json()},
          {"radiusOf", "the card's width"},
          {"checked", steps.size()},
          {"of", probes}};
}

}  // namespace

void refine_card(Json& region, Json* above, std::span<const Picture> pictures) {
  if (pictures.empty()) return;
  const double width = pictures[0].width, height = pictures[0].height;
  const Json found = object_in(region, "box");
  const double x = number_in(found, "x").value_or(0), y = number_in(found, "y").value_or(0);
  const Box box{y * height, (y + number_in(found, "h").value_or(0)) * height, x * width,
                (x + number_in(found, "w").value_or(0)) * width};
  if (box.top <= kMargin && box.bottom >= height - kMargin) return;

  std::vector<int> tops, middle_tops, lefts, rights, steps;
  int probes = 0;
  for (const Picture& picture : pictures) {
    const Look look(picture, box);
    if (look.top) tops.push_back(*look.top);
    if (look.middle_top) middle_tops.push_back(*look.middle_top);
    if (look.left && look.right) {
      lefts.push_back(*look.left);
      // From here on the right edge is the column after the card, so that right minus left is the
      // width.
      rights.push_back(*look.right + 1);
    }
    probes += look.probes;
    steps.insert(steps.end(), look.steps.begin(), look.steps.end());
  }

  const double top = style::median(tops);
  const double bottom = number_in(region, "y").value_or(0) + number_in(region, "h").value_or(0);
  const double new_y = two(top / height);
  // The new top must lie below the start of the region above and above the end of the card, or one
  // of the two would have no height left.
  if (above && is_flat(*above) && 2 * tops.size() >= pictures.size() &&
      number_in(*above, "y").value_or(0) < new_y && new_y < bottom) {
    const double share = two(bottom - new_y),
                 rest = two(new_y - number_in(*above, "y").value_or(0));
    // The bottom stays and only the border between the two regions moves: from 0.3 to 0.32, a card
    // that ends at 1 gets 0.68 and a panel that starts at 0 gets 0.32.
    region.update({{"y", new_y}, {"h", share}, {"share", share}});
    region["box"].update({{"y", new_y}, {"h", share}});
    above->update({{"h", rest}, {"share", rest}});
    const double middle_top = style::median(middle_tops);
    // The middle must be higher than the top at both sides by more than a fiftieth of the picture,
    // which leaves out small errors of measurement.
    if (2 * middle_tops.size() >= tops.size() && middle_top < top - 0.02 * height) {
      region["popsOut"] = {{"above", two((top - middle_top) / height)}, {"sure", 0.5}};
    }
  }
  // The expected width serves for the radius of the corners when too few pictures show both sides.
  double card_width = box.right - box.left;
  if (2 * lefts.size() >= pictures.size()) {
    const double left = style::median(lefts);
    card_width = style::median(rights) - left;
    region["box"].update({{"x", two(left / width)}, {"w", two(card_width / width)}});
  }
  if (steps.size() >= 4) region["corners"] = corners(steps, probes, card_width);
}

}  // namespace ovr::layout
