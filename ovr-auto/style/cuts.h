#pragma once
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "ovr-auto/style/pics.h"

// Where a video goes from one shot to the next, in frames.
namespace ovr::style {

// For each frame how much its grey picture differs from the one before, from 0 to 255.
std::vector<double> diffs(const Pics& pics);

// The differences of up to 8 frames on each side of one, the largest first.
std::vector<double> around(std::span<const double> diffs, int frame);

// The first frames of new shots: where the picture jumps, and neither flashes nor just moves a lot.
std::vector<int> detect_cuts(std::span<const double> diffs);

// The same in whole pictures, also where a hand shakes the camera; a jerk of it, more light and a
// text in a box that appears are no cuts.
std::vector<int> find_cuts(const Pics& pics, std::span<const double> diffs);

struct Trans {
  std::string kind;                // "fade", "slide" or "whip"
  int start = 0, end = 0;          // both belong to it
  std::optional<std::string> dir;  // which way the picture goes, "left" or "right"
};
// Changes of shot that take several frames, in order.
std::vector<Trans> detect_transitions(const Pics& pics, std::span<const double> diffs,
                                      std::span<const int> cuts);

// The cuts that are no part of a transition.
std::vector<int> hard_cuts(std::span<const int> cuts, std::span<const Trans> transitions);

// By how many pixels a picture moved to the right, at most `most`; the profiles are the mean greys
// of its columns.
double shift(std::span<const float> before, std::span<const float> after, int most);

}  // namespace ovr::style
