#pragma once
#include <atomic>
#include <filesystem>
#include <limits>
#include <optional>

#include "matte/segmenter.h"

namespace matte {

// What the tool was asked for.
struct Settings {
  std::filesystem::path in, out;
  std::optional<std::filesystem::path> upright;  // the picture itself, turned upright
  int longest = 1280;                            // side of the matte, in pixels
  double from = 0, to = std::numeric_limits<double>::infinity();  // seconds of a video
  bool smooth = true;                                             // over time
  bool keep = false;                                              // what was finished before a stop
  std::filesystem::path nets;
  bool balanced = false;  // less exact nets also for pictures
};

struct Stopped {};  // thrown once `stopped` is set, when all is gone again that was not to be kept
extern std::atomic<bool> stopped;

// Both write the matte and print how far they are; the last line tells what was made. They throw
// Fail with the sentence for the person.
void matte_picture(const Settings& settings);
void matte_video(const Settings& settings);

}  // namespace matte
