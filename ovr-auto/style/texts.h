#pragma once
#include <optional>
#include <span>
#include <vector>

#include "ovr-auto/style/pics.h"

// Texts that are part of the picture: plain title cards and burned-in captions.
namespace ovr::style {

// Where a single colour fills nearly all of the picture.
std::vector<Frames> detect_titles(const Pics& pics);

bool in_title(std::span<const Frames> titles, int frame);

struct Caps {
  struct Band {
    int top = 0, bottom = 0;  // rows of the grid, both included
  };
  std::optional<Band> band;                  // where captions stand; without one all below is 0
  std::vector<int> changes;                  // the first frames of new captions
  double centre = 0, height = 0, width = 0;  // shares of the picture
  double lines = 0;
  double coverage = 0;  // the share of frames that show some
  double seconds = 0;   // how long each stays
  double sure = 0;
  bool found = false;
};
Caps detect_captions(const Pics& pics, std::span<const int> hard_cuts,
                     std::span<const Frames> titles);

}  // namespace ovr::style
