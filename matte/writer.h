#pragma once
#include <cstdint>
#include <filesystem>
#include <vector>

#include "matte/av.h"
#include "matte/picture.h"

namespace matte {

// Pictures as PNG; false when the file cannot be written.
bool write_grey(const std::filesystem::path& file, const Plane& plane);
bool write_colours(const std::filesystem::path& file, const std::vector<std::uint8_t>& rgba,
                   int width, int height);

// A grey H.264 movie that begins at 0. Throws Fail when it cannot be written.
class MovieWriter {
 public:
  MovieWriter(const std::filesystem::path& file, int width, int height, int timescale,
              double frame_rate);
  ~MovieWriter();
  MovieWriter(const MovieWriter&) = delete;
  MovieWriter& operator=(const MovieWriter&) = delete;

  void write(const Plane& plane, std::int64_t time);
  void finish();

 private:
  void send(const AVFrame* frame);

  AVFormatContext* output_ = nullptr;
  AVStream* stream_ = nullptr;
  CodecPtr encoder_;
  std::int64_t frame_length_;  // in parts of the timescale
  PacketPtr packet_{av_packet_alloc()};
};

}  // namespace matte
