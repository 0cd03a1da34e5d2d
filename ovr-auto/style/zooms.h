#pragma once
#include <optional>

#include "ovr-auto/style/pics.h"

// Where the picture comes closer or goes back. Rows of the grey pictures that captions stand in say
// nothing about that.
namespace ovr::style {

// The shot that begins at a cut may show the picture before it from closer (above 1) or further
// away.
struct Punch {
  double scale = 1, sure = 0;
};
std::optional<Punch> punch_at(const Pics& pics, int cut, const Rows& captions);

// How much closer the picture comes within a shot; 1 for not at all.
double shot_zoom(const Pics& pics, int first, int end, const Rows& captions);

}  // namespace ovr::style
