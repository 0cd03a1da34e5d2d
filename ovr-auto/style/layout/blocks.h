#pragma once
#include <span>

#include "ovr-auto/style/layout/levels.h"
#include "ovr-core/json.h"

namespace ovr::layout {

// The blocks of text that stand on the panels which the same rows show one after another. Blocks at
// the same height belong together: where they stand, how large they are, and how they appear.
Json describe_texts(const style::Pics& pics, const Levels& levels,
                    std::span<const style::Frames> panels, const style::Rows& rows);

}  // namespace ovr::layout
