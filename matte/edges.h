#pragma once
#include <vector>

#include "matte/picture.h"

namespace matte {

// Moves the soft edges of a mask onto the edges of the picture. `mask` is from 0 to 1 and has the
// size of `small`, a smaller copy of `picture`; the answer has the size of `picture`.
Plane refine(const std::vector<float>& mask, const Picture& small, const Picture& picture);

}  // namespace matte
