#include "matte/reader.h"

extern "C" {
#include <libavutil/display.h>
#include <libavutil/pixdesc.h>
}

#include <cmath>
#include <cstring>
#include <utility>

#include "matte/fail.h"

namespace matte {
namespace {

constexpr double kLead = 10;  // seconds before a place, where frames are not found by their times

bool finds_frames(const AVInputFormat& format) {
  const std::string_view name = format.name;
  return name.starts_with("mov,") || name.starts_with("matroska,") || name == "mxf";
}

FramePtr new_frame() {
  FramePtr frame(av_frame_alloc());
  if (!frame) throw std::bad_alloc();
  return frame;
}

// Red, green and blue are made from a file's colours as browsers do it.
int matrix_of(const AVFrame& frame, AVCodecID codec, bool moving) {
  if (frame.colorspace != AVCOL_SPC_UNSPECIFIED && frame.colorspace != AVCOL_SPC_RGB) {
    return frame.colorspace;
  }
  const bool large = frame.height >= 720 && codec != AV_CODEC_ID_VP9 && codec != AV_CODEC_ID_AV1;
  return moving && large ? SWS_CS_ITU709 : SWS_CS_ITU601;
}

}  // namespace

Reader::Reader(const std::filesystem::path& file, const char* unreadable) {
  // A playlist must not make us open what it names, and a name with %d is no pattern.
  AVDictionary* options = nullptr;
  av_dict_set(&options, "protocol_whitelist", "file,crypto,data", 0);
  av_dict_set(&options, "pattern_type", "none", 0);
  AVFormatContext* opened = nullptr;
  const std::string place = "file:" + file.string();
  const int failed = avformat_open_input(&opened, place.c_str(), nullptr, &options);
  av_dict_free(&options);
  if (failed < 0) throw Fail(unreadable);
  input_.reset(opened);
  if (avformat_find_stream_info(opened, nullptr) < 0) throw Fail(unreadable);
  AVStream* sound = nullptr;
  for (unsigned i = 0; i < opened->nb_streams; ++i) {
    AVStream* stream = opened->streams[i];
    const AVMediaType type = stream->codecpar->codec_type;
    if (type == AVMEDIA_TYPE_AUDIO && !sound) sound = stream;
    if (type == AVMEDIA_TYPE_VIDEO && !stream_ &&
        !(stream->disposition & AV_DISPOSITION_ATTACHED_PIC)) {
      stream_ = stream;
    }
  }
  if (!stream_) throw Fail("This file has no picture.");
  for (unsigned i = 0; i < opened->nb_streams; ++i) {
    if (opened->streams[i] != stream_) opened->streams[i]->discard = AVDISCARD_ALL;
  }

  if (stream_->time_base.den > 0) timescale_ = stream_->time_base.den;
  if (opened->duration != AV_NOPTS_VALUE) {
    duration_ = static_cast<double>(opened->duration) / AV_TIME_BASE;
  }
  // Where ffmpeg begins to count: with the file, or with the first of the streams that it uses.
  std::int64_t start = opened->start_time == AV_NOPTS_VALUE ? 0 : opened->start_time;
  if (opened->iformat->flags & AVFMT_TS_DISCONT) {
    std::int64_t used = INT64_MAX;
    for (const AVStream* stream : {stream_, sound}) {
      if (!stream || stream->start_time == AV_NOPTS_VALUE) continue;
      used = std::min(used, av_rescale_q(stream->start_time, stream->time_base, AV_TIME_BASE_Q));
    }
    if (used != INT64_MAX) start = std::max(start, used);
  }
  start_ = av_rescale(start, timescale_, AV_TIME_BASE);

  open_decoder();
  if (!decoder_) throw Fail(unreadable);
  if (const auto* matrix = reinterpret_cast<const std::int32_t*>(
          av_stream_get_side_data(stream_, AV_PKT_DATA_DISPLAYMATRIX, nullptr))) {
    read_turn(matrix);
  }
  first_ = next();
  if (!first_) throw Fail(unreadable);
  const AVFrame& frame = *first_->frame;
  // The turn of a photo stands in its frame.
  if (const auto* data = av_frame_get_side_data(&frame, AV_FRAME_DATA_DISPLAYMATRIX)) {
    read_turn(reinterpret_cast<const std::int32_t*>(data->data));
  }
  AVRational aspect = av_guess_sample_aspect_ratio(opened, stream_, nullptr);
  if (aspect.num <= 0 || aspect.den <= 0) aspect = {1, 1};
  width_ = static_cast<int>(std::lround(frame.width * av_q2d(aspect)));
  height_ = frame.height;
  if (width_ < 1 || height_ < 1 || width_ > 32768 || height_ > 32768) throw Fail(unreadable);
  if (turn_.swap) std::swap(width_, height_);
}

void Reader::open_decoder() {
  const AVCodec* codec = avcodec_find_decoder(stream_->codecpar->codec_id);
  if (!codec) return;
  decoder_.reset(avcodec_alloc_context3(codec));
  decoder_->thread_count = 0;
  decoder_->pkt_timebase = stream_->time_base;
  if (avcodec_parameters_to_context(decoder_.get(), stream_->codecpar) < 0 ||
      avcodec_open2(decoder_.get(), codec, nullptr) < 0) {
    decoder_.reset();
  }
}

void Reader::read_turn(const std::int32_t* matrix) {
  // Left to right and top to bottom of the stored frame, on the screen.
  const std::int32_t across = matrix[0], down = matrix[4];
  turn_.swap = std::abs(static_cast<double>(across)) < std::abs(static_cast<double>(matrix[1]));
  turn_.mirror = turn_.swap ? matrix[3] < 0 : across < 0;
  turn_.flip = turn_.swap ? matrix[1] < 0 : down < 0;
}

double Reader::frame_rate() const {
  const AVRational rate = av_guess_frame_rate(input_.get(), stream_, nullptr);
  const double frames = rate.num > 0 && rate.den > 0 ? av_q2d(rate) : 30;
  return frames <= 240 ? frames : 30;
}

bool Reader::is_moving() const {
  return stream_->nb_frames > 1 ||
         (stream_->nb_frames == 0 && duration_ > 1.5 / std::max(1.0, frame_rate()));
}

void Reader::seek(double from) {
  if (from <= 0) return;  // nothing but the first frame was read
  const double lead = finds_frames(*input_->iformat) ? 0 : kLead;
  for (double back = lead;; back = std::max(2 * back, kLead)) {
    const double at = std::max(0.0, from - back);
    const std::int64_t place = static_cast<std::int64_t>(std::floor(at * timescale_)) + start_;
    const bool found = avformat_seek_file(input_.get(), stream_->index, INT64_MIN,
                                          place / std::max(1, stream_->time_base.num),
                                          place / std::max(1, stream_->time_base.num), 0) >= 0;
    avcodec_flush_buffers(decoder_.get());
    drained_ = broken_ = false;
    first_.reset();
    auto frame = next();
    // Some files lead to a place behind the wanted one.
    const bool early = frame && static_cast<double>(frame->time) <= from * timescale_;
    if ((found && early) || at <= 0) {
      first_ = std::move(frame);
      return;
    }
  }
}

bool Reader::decode(AVFrame& frame) {
  for (;;) {
    const int got = avcodec_receive_frame(decoder_.get(), &frame);
    if (got == 0) return true;
    if (got != AVERROR(EAGAIN) || drained_) return false;
    const int read = av_read_frame(input_.get(), packet_.get());
    if (read < 0) {
      broken_ = read != AVERROR_EOF;
      drained_ = true;
      avcodec_send_packet(decoder_.get(), nullptr);
      continue;
    }
    // A damaged frame is passed over; the next ones may be whole.
    if (packet_->stream_index == stream_->index) {
      avcodec_send_packet(decoder_.get(), packet_.get());
    }
    av_packet_unref(packet_.get());
  }
}

std::optional<Reader::Frame> Reader::next() {
  if (first_) return std::exchange(first_, std::nullopt);
  FramePtr frame = new_frame();
  if (!decode(*frame)) return std::nullopt;
  const std::int64_t time = frame->best_effort_timestamp;
  last_ = time == AV_NOPTS_VALUE
              ? last_ + static_cast<std::int64_t>(std::lround(timescale_ / frame_rate()))
              : time * stream_->time_base.num - start_;
  return Frame{last_, std::move(frame)};
}

void Reader::scale(const AVFrame& frame, AVPixelFormat format, int width, int height,
                   std::uint8_t* const* planes, const int* strides) {
  scaler_.reset(sws_getCachedContext(scaler_.release(), frame.width, frame.height,
                                     static_cast<AVPixelFormat>(frame.format), width, height,
                                     format, SWS_AREA, nullptr, nullptr, nullptr));
  if (!scaler_) throw std::bad_alloc();
  const int* matrix =
      sws_getCoefficients(matrix_of(frame, stream_->codecpar->codec_id, is_moving()));
  const bool full = frame.color_range == AVCOL_RANGE_JPEG ||
                    std::string_view(av_get_pix_fmt_name(static_cast<AVPixelFormat>(frame.format)))
                        .starts_with("yuvj");
  sws_setColorspaceDetails(scaler_.get(), matrix, full, matrix, 1, 0, 1 << 16, 1 << 16);
  sws_scale(scaler_.get(), frame.data, frame.linesize, 0, frame.height, planes, strides);
}

namespace {

// Copies pixels so that they stand upright.
template <class Pixel, class Turn>
void turn_upright(const Pixel* from, int width, int height, const Turn& turn, Pixel* to) {
  const int out_width = turn.swap ? height : width, out_height = turn.swap ? width : height;
  for (int y = 0; y < out_height; ++y) {
    const int row = turn.flip ? out_height - 1 - y : y;
    for (int x = 0; x < out_width; ++x) {
      const int column = turn.mirror ? out_width - 1 - x : x;
      to[static_cast<std::size_t>(y) * out_width + x] =
          turn.swap ? from[static_cast<std::size_t>(column) * width + row]
                    : from[static_cast<std::size_t>(row) * width + column];
    }
  }
}

}  // namespace

Picture Reader::picture(const AVFrame& frame, int width, int height) {
  const int w = turn_.swap ? height : width, h = turn_.swap ? width : height;  // as it is stored
  // Rows that are written in blocks need room behind them.
  const int stride = (w + 63) / 64 * 64;
  std::vector<std::uint8_t> bytes(3 * static_cast<std::size_t>(stride) * h + 64);
  const std::size_t plane = static_cast<std::size_t>(stride) * h;
  std::uint8_t* const planes[4] = {bytes.data() + plane, bytes.data() + 2 * plane, bytes.data()};
  const int strides[4] = {stride, stride, stride};
  scale(frame, AV_PIX_FMT_GBRP, w, h, planes, strides);
  Picture picture;
  const bool turned = turn_.swap || turn_.mirror || turn_.flip;
  for (std::size_t colour = 0; colour < 3; ++colour) {
    Plane stored(w, h);
    for (int y = 0; y < h; ++y) {
      std::memcpy(stored.row(y),
                  bytes.data() + colour * plane + static_cast<std::size_t>(y) * stride,
                  static_cast<std::size_t>(w));
    }
    if (turned) {
      picture[colour] = Plane(width, height);
      turn_upright(stored.values.data(), w, h, turn_, picture[colour].values.data());
    } else {
      picture[colour] = std::move(stored);
    }
  }
  return picture;
}

std::vector<std::uint8_t> Reader::with_alpha(const AVFrame& frame, int width, int height) {
  const int w = turn_.swap ? height : width, h = turn_.swap ? width : height;
  const int stride = (w + 15) / 16 * 64;
  std::vector<std::uint8_t> bytes(static_cast<std::size_t>(stride) * h + 64);
  std::uint8_t* const planes[4] = {bytes.data()};
  const int strides[4] = {stride};
  scale(frame, AV_PIX_FMT_RGBA, w, h, planes, strides);
  std::vector<std::uint32_t> stored(static_cast<std::size_t>(w) * h), upright(stored.size());
  for (int y = 0; y < h; ++y) {
    std::memcpy(stored.data() + static_cast<std::size_t>(y) * w,
                bytes.data() + static_cast<std::size_t>(y) * stride,
                4 * static_cast<std::size_t>(w));
  }
  turn_upright(stored.data(), w, h, turn_, upright.data());
  std::vector<std::uint8_t> out(4 * upright.size());
  std::memcpy(out.data(), upright.data(), out.size());
  return out;
}

}  // namespace matte
