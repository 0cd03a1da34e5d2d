#pragma once
#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "ovr-auto/style/pics.h"
#include "ovr-core/json.h"

// Where the screen of a video shows footage and where flat panels, over time.
namespace ovr::layout {

// Frames with one arrangement. Rows and columns are those of the grey pictures.
struct Seg {
  struct Box {
    int top = 0, bottom = 0, left = 0, right = 0;  // bottom and right are the first outside
  };
  std::vector<bool> flat;  // for each row, whether it belongs to a panel
  std::vector<Box> boxes;  // of footage
  int start = 0, end = 0;  // the first frame, and the first after it
};

struct Layout {
  std::vector<Seg> segs;
  Json json = {{"segments", Json::array()}, {"sure", 0.5}};  // what the sheet says

  // What changed between two frames: "graphics", "footage" or "both"; nothing without panels.
  std::optional<std::string> where_change(const style::Pics& pics, int a, int b) const;
  // For each colour cell of a frame, whether it shows footage; nothing when all of them do.
  std::optional<std::vector<bool>> footage_cells(const style::Pics& pics, int frame) const;
};

// `boundaries` are the first frames of all shots, and the number of frames.
Layout find(const style::Pics& pics, std::span<const int> boundaries);

// Looks at larger pictures of the video for what the small ones do not show, and changes the
// layout of a sheet; worth it when "graphics" is true there.
void refine(const Tools& tools, const std::filesystem::path& video, const style::VideoInfo& info,
            Json& layout, const Cancel& cancel);

// The layout of a sheet, whatever a stored one holds; nothing when there is little to say.
std::optional<std::string> sentence(const Json& layout);

}  // namespace ovr::layout
