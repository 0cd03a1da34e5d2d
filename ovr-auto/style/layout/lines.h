#pragma once
#include <vector>

#include "ovr-auto/style/layout/picture.h"
#include "ovr-core/json.h"

namespace ovr::layout {

// Counts and measures the lines of a block of text in pictures of its time. Answers the colours of
// its letters, pixel by pixel.
std::vector<style::Pixel> refine_text(Json& block, std::span<const Picture> pictures);

// The colours that most letters have, from any number of pixels.
class TextColours {
 public:
  void add(std::span<const style::Pixel> pixels);
  std::vector<std::string> most_used() const;  // up to four

 private:
  struct Shade {
    Rgb mean;
    double count = 0;
  };
  std::vector<Shade> shades_;
};

}  // namespace ovr::layout
