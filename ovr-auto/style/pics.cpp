#include "ovr-auto/style/pics.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>
#include <functional>
#include <optional>

#include "ovr-auto/stream.h"
#include "ovr-core/numbers.h"
#include "ovr-core/parallel.h"
#include "ovr-core/result.h"

namespace ovr::style {
namespace {

constexpr int kFewest = 15;            // frames that there is something to learn from
constexpr double kExpected = 60000;    // frames that room is kept for in advance
constexpr double kMostExpected = 1e8;  // frames; a damaged file may tell of any number
constexpr int kLight = 200;            // the grey above which a pixel counts as white

int whole(double value) { return static_cast<int>(std::lround(value)); }

// The length of the side that is not fixed.
struct Sides {
  int full, grey, cells;
};
Sides long_sides(double width, double height) {
  width = std::max(width, 1.0);
  height = std::max(height, 1.0);
  const double ratio = std::min(std::max(width, height) / std::min(width, height), 2.4);
  return {2 * whole(90 * ratio), whole(64 * ratio), whole(16 * ratio)};
}

// How the numbers along one side become fewer: each new one is the mean of what it covers.
class Axis {
 public:
  Axis(int from, int to) {
    const double step = static_cast<double>(from) / to;
    for (int j = 0; j < to; ++j) {
      const double start = j * step, end = (j + 1) * step;
      Run run{static_cast<int>(start), 0, weights_.size()};
      for (int i = run.first; i < from && i < end; ++i) {
        const double overlap = std::min(end, i + 1.0) - std::max<double>(start, i);
        if (overlap <= 1e-9) {
          if (run.count == 0) ++run.first;
          continue;
        }
        weights_.push_back(static_cast<float>(overlap / step));
        ++run.count;
      }
      runs_.push_back(run);
    }
  }
  // `stride` is the distance between neighbours along this side.
  template <class T>
  void shrink(const T* values, std::size_t stride, float* out, std::size_t out_stride) const {
    for (const Run& run : runs_) {
      const T* value = values + static_cast<std::size_t>(run.first) * stride;
      const float* weight = weights_.data() + run.weights;
      float sum = 0;
      for (int i = 0; i < run.count; ++i, value += stride) sum += weight[i] * *value;
      *out = sum;
      out += out_stride;
    }
  }

 private:
  struct Run {
    int first, count;
    std::size_t weights;
  };
  std::vector<Run> runs_;
  std::vector<float> weights_;
};

using Bytes = std::vector<std::uint8_t>;

// Makes a picture smaller; each new pixel is the mean of its area.
class Shrink {
 public:
  Shrink(int w, int h, int to_w, int to_h)
      : w_(w), h_(h), to_w_(to_w), to_h_(to_h), across_(w, to_w), down_(h, to_h) {
    narrow_.resize(static_cast<std::size_t>(to_w) * static_cast<std::size_t>(h));
    small_.resize(static_cast<std::size_t>(to_w) * static_cast<std::size_t>(to_h));
  }
  const std::vector<float>& operator()(const std::uint8_t* picture) {
    const auto w = static_cast<std::size_t>(w_), to_w = static_cast<std::size_t>(to_w_);
    for (std::size_t row = 0; row < static_cast<std::size_t>(h_); ++row) {
      across_.shrink(picture + row * w, 1, narrow_.data() + row * to_w, 1);
    }
    for (std::size_t column = 0; column < to_w; ++column) {
      down_.shrink(narrow_.data() + column, to_w, small_.data() + column, to_w);
    }
    return small_;
  }

 private:
  int w_, h_, to_w_, to_h_;
  Axis across_, down_;
  std::vector<float> narrow_, small_;
};

std::uint8_t byte(float value) {
  return static_cast<std::uint8_t>(std::clamp(std::round(value), 0.0f, 255.0f));
}

void append(Bytes& all, const std::vector<float>& values) {
  for (const float value : values) all.push_back(byte(value));
}

}  // namespace

class PicsReader {
 public:
  static Pics sized(const VideoInfo& info) {
    Pics pics;
    pics.fps = analysed_fps(info.fps);
    const Sides sides = long_sides(info.width, info.height);
    const bool wide = info.height < info.width;
    pics.w = wide ? sides.full : 180;
    pics.h = wide ? 180 : sides.full;
    pics.w64 = wide ? sides.grey : 64;
    pics.h64 = wide ? 64 : sides.grey;
    pics.w16 = wide ? sides.cells : 16;
    pics.h16 = wide ? 16 : sides.cells;
    return pics;
  }

  // Reads from a frame on.
  PicsReader(const VideoInfo& info, int first) : pics_(sized(info)) {
    const double frames = std::min(info.duration * pics_.fps - first + 60, kExpected);
    if (!(frames > 0)) return;
    const auto reserve = [&](auto& list, int a_frame) {
      list.reserve(static_cast<std::size_t>(frames) * static_cast<std::size_t>(a_frame));
    };
    reserve(pics_.grey_, pics_.w64 * pics_.h64);
    reserve(pics_.cells_, pics_.w16 * pics_.h16);
    reserve(pics_.edges_, Pics::kGridW * Pics::kGridH);
    reserve(pics_.white_, Pics::kGridW * Pics::kGridH);
    reserve(pics_.cols_, pics_.w);
  }

  const Pics& pics() const { return pics_; }
  Pics take() { return std::move(pics_); }
  std::size_t frame_bytes() const { return 6 * plane(); }

  // Adds the frames of `more`, which begins with the last one of `all`; false when it does not.
  static bool join(Pics& all, const Pics& more) {
    if (all.n == 0 || more.n == 0 || !std::ranges::equal(all.grey(all.n - 1), more.grey(0)) ||
        !std::ranges::equal(all.cells(all.n - 1), more.cells(0))) {
      return false;
    }
    const auto add = [&](auto list) {
      const auto& from = more.*list;
      auto& to = all.*list;
      const auto a_frame = static_cast<std::ptrdiff_t>(from.size()) / more.n;
      to.insert(to.end(), from.begin() + a_frame, from.end());
    };
    add(&Pics::grey_);
    add(&Pics::edges_);
    add(&Pics::white_);
    add(&Pics::p10_);
    add(&Pics::p90_);
    add(&Pics::cells_);
    add(&Pics::cols_);
    all.n += more.n - 1;
    return true;
  }

  void add(std::string_view frame) {
    if (frame.size() < frame_bytes()) return;
    const auto* const green = reinterpret_cast<const std::uint8_t*>(frame.data());
    const auto *const blue = green + 2 * plane(), *const red = blue + 2 * plane();
    const auto *const edges = green + plane(), *const white = blue + plane(),
                      *const grey = red + plane();
    append(pics_.grey_, to_grey_(grey));
    append(pics_.edges_, to_grid_(edges));
    append(pics_.white_, to_grid_(white));
    add_colours(red, green, blue);
    add_columns(grey);
    add_levels(grey);
    ++pics_.n;
  }

 private:
  std::size_t plane() const {
    return static_cast<std::size_t>(pics_.w) * static_cast<std::size_t>(pics_.h);
  }

  void add_colours(const std::uint8_t* red, const std::uint8_t* green, const std::uint8_t* blue) {
    const std::size_t first = pics_.cells_.size(), count = pics_.cells_.size() + cells();
    pics_.cells_.resize(count);
    Pixel* const pixels = pics_.cells_.data() + first;
    const auto put = [&](const std::uint8_t* from, std::uint8_t Pixel::*channel) {
      const auto& values = to_cells_(from);
      for (std::size_t i = 0; i < values.size(); ++i) pixels[i].*channel = byte(values[i]);
    };
    put(red, &Pixel::r);
    put(green, &Pixel::g);
    put(blue, &Pixel::b);
  }
  std::size_t cells() const {
    return static_cast<std::size_t>(pics_.w16) * static_cast<std::size_t>(pics_.h16);
  }

  void add_columns(const std::uint8_t* grey) {
    const auto w = static_cast<std::size_t>(pics_.w);
    sums_.assign(w, 0);
    for (std::size_t at = 0; at < plane(); at += w) {
      for (std::size_t column = 0; column < w; ++column) sums_[column] += grey[at + column];
    }
    for (const auto sum : sums_) {
      pics_.cols_.push_back(static_cast<float>(sum) / static_cast<float>(pics_.h));
    }
  }

  void add_levels(const std::uint8_t* grey) {
    std::array<std::size_t, 256> counts{};
    for (std::size_t i = 0; i < plane(); ++i) ++counts[grey[i]];
    const auto level = [&](std::size_t tenths) {
      std::size_t darker = 0;
      for (std::size_t i = 0; i < 255; ++i) {
        darker += counts[i];
        if (darker > plane() * tenths / 10) return static_cast<std::uint8_t>(i);
      }
      return std::uint8_t{255};
    };
    pics_.p10_.push_back(level(1));
    pics_.p90_.push_back(level(9));
  }

  Pics pics_;
  Shrink to_grey_{pics_.w, pics_.h, pics_.w64, pics_.h64};
  Shrink to_grid_{pics_.w, pics_.h, Pics::kGridW, Pics::kGridH};
  Shrink to_cells_{pics_.w, pics_.h, pics_.w16, pics_.h16};
  std::vector<std::uint32_t> sums_;
};

double analysed_fps(double video_fps) {
  constexpr double kFewestASecond = 0.01;  // what tells of fewer is damaged
  return video_fps >= kFewestASecond && video_fps <= 30.5 ? video_fps : 30;
}

std::string rate_filter(double video_fps) {
  const double fps = analysed_fps(video_fps);
  return std::abs(fps - video_fps) <= 0.01 ? "" : "fps=" + number_text(fps) + ",";
}

// The frame's colours above its edges, its share of white, and its greys, which take the places of
// green, blue and red: one run of ffmpeg gives all at once.
std::string pics_filter(const VideoInfo& info) {
  const Pics pics = PicsReader::sized(info);
  const std::string scale =
      "scale=" + std::to_string(pics.w) + ":" + std::to_string(pics.h) + ":flags=area";
  // Without its first step ffmpeg may make the whole picture grey before it looks at the colours.
  return "[0:v]format=yuv420p," + rate_filter(info.fps) + "split=2[a][b];[a]" + scale +
         ",split=2[c][g];[c]format=gbrp[col];[g]format=gray,split=2[y1][y2];[y1]edgedetect[e];"
         "[b]format=gray,lut=c0=if(gt(val\\," +
         std::to_string(kLight) + ")\\,255\\,0)," + scale +
         "[wm];[e][wm][y2]mergeplanes=0x001020:gbrp[m];[col][m]vstack";
}

namespace {

// Frames that one run of ffmpeg reads.
struct Stretch {
  int first = 0;
  std::optional<int> count = {};  // none for all that follow
};

Result<Pics> read_stretch(const Tools& tools, const std::filesystem::path& video,
                          const VideoInfo& info, const Stretch& stretch, const Cancel& cancel,
                          const std::function<void()>& on_frame) {
  PicsReader reader(info, stretch.first);
  Args args;
  // Half a frame early, so that rounded times lose none.
  if (stretch.first > 0) {
    args = Args{"-ss", number_text((stretch.first - 0.5) / reader.pics().fps, 6)};
  }
  args = args + input(video) + Args{"-an", "-sn", "-filter_complex", pics_filter(info)};
  if (stretch.first > 0 || stretch.count) args = args + Args{"-fps_mode", "passthrough"};
  if (stretch.count) args = args + Args{"-frames:v", std::to_string(*stretch.count)};
  args = args + Args{"-f", "rawvideo", "-pix_fmt", "gbrp", "pipe:1"};
  const auto read = stream(tools, args, reader.frame_bytes(), cancel, [&](std::string_view frame) {
    reader.add(frame);
    on_frame();
  });
  if (!read) return fail(read.error());
  return reader.take();
}

// Where to divide a video: most of ffmpeg's work on it keeps a single core busy.
std::vector<Stretch> stretches(const VideoInfo& info, double frames) {
  constexpr double kWorthIt = 240;
  // Dropped frames are counted from the start.
  const double parts = rate_filter(info.fps).empty() ? std::clamp(frames / kWorthIt, 1.0, 4.0) : 1;
  const int count = static_cast<int>(frames / std::floor(parts));
  std::vector<Stretch> all;
  for (int i = 0; i < static_cast<int>(parts); ++i) {
    // Each begins with the last frame of the one before.
    all.push_back({std::max(i * count - 1, 0), i == 0 ? count : count + 1});
  }
  all.back().count.reset();
  return all;
}

}  // namespace

Result<Pics> read_pics(const Tools& tools, const std::filesystem::path& video,
                       const VideoInfo& info, const Bar& bar, const Cancel& cancel) {
  const double told = info.duration * analysed_fps(info.fps);
  const double expected = told > 1 ? std::min(told, kMostExpected) : 1;  // also where none is told
  const Bar forward{only_forward(bar.report), bar.from, bar.to, bar.sentence};
  std::atomic<int> frames = 0;
  const auto on_frame = [&] {
    if (++frames % kFewest == 0) forward.at(std::min(frames / expected, 1.0));
  };

  const auto parts = stretches(info, expected);
  std::vector<Result<Pics>> read(parts.size());
  in_parallel(parts.size(), [&](std::size_t i) {
    read[i] = read_stretch(tools, video, info, parts[i], cancel, on_frame);
  });
  for (const auto& part : read) {
    if (!part) return fail(part.error());
  }
  Pics all = std::move(*read[0]);
  bool fits = true;
  for (std::size_t i = 1; i < read.size(); ++i) {
    fits = fits && all.n == parts[i].first + 1 && PicsReader::join(all, *read[i]);
    read[i] = Pics();
  }
  if (!fits) {
    // The frames do not come as evenly as the file says.
    all = Pics();
    auto whole = read_stretch(tools, video, info, {}, cancel, on_frame);
    if (!whole) return whole;
    all = std::move(*whole);
  }
  if (all.n < kFewest) return fail("This video is too short to learn from.");
  return all;
}

}  // namespace ovr::style
