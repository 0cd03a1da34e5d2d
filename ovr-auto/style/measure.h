#pragma once
#include <string>
#include <vector>

#include "ovr-auto/style/sheet.h"
#include "ovr-auto/style/sounds.h"

namespace ovr::style {

// A frame that is worth a picture.
struct KeyFrame {
  int frame = 0;
  std::string name, why;
};

struct Measured {
  Sheet sheet;
  std::vector<KeyFrame> key_frames;
};

// All measures of a video; `sound` is a null pointer without one. The caller fills in what the
// sheet says about itself: when it was made, and the note.
Measured measure(const Pics& pics, const Sound* sound, const VideoInfo& video);

}  // namespace ovr::style
