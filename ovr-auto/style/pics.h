#pragma once
#include <cstdint>
#include <filesystem>
#include <span>
#include <string>
#include <vector>

#include "ovr-core/proc.h"
#include "ovr-core/progress.h"
#include "ovr-core/tools.h"

namespace ovr::style {

// What is known of a video before it is measured.
struct VideoInfo {
  double fps = 0, duration = 0;         // frames a second; seconds
  std::uint32_t width = 0, height = 0;  // pixels
};

struct Pixel {
  std::uint8_t r = 0, g = 0, b = 0;
  bool operator==(const Pixel&) const = default;
};

// A stretch of frames, and one of rows; `end` is the first behind it.
struct Frames {
  int start = 0, end = 0;
  int count() const { return end - start; }
  bool has(int frame) const { return start <= frame && frame < end; }
};
struct Rows {
  int first = 0, end = 0;
  int count() const { return end - first; }
  bool has(int row) const { return first <= row && row < end; }
};

// A whole video as small pictures, read once: every measure of its pictures works on these alone.
// Frames are counted from 0 to `n` - 1. Pictures are handed out row by row.
class Pics {
 public:
  static constexpr int kGridW = 18, kGridH = 64;  // the grid of `edges` and `white`

  int n = 0;
  double fps = 0;        // at most about 30; a quicker video is read with fewer frames
  int w = 0, h = 0;      // 180 pixels on the short side: what all else is made from
  int w64 = 0, h64 = 0;  // 64 pixels on the short side
  int w16 = 0, h16 = 0;  // 16 pixels on the short side

  // The grey picture, `w64` x `h64`.
  std::span<const std::uint8_t> grey(int frame) const { return part(grey_, frame, w64 * h64); }
  // The colour picture, `w16` x `h16`.
  std::span<const Pixel> cells(int frame) const { return part(cells_, frame, w16 * h16); }
  // How strong the edges are in each field of the grid.
  std::span<const std::uint8_t> edges(int frame) const {
    return part(edges_, frame, kGridW * kGridH);
  }
  // How much of each field of the grid is very light; 255 for all of it.
  std::span<const std::uint8_t> white(int frame) const {
    return part(white_, frame, kGridW * kGridH);
  }
  // The mean grey of each of the `w` columns, from 0 to 255.
  std::span<const float> cols(int frame) const { return part(cols_, frame, w); }
  // The grey that a tenth of the picture is darker than, and the one that a tenth is lighter than.
  int p10(int frame) const { return p10_[static_cast<std::size_t>(frame)]; }
  int p90(int frame) const { return p90_[static_cast<std::size_t>(frame)]; }

  double seconds(int frame) const { return frame / fps; }

 private:
  friend class PicsReader;
  template <class T>
  static std::span<const T> part(const std::vector<T>& all, int frame, int size) {
    return std::span(all).subspan(static_cast<std::size_t>(frame) * static_cast<std::size_t>(size),
                                  static_cast<std::size_t>(size));
  }
  std::vector<std::uint8_t> grey_, edges_, white_, p10_, p90_;
  std::vector<Pixel> cells_;
  std::vector<float> cols_;
};

// How many frames a second of a video are looked at.
double analysed_fps(double video_fps);
// The start of a filter that brings a video to that rate; empty when it has it.
std::string rate_filter(double video_fps);

// What ffmpeg does to each frame, for `read_pics`.
std::string pics_filter(const VideoInfo& info);

// Reports from several threads, one at a time.
Result<Pics> read_pics(const Tools& tools, const std::filesystem::path& video,
                       const VideoInfo& info, const Bar& bar, const Cancel& cancel);

}  // namespace ovr::style
