#pragma once
#include <array>
#include <string>
#include <vector>

#include "ovr-auto/style/look.h"

namespace ovr::layout {

using Rgb = std::array<double, 3>;  // from 0 to 255

Rgb rgb(const style::Pixel& pixel);
double distance(const Rgb& a, const Rgb& b);
std::string hex(const Rgb& colour);
// Each channel by itself; black for none.
Rgb median(const std::vector<Rgb>& colours);

// What a part of the picture shows in a frame, leaving out details; the rows are those of the grey
// pictures.
Rgb region_rgb(const style::Pics& pics, int frame, const style::Rows& rows);

// Colours, and for how many seconds each was on show. Those that nearly agree count as one.
class Palette {
 public:
  struct Entry {
    Rgb colour;
    double seconds = 0;
    double share = 0;  // of the time of all
  };
  void add(const Rgb& colour, double seconds);
  std::vector<Entry> sorted() const;  // longest first

 private:
  std::vector<Entry> entries_;
};
inline constexpr double kSeldom = 0.05;  // colours with a smaller share are not worth a word

}  // namespace ovr::layout
