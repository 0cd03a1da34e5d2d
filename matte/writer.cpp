#include "matte/writer.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <fstream>

#include "matte/fail.h"

namespace matte {
namespace {

constexpr const char* kNotSaved = "The matte could not be saved.";

FramePtr frame_of(AVPixelFormat format, int width, int height) {
  FramePtr frame(av_frame_alloc());
  if (!frame) throw std::bad_alloc();
  frame->format = format;
  frame->width = width;
  frame->height = height;
  if (av_frame_get_buffer(frame.get(), 0) < 0) throw std::bad_alloc();
  return frame;
}

void copy_rows(const std::uint8_t* from, std::size_t length, int rows, AVFrame& to) {
  for (int y = 0; y < rows; ++y) {
    std::memcpy(to.data[0] + static_cast<std::ptrdiff_t>(y) * to.linesize[0],
                from + static_cast<std::size_t>(y) * length, length);
  }
}

bool write_png(const std::filesystem::path& file, const AVFrame& frame) {
  const AVCodec* codec = avcodec_find_encoder(AV_CODEC_ID_PNG);
  if (!codec) return false;
  const CodecPtr encoder(avcodec_alloc_context3(codec));
  encoder->width = frame.width;
  encoder->height = frame.height;
  encoder->pix_fmt = static_cast<AVPixelFormat>(frame.format);
  encoder->time_base = {1, 1};
  const PacketPtr packet(av_packet_alloc());
  if (avcodec_open2(encoder.get(), codec, nullptr) < 0 ||
      avcodec_send_frame(encoder.get(), &frame) < 0 ||
      avcodec_receive_packet(encoder.get(), packet.get()) < 0) {
    return false;
  }
  std::ofstream out(file, std::ios::binary | std::ios::trunc);
  out.write(reinterpret_cast<const char*>(packet->data), packet->size);
  out.close();
  return static_cast<bool>(out);
}

}  // namespace

bool write_grey(const std::filesystem::path& file, const Plane& plane) {
  const FramePtr frame = frame_of(AV_PIX_FMT_GRAY8, plane.width, plane.height);
  copy_rows(plane.values.data(), static_cast<std::size_t>(plane.width), plane.height, *frame);
  return write_png(file, *frame);
}

bool write_colours(const std::filesystem::path& file, const std::vector<std::uint8_t>& rgba,
                   int width, int height) {
  const FramePtr frame = frame_of(AV_PIX_FMT_RGBA, width, height);
  copy_rows(rgba.data(), 4 * static_cast<std::size_t>(width), height, *frame);
  return write_png(file, *frame);
}

MovieWriter::MovieWriter(const std::filesystem::path& file, int width, int height, int timescale,
                         double frame_rate)
    : frame_length_(std::max(1L, std::lround(timescale / frame_rate))) {
  const std::string place = "file:" + file.string();
  const AVCodec* codec = avcodec_find_encoder_by_name("libx264");
  if (!codec || avformat_alloc_output_context2(&output_, nullptr, "mov", place.c_str()) < 0) {
    throw Fail(kNotSaved);
  }
  encoder_.reset(avcodec_alloc_context3(codec));
  encoder_->width = width;
  encoder_->height = height;
  encoder_->time_base = {1, timescale};
  encoder_->framerate = av_d2q(frame_rate, 100000);
  // Marked as full range: else the edges harden, or the background shines through.
  encoder_->pix_fmt = AV_PIX_FMT_YUVJ420P;
  encoder_->color_range = AVCOL_RANGE_JPEG;
  encoder_->colorspace = AVCOL_SPC_BT709;
  encoder_->color_primaries = AVCOL_PRI_BT709;
  encoder_->color_trc = AVCOL_TRC_BT709;
  encoder_->max_b_frames = 0;
  encoder_->gop_size = std::max(1, static_cast<int>(std::lround(frame_rate)));  // about a second
  encoder_->thread_count = 4;
  if (output_->oformat->flags & AVFMT_GLOBALHEADER) {
    encoder_->flags |= AV_CODEC_FLAG_GLOBAL_HEADER;
  }
  av_opt_set(encoder_->priv_data, "preset", "veryfast", 0);
  av_opt_set(encoder_->priv_data, "crf", "16", 0);
  stream_ = avformat_new_stream(output_, nullptr);
  if (!stream_ || avcodec_open2(encoder_.get(), codec, nullptr) < 0 ||
      avcodec_parameters_from_context(stream_->codecpar, encoder_.get()) < 0) {
    throw Fail(kNotSaved);
  }
  stream_->time_base = {1, timescale};
  AVDictionary* options = nullptr;
  av_dict_set_int(&options, "video_track_timescale", timescale, 0);
  const bool open = avio_open(&output_->pb, place.c_str(), AVIO_FLAG_WRITE) >= 0 &&
                    avformat_write_header(output_, &options) >= 0;
  av_dict_free(&options);
  if (!open) throw Fail(kNotSaved);
}

MovieWriter::~MovieWriter() {
  if (!output_) return;
  avio_closep(&output_->pb);
  avformat_free_context(output_);
}

void MovieWriter::send(const AVFrame* frame) {
  if (avcodec_send_frame(encoder_.get(), frame) < 0) throw Fail(kNotSaved);
  while (avcodec_receive_packet(encoder_.get(), packet_.get()) == 0) {
    av_packet_rescale_ts(packet_.get(), encoder_->time_base, stream_->time_base);
    packet_->stream_index = stream_->index;
    // The encoder tells none, and a last frame that takes no time cannot be read.
    if (packet_->duration <= 0) packet_->duration = frame_length_;
    if (av_interleaved_write_frame(output_, packet_.get()) < 0) throw Fail(kNotSaved);
  }
}

void MovieWriter::write(const Plane& plane, std::int64_t time) {
  const FramePtr frame = frame_of(AV_PIX_FMT_YUVJ420P, plane.width, plane.height);
  copy_rows(plane.values.data(), static_cast<std::size_t>(plane.width), plane.height, *frame);
  for (const int chroma : {1, 2}) {
    std::memset(frame->data[chroma], 128,
                static_cast<std::size_t>(frame->linesize[chroma]) * ((plane.height + 1) / 2));
  }
  frame->pts = time;
  send(frame.get());
}

void MovieWriter::finish() {
  send(nullptr);
  if (av_write_trailer(output_) < 0 || avio_closep(&output_->pb) < 0) throw Fail(kNotSaved);
}

}  // namespace matte
