#pragma once
#include "ovr-auto/style/layout/colours.h"
#include "ovr-auto/style/layout/levels.h"
#include "ovr-core/json.h"

namespace ovr::layout {

// Whether plain rows are drawn in one colour; those of a sky or a wall only look like it.
bool is_panel(const style::Pics& pics, const Levels& levels, const style::Frames& frames,
              const style::Rows& rows);

// What happens on plain rows while they are on show: their "colours", the "changes" of them, and
// the "text" on them. Adds the colours to `video`.
Json describe_panel(const style::Pics& pics, const Levels& levels, const style::Frames& frames,
                    const style::Rows& rows, Palette& video);

}  // namespace ovr::layout
