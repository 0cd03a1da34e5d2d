#pragma once
#include "ovr-core/json.h"

// The kinds of regions that a segment of a layout lists.
namespace ovr::layout {

inline bool is_flat(const Json& region) { return s(region, "kind") == "flat"; }

// Footage with a panel around it.
inline bool is_card(const Json& region) {
  return !is_flat(region) && member(region, "box") && flag(region, "inset");
}

}  // namespace ovr::layout
