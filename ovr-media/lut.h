#pragma once
#include <array>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "ovr-core/result.h"

// Look files: 3D colour tables in .cube text. The page reads them by the same rules.
namespace ovr::lut {

using Colour = std::array<double, 3>;

struct Cube {
  std::string title;
  int size = 0;  // 2 to 65 points a side
  Colour min{0, 0, 0}, max{1, 1, 1};
  std::vector<Colour> table;  // red changes fastest
};

Result<Cube> parse_cube(std::string_view text);
Result<Cube> read_cube(const std::filesystem::path& path);
std::string canonical(const Cube& cube);  // the one form that projects keep

// The table mixed with the unchanged colour; `strength` from 0 to 1. Right for tables whose range
// covers 0 to 1 and whose colours stay in it: what lies outside is cut off by the table, but not by
// the mix.
Cube mixed(const Cube& cube, double strength);

std::string new_id(const std::vector<std::string>& taken);

// A path as the value of an option inside an ffmpeg filter graph.
std::string filter_path(const std::filesystem::path& path);

}  // namespace ovr::lut
