#pragma once
#include "ovr-auto/style/layout/picture.h"
#include "ovr-core/json.h"

namespace ovr::layout {

// Finds the exact edges of a card in pictures of its time, its corners, and what rises above it.
// `above` is the region above, or a null pointer; it ends where the card begins.
void refine_card(Json& region, Json* above, std::span<const Picture> pictures);

}  // namespace ovr::layout
