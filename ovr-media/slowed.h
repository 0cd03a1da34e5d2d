#pragma once
#include <filesystem>
#include <string>
#include <vector>

#include "ovr-core/json.h"
#include "ovr-media/ffmpeg.h"

// Parts of files in slow motion, for the page of a film. The renderer would leave out pictures of
// them, as it slows down only what it has taken at the film's rate.
namespace ovr::render {

struct SlowedCopy {
  std::string file, source;  // in the page's folder
  double from = 0, to = 0;   // seconds of the source
  double speed = 1;          // below 1
};
std::vector<SlowedCopy> read_slowed(const Json& list);

// Makes them in the page's folder.
Result<void> make_slowed(const Tools& tools, const std::filesystem::path& dir,
                         const std::vector<SlowedCopy>& copies, const Cancel& cancel);

}  // namespace ovr::render
