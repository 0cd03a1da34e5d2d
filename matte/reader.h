#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>

#include "matte/av.h"
#include "matte/picture.h"

namespace matte {

// The frames of a video or the one of a picture, upright and with square pixels.
class Reader {
 public:
  // Throws Fail with `unreadable` for a file that cannot be opened, and "This file has no picture."
  Reader(const std::filesystem::path& file, const char* unreadable);

  int width() const { return width_; }  // as it is seen
  int height() const { return height_; }
  double duration() const { return duration_; }  // seconds; 0 when the file tells none
  // Times are whole numbers of these parts of a second, and 0 is where an editor begins the file.
  int timescale() const { return timescale_; }
  double frame_rate() const;
  bool is_moving() const;  // more than one frame

  // The next frames are those from second `from` on.
  void seek(double from);
  struct Frame {
    std::int64_t time = 0;
    FramePtr frame;
  };
  std::optional<Frame> next();             // in the order of their times; none at the end
  bool broken() const { return broken_; }  // reading ended before the file did

  // A frame as a picture of a size.
  Picture picture(const AVFrame& frame, int width, int height);
  // The same as bytes of red, green, blue and alpha.
  std::vector<std::uint8_t> with_alpha(const AVFrame& frame, int width, int height);

 private:
  // How a stored frame is turned to stand upright.
  struct Turn {
    bool swap = false, mirror = false, flip = false;  // sides, left and right, top and bottom
  };

  void open_decoder();
  void read_turn(const std::int32_t* matrix);
  bool decode(AVFrame& frame);
  void scale(const AVFrame& frame, AVPixelFormat format, int width, int height,
             std::uint8_t* const* planes, const int* strides);

  InputPtr input_;
  AVStream* stream_ = nullptr;
  CodecPtr decoder_;
  PacketPtr packet_{av_packet_alloc()};
  ScalerPtr scaler_;
  Turn turn_;
  std::optional<Frame> first_;  // was needed to learn about the picture
  int width_ = 0, height_ = 0, timescale_ = 600;
  double duration_ = 0;
  std::int64_t start_ = 0, last_ = 0;  // in parts of the timescale
  bool drained_ = false, broken_ = false;
};

}  // namespace matte
