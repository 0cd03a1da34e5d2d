#pragma once
#include "matte/segmenter.h"

namespace matte {

// The matte of a picture: white where people are, black elsewhere. The soft edges of the mask move
// onto the edges of the picture.
Plane refine(const Mask& mask, const Picture& picture);

}  // namespace matte
