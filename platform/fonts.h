#pragma once
#include <string>
#include <vector>

// The fonts that are installed on this computer.
namespace ovr::platform {

struct FontFace {
  std::string family, style, postscript, path;
  int weight = 400;  // as CSS counts, in hundreds
  bool italic = false;
  int instance = 0;  // of a variable font's named styles; 0 for any other face
};

// In an order that does not change from run to run.
std::vector<FontFace> font_faces();

}  // namespace ovr::platform
