/*
 * Wraps FFmpeg's C objects in unique_ptr types, so each is released when its owner goes, also on
 * an early return or an exception.
 */
#pragma once
extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libavutil/imgutils.h>
#include <libavutil/opt.h>
#include <libswscale/swscale.h>
}

#include <memory>

// What the media libraries hand out, given back by itself.
namespace matte {

template <auto free>
struct Free {
  template <class T>
  void operator()(T* one) const {
    // These functions want the pointer's address and null it; that touches only this parameter.
    free(&one);
  }
};
using FramePtr = std::unique_ptr<AVFrame, Free<av_frame_free>>;
using PacketPtr = std::unique_ptr<AVPacket, Free<av_packet_free>>;
using CodecPtr = std::unique_ptr<AVCodecContext, Free<avcodec_free_context>>;
using InputPtr = std::unique_ptr<AVFormatContext, Free<avformat_close_input>>;
// sws_freeContext takes the plain pointer, so Free does not fit.
struct FreeScaler {
  void operator()(SwsContext* scaler) const { sws_freeContext(scaler); }
};
using ScalerPtr = std::unique_ptr<SwsContext, FreeScaler>;

}  // namespace matte
