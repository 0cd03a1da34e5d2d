#pragma once
#include <optional>

#include "ovr-auto/style/pics.h"

// What the camera does: where the picture comes closer, goes back or moves. Rows of the grey
// pictures that captions stand in say nothing about that.
namespace ovr::style {

// The shot that begins at a cut may show the picture before it from closer (above 1) or further
// away.
struct Punch {
  double scale = 1, sure = 0;
};
std::optional<Punch> punch_at(const Pics& pics, int cut, const Rows& captions);

// How much closer the picture comes within a shot; 1 for not at all.
double shot_zoom(const Pics& pics, int first, int end, const Rows& captions);

// Whether a frame shows what another one does, only moved: the camera turned or was shaken.
bool has_moved(const Pics& pics, int before, int after);

}  // namespace ovr::style
