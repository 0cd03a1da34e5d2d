/*
 * Computes the steps of a neural network on plain float arrays, in which the channels of a pixel
 * lie side by side and rows follow each other. pack() has to arrange the weights before convolve()
 * or multiply() can use them; convolve() lays each window out as one row and leaves the sums to
 * multiply(), which cuts the work into small tiles. Convolutions to one channel and depthwise ones
 * take their weights unpacked. The caller owns all buffers, scratch lines included, and nothing is
 * kept between calls.
 */
#include "matte/kernels.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "matte/fast.h"

#define MATTE_UNROLL _Pragma("GCC unroll 25")  // or sums would not stay in registers

namespace matte {
namespace {

// Eight floats handled as one value. aligned(4) allows it at the address of any float, and
// may_alias lets it stand for memory that is declared as float.
typedef float Eight __attribute__((vector_size(32), aligned(4), may_alias));

MATTE_INLINE const Eight& eight(const float* at) { return *reinterpret_cast<const Eight*>(at); }
MATTE_INLINE Eight& eight(float* at) { return *reinterpret_cast<Eight*>(at); }

// Adding a number to an empty vector spreads it over all eight places; the choice is then made for
// each place by itself.
MATTE_INLINE void least(Eight& value, float most) { value = value < most ? value : Eight{} + most; }
// Applies the activation that follows a layer. Relu6 caps at 6 and falls through to Relu for the
// floor at 0. HardSwish is value · min(max(value + 3, 0), 6) / 6: 1 gives 4/6, while -3 and below
// give 0 and 3 and above stay as they are.
MATTE_INLINE void finish(Eight& value, Then then) {
  switch (then) {
    case Then::Relu6:
      least(value, 6);
      [[fallthrough]];
    case Then::Relu:
      value = value > 0.0f ? value : Eight{};
      return;
    case Then::HardSwish: {
      Eight gate = value + 3.0f;
      gate = gate > 0.0f ? gate : Eight{};
      least(gate, 6);
      value *= gate * (1.0f / 6);
      return;
    }
    case Then::Logistic:
      for (int i = 0; i < 8; ++i) value[i] = 1 / (1 + std::exp(-value[i]));
      return;
    case Then::Nothing:
      return;
  }
}

// Goes through the vector form, so single leftovers follow the same formulas as full groups of
// eight.
MATTE_INLINE float finish_one(float value, Then then) {
  Eight wide = Eight{} + value;
  finish(wide, then);
  return wide[0];
}

// Writes at most eight values, so tile() can pass its full column count for the first half.
// Writing eight when fewer are left would spill into the next row or past the end.
MATTE_INLINE void store(float* at, const Eight& value, int count) {
  if (count >= 8) {
    eight(at) = value;
  } else {
    for (int i = 0; i < count; ++i) at[i] = value[i];
  }
}

// A few rows by one group of columns, all of whose sums stay in registers.
template <int kRows>
MATTE_INLINE void tile(const float* rows, int depth, const float* group, const float* bias,
                       int columns, Then then, float* out, std::size_t stride) {
  // Six rows need 12 sums; with the two weight vectors and one spread input value that makes 15 of
  // the 16 vector registers of x86-64-v3.
  Eight low[kRows], high[kRows];
  MATTE_UNROLL for (int r = 0; r < kRows; ++r) {
    // Sixteen biases are read even if fewer columns are wanted, so the array must reach to the end
    // of its last group.
    low[r] = eight(bias);
    high[r] = eight(bias + 8);
  }
  for (int d = 0; d < depth; ++d) {
    const Eight a = eight(group + d * kGroup), b = eight(group + d * kGroup + 8);
    MATTE_UNROLL for (int r = 0; r < kRows; ++r) {
      // One input value meets the weights of all columns in the group at once, which is why pack()
      // puts those side by side.
      const float value = rows[r * static_cast<std::size_t>(depth) + d];
      low[r] += a * value;
      high[r] += b * value;
    }
  }
  MATTE_UNROLL for (int r = 0; r < kRows; ++r) {
    finish(low[r], then);
    store(out + r * stride, low[r], columns);
    // With eight columns or fewer the second half holds only padding and has no place in the
    // output.
    if (columns <= 8) continue;
    finish(high[r], then);
    store(out + r * stride + 8, high[r], columns - 8);
  }
}

// The same for groups of which only the first half is in use.
template <int kRows>
MATTE_INLINE void narrow_tile(const float* rows, int depth, const float* group, const float* bias,
                              int columns, Then then, float* out, std::size_t stride) {
  Eight sum[kRows];
  MATTE_UNROLL for (int r = 0; r < kRows; ++r) sum[r] = eight(bias);
  for (int d = 0; d < depth; ++d) {
    const Eight a = eight(group + d * kGroup);
    MATTE_UNROLL for (int r = 0; r < kRows; ++r) sum[r] +=
        a * rows[r * static_cast<std::size_t>(depth) + d];
  }
  MATTE_UNROLL for (int r = 0; r < kRows; ++r) {
    finish(sum[r], then);
    store(out + r * stride, sum[r], columns);
  }
}

// Which part of a window lies in the picture.
struct Part {
  int begin = 0, end = 0;
};
MATTE_INLINE Part part_inside(int first, int length, int limit) {
  // A window of 3 starting at -1 gives 1 to 3, and one starting at 8 of 10 gives 0 to 2. Wholly
  // outside, begin is not below end, which callers must take as empty.
  return {std::max(0, -first), std::min(length, limit - first)};
}

}  // namespace

// Counts whole groups, so `packed` needs room for the unused columns of the last one too.
std::size_t packed_size(int depth, int columns) {
  return static_cast<std::size_t>((columns + kGroup - 1) / kGroup) * kGroup * depth;
}

// Weights come with all depths of one column together and leave with all columns of one group
// together, depth after depth, so a tile reads them straight through. The zeros fill the unused
// columns, which tiles load like the others.
void pack(const float* weights, int depth, int columns, float* packed) {
  std::fill_n(packed, packed_size(depth, columns), 0.0f);
  for (int c = 0; c < columns; ++c) {
    float* group = packed + static_cast<std::size_t>(c / kGroup) * kGroup * depth + c % kGroup;
    for (int d = 0; d < depth; ++d) {
      group[d * kGroup] = weights[static_cast<std::size_t>(c) * depth + d];
    }
  }
}

// Each output is the bias plus the sum of a row's values times a column's weights, put through
// `then`. `out` must not overlap `rows`, because every group of columns reads the rows again.
MATTE_FAST void multiply(const float* rows, std::size_t count, int depth, const float* packed,
                         const float* bias, int columns, Then then, float* out) {
  constexpr std::size_t kStep = 6;
  // Few weights stay close while many rows pass by; of many weights, one group does.
  const bool rows_first = static_cast<std::size_t>(depth) * columns <= 8192;
  const int groups = (columns + kGroup - 1) / kGroup;
  const std::size_t steps = (count + kStep - 1) / kStep;
  const std::size_t total = steps * groups;
  // One counter serves both loop orders. With 3 steps and 2 groups, rows first visits step 0 with
  // groups 0 and 1, then step 1; otherwise group 0 passes over steps 0, 1 and 2 before group 1
  // begins.
  for (std::size_t i = 0; i < total; ++i) {
    const std::size_t row = kStep * (rows_first ? i / groups : i % steps);
    const int g = static_cast<int>(rows_first ? i % groups : i / steps);
    const float* from = rows + row * depth;
    const float* group = packed + static_cast<std::size_t>(g) * kGroup * depth;
    const int wide = std::min(kGroup, columns - g * kGroup);
    float* to = out + row * columns + g * kGroup;
    // Of 13 rows the third step has only one left. Such rows are taken singly, as a tile of six
    // would read and write past the end.
    const std::size_t left = std::min(kStep, count - row);
    if (left == kStep && wide > 8) {
      tile<kStep>(from, depth, group, bias + g * kGroup, wide, then, to, columns);
    } else if (left == kStep) {
      narrow_tile<kStep>(from, depth, group, bias + g * kGroup, wide, then, to, columns);
    } else {
      for (std::size_t r = 0; r < left; ++r) {
        tile<1>(from + r * depth, depth, group, bias + g * kGroup, wide, then, to + r * columns,
                columns);
      }
    }
  }
}

void convolve(const float* in, const Size& from, const Window& window, const float* packed,
              const float* bias, Then then, float* out, const Size& to, float* line) {
  // A window is treated as one long row: 3 by 3 with 8 channels has a depth of 72. `line` must
  // hold to.width such rows.
  const int depth = window.height * window.width * from.channels;
  // Here each pixel already is a row of the right depth, so nothing has to be copied.
  if (window.height == 1 && window.width == 1 && window.step == 1) {
    multiply(in, from.pixels(), depth, packed, bias, to.channels, then, out);
    return;
  }
  const std::size_t row_size = static_cast<std::size_t>(from.width) * from.channels;
  for (int y = 0; y < to.height; ++y) {
    float* at = line;
    const int top = y * window.step - window.top;
    for (int x = 0; x < to.width; ++x) {
      const int left = x * window.step - window.left;
      const Part part = part_inside(left, window.width, from.width);
      for (int wy = 0; wy < window.height; ++wy, at += window.width * from.channels) {
        const int row = top + wy;
        const bool inside = row >= 0 && row < from.height && part.begin < part.end;
        // `line` still holds the windows of the row before, so whatever the copy below does not
        // cover has to be zeroed. Rows that lie fully inside skip this.
        if (!inside || part.end - part.begin < window.width) {
          std::fill_n(at, window.width * from.channels, 0.0f);
        }
        if (!inside) continue;
        std::memcpy(
            at + part.begin * from.channels,
            in + row * row_size + static_cast<std::size_t>(left + part.begin) * from.channels,
            sizeof(float) * (part.end - part.begin) * from.channels);
      }
    }
    multiply(line, to.width, depth, packed, bias, to.channels, then,
             out + static_cast<std::size_t>(y) * to.width * to.channels);
  }
}

// For a single output channel packing would leave most of each group empty, so windows are read
// where they lie. What is outside the picture is left out of the sum, which equals padding with
// zeros.
MATTE_FAST void convolve_to_one(const float* in, const Size& from, const Window& window,
                                const float* weights, float bias, Then then, float* out,
                                const Size& to) {
  const int channels = from.channels;
  for (int y = 0; y < to.height; ++y) {
    const int top = y * window.step - window.top;
    const Part rows = part_inside(top, window.height, from.height);
    for (int x = 0; x < to.width; ++x) {
      const int left = x * window.step - window.left;
      const Part columns = part_inside(left, window.width, from.width);
      // Full eights gather in `wide` and the rest in `sum`, which starts from the bias so that it
      // counts once; the two are joined after the last row.
      Eight wide = {};
      float sum = bias;
      for (int wy = rows.begin; wy < rows.end; ++wy) {
        const float* pixel =
            in +
            (static_cast<std::size_t>(top + wy) * from.width + left + columns.begin) * channels;
        const float* weight = weights + (wy * window.width + columns.begin) * channels;
        const int count = (columns.end - columns.begin) * channels;
        int i = 0;
        for (; i + 8 <= count; i += 8) wide += eight(pixel + i) * eight(weight + i);
        for (; i < count; ++i) sum += pixel[i] * weight[i];
      }
      for (int i = 0; i < 8; ++i) sum += wide[i];
      out[static_cast<std::size_t>(y) * to.width + x] = finish_one(sum, then);
    }
  }
}

namespace {

// One line of the output from `kSide` lines of the input, whose weights stay in registers for some
// pixels in a row.
template <int kSide>
MATTE_INLINE void depthwise_line(const float* const* rows, int channels, int step,
                                 const float* weights, const float* bias, Then then, float* out,
                                 int width) {
  constexpr int kPixels = 8;
  for (int begin = 0; begin < width; begin += kPixels) {
    const int end = std::min(begin + kPixels, width);
    // Reads and writes full eights, so the channels must be a multiple of 8, with weights and
    // biases to match.
    for (int c = 0; c < channels; c += 8) {
      Eight weight[kSide * kSide];
      MATTE_UNROLL for (int i = 0; i < kSide * kSide; ++i) weight[i] =
          eight(weights + i * channels + c);
      const Eight start = eight(bias + c);
      for (int x = begin; x < end; ++x) {
        Eight sum = start;
        MATTE_UNROLL for (int wy = 0; wy < kSide; ++wy) {
          // No check for the picture's edges is needed: each row comes with its padding, and pixel
          // x starts at x · step in it.
          const float* pixel = rows[wy] + static_cast<std::size_t>(x * step) * channels + c;
          MATTE_UNROLL for (int wx = 0; wx < kSide; ++wx) {
            sum += eight(pixel + wx * channels) * weight[wy * kSide + wx];
          }
        }
        finish(sum, then);
        eight(out + static_cast<std::size_t>(x) * channels + c) = sum;
      }
    }
  }
}

}  // namespace

// Each channel is filtered by its own weights. Input lines are copied with their padding into a
// ring of `side` places, so each is prepared once although several output lines use it. `lines`
// needs side · width · channels floats, and the window must be square with a side of 3 or 5.
MATTE_FAST void convolve_depthwise(const float* in, const Size& from, const Window& window,
                                   const float* weights, const float* bias, Then then, float* out,
                                   const Size& to, float* lines) {
  const int side = window.height, channels = from.channels;
  const int width = (to.width - 1) * window.step + side;  // with what lies beyond the edges
  const std::size_t line = static_cast<std::size_t>(width) * channels;
  // How many input pixels fit behind the left padding; the places after them stay zero as the
  // right padding.
  const int inside = std::min(from.width, width - window.left);
  // The lines in use, each with its edges; they take turns in as many places.
  const float* rows[kMostDepthwise];
  int next = -window.top;
  for (int y = 0; y < to.height; ++y) {
    const int top = y * window.step - window.top;
    for (next = std::max(next, top); next < top + side; ++next) {
      float* place = lines + static_cast<std::size_t>(next + window.top) % side * line;
      std::fill_n(place, line, 0.0f);
      // Lines above or below the picture keep their zeros.
      if (next < 0 || next >= from.height) continue;
      std::copy_n(in + static_cast<std::size_t>(next) * from.width * channels,
                  static_cast<std::size_t>(inside) * channels, place + window.left * channels);
    }
    // Puts the ring back in order from top to bottom, since the topmost line may sit in any place.
    for (int i = 0; i < side; ++i) {
      rows[i] = lines + static_cast<std::size_t>(top + i + window.top) % side * line;
    }
    float* to_line = out + static_cast<std::size_t>(y) * to.width * channels;
    if (side == 3) {
      depthwise_line<3>(rows, channels, window.step, weights, bias, then, to_line, to.width);
    } else {
      depthwise_line<5>(rows, channels, window.step, weights, bias, then, to_line, to.width);
    }
  }
}

// `out` may be `a` or `b` itself, as each place is read before it is written and not needed
// afterwards.
MATTE_FAST void add(const float* a, const float* b, std::size_t count, Then then, float* out) {
  std::size_t i = 0;
  for (; i + 8 <= count; i += 8) {
    Eight sum = eight(a + i) + eight(b + i);
    finish(sum, then);
    eight(out + i) = sum;
  }
  for (; i < count; ++i) out[i] = finish_one(a[i] + b[i], then);
}

MATTE_FAST void apply(const float* in, std::size_t count, Then then, float* out) {
  std::size_t i = 0;
  for (; i + 8 <= count; i += 8) {
    Eight value = eight(in + i);
    finish(value, then);
    eight(out + i) = value;
  }
  for (; i < count; ++i) out[i] = finish_one(in[i], then);
}

MATTE_FAST void scale_channels(const float* in, std::size_t pixels, int channels,
                               const float* factors, float* out) {
  for (std::size_t p = 0; p < pixels; ++p, in += channels, out += channels) {
    for (int c = 0; c < channels; ++c) out[c] = in[c] * factors[c];
  }
}

// `pixels` must be above zero, or the division gives no number.
MATTE_FAST void mean(const float* in, std::size_t pixels, int channels, float* out) {
  std::fill_n(out, channels, 0.0f);
  for (std::size_t p = 0; p < pixels; ++p, in += channels) {
    for (int c = 0; c < channels; ++c) out[c] += in[c];
  }
  for (int c = 0; c < channels; ++c) out[c] /= static_cast<float>(pixels);
}

// Takes the largest of each 2 by 2 block, channel by channel. The input must be exactly twice as
// wide and high as `to`; `in` moves on by two lines for each line written.
MATTE_FAST void shrink_to_largest(const float* in, const Size& to, float* out) {
  const int channels = to.channels, line = 2 * to.width * channels;
  for (int y = 0; y < to.height; ++y, in += 2 * line) {
    for (int x = 0; x < to.width; ++x) {
      const float *above = in + 2 * x * channels, *below = above + line;
      for (int c = 0; c < channels; ++c) {
        *out++ = std::max(std::max(above[c], above[c + channels]),
                          std::max(below[c], below[c + channels]));
      }
    }
  }
}

// Appends zero channels to each pixel. `channels` must be at least from.channels, and `out` has to
// be a separate buffer, since the longer pixels would overrun input not yet read.
void widen(const float* in, const Size& from, int channels, float* out) {
  for (std::size_t i = 0; i < from.pixels(); ++i, in += from.channels) {
    out = std::fill_n(std::copy_n(in, from.channels, out), channels - from.channels, 0.0f);
  }
}

void enlarge_twice(const float* in, const Size& from, float* out) {
  const int channels = from.channels;
  const std::size_t row = static_cast<std::size_t>(from.width) * channels;
  for (int y = 0; y < 2 * from.height; ++y) {
    // Pixels are compared by their centres: three quarters of the nearer row, a quarter of the
    // next.
    const int near = y / 2, next = std::clamp(near + (y % 2 ? 1 : -1), 0, from.height - 1);
    // Pixel 3 lies in input pixel 1 and leans to 2, pixel 2 leans to 0. At the border the
    // neighbour is the pixel itself, so the edge repeats.
    for (int x = 0; x < 2 * from.width; ++x, out += channels) {
      const int left = x / 2, beside = std::clamp(left + (x % 2 ? 1 : -1), 0, from.width - 1);
      const float* a = in + near * row + static_cast<std::size_t>(left) * channels;
      const float* b = in + near * row + static_cast<std::size_t>(beside) * channels;
      const float* c = in + next * row + static_cast<std::size_t>(left) * channels;
      const float* d = in + next * row + static_cast<std::size_t>(beside) * channels;
      for (int i = 0; i < channels; ++i) {
        // The shares are products of 3/4 and 1/4: 9/16, twice 3/16 and 1/16, together 1, so even
        // areas keep their value.
        out[i] = 0.5625f * a[i] + 0.1875f * (b[i] + c[i]) + 0.0625f * d[i];
      }
    }
  }
}

// Trades channels for size: each input pixel holds four output pixels in the order top left, top
// right, bottom left, bottom right. Output row 1, column 2 comes from input pixel 1, block 2. The
// sides of `to` must be even.
void spread_depth(const float* in, const Size& to, float* out) {
  const std::size_t bytes = sizeof(float) * to.channels;
  for (int y = 0; y < to.height; ++y) {
    for (int x = 0; x < to.width; ++x, out += to.channels) {
      const std::size_t pixel = static_cast<std::size_t>(y / 2) * (to.width / 2) + x / 2;
      std::memcpy(out, in + (pixel * 4 + (y % 2) * 2 + x % 2) * to.channels, bytes);
    }
  }
}

}  // namespace matte
