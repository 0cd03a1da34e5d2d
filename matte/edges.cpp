/*
 * Turns a small mask into a matte of the full picture's size. refine() first has find_mixes() fit,
 * for the window round each small pixel, a linear formula from colour to mask, then average()
 * smooths these formulas over the same window size. mix_line() stretches them to the large picture
 * and applies them to its own colours. Both window passes keep running sums, so their cost does
 * not grow with kRadius.
 */
#include "matte/edges.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "matte/fast.h"

// A guided filter: within each small window the mask is taken for a mix of the colours there, so it
// changes where they do. The mixes are found on the small copy and applied to the large picture.
namespace matte {
namespace {

constexpr int kRadius = 5;
// Added to the variance of each colour, about 13 on the scale of 0 to 255 squared. In a window of
// one flat colour the variances are 0, so the factors become 0 and the mix is just the mean of the
// mask; without it the division in solve() would be by zero.
constexpr float kSmooth = 0.0002f * 255 * 255;  // how different colours have to be to count

// What is summed up of each pixel: the three colours, their products, the mask and its products
// with the colours. All are whole numbers below 2^24, so sums of floats stay exact.
constexpr int kSums = 16;

MATTE_INLINE void products(const Picture& small, const std::vector<float>& mask, int y, int x,
                           float* out) {
  const float r = small[0].row(y)[x], g = small[1].row(y)[x], b = small[2].row(y)[x];
  // Rounding to whole numbers lets a running sum give back exactly what it took in. The largest
  // sum, 11 · 11 · 65025 = 7868025 for mask values up to 1, is still below 2^24.
  const float m = std::round(
      mask[static_cast<std::size_t>(y) * static_cast<std::size_t>(small[0].width) + x] * 255);
  // The three zeros only fill the row up to kSums.
  const float values[kSums] = {r,     g,     b,     m,     r * r, r * g, r * b, g * g,
                               g * b, b * b, r * m, g * m, b * m, 0,     0,     0};
  std::memcpy(out, values, sizeof values);
}

// The mix of a window: mask = red · r + green · g + blue · b + rest.
MATTE_INLINE void solve(const float* sums, float count, float* mix) {
  float mean[kSums];
  for (int i = 0; i < kSums; ++i) mean[i] = sums[i] / count;
  const float r = mean[0], g = mean[1], b = mean[2], m = mean[3];
  // Variances and covariances, each the mean of a product less the product of the means.
  const float rr = mean[4] - r * r + kSmooth, rg = mean[5] - r * g, rb = mean[6] - r * b,
              gg = mean[7] - g * g + kSmooth, gb = mean[8] - g * b, bb = mean[9] - b * b + kSmooth;
  const float mr = mean[10] - r * m, mg = mean[11] - g * m, mb = mean[12] - b * m;
  // The cofactors of the symmetric 3 by 3 matrix; divided by its determinant they form the
  // inverse, which turns the covariances with the mask into the three factors.
  const float a = gg * bb - gb * gb, c = rb * gb - rg * bb, d = rg * gb - rb * gg;
  const float e = rr * bb - rb * rb, f = rg * rb - rr * gb, h = rr * gg - rg * rg;
  const float whole = 1 / (rr * a + rg * c + rb * d);
  mix[0] = (a * mr + c * mg + d * mb) * whole;
  mix[1] = (c * mr + e * mg + f * mb) * whole;
  mix[2] = (d * mr + f * mg + h * mb) * whole;
  // The rest is chosen so that the mean colour of the window gives the mean of its mask.
  mix[3] = m - mix[0] * r - mix[1] * g - mix[2] * b;
}

// Sums over the window round each pixel of a line, from the sums of its columns.
template <int kValues, class Use>
MATTE_INLINE void slide(const float* columns, int width, Use& use) {
  // Starts with columns 0 to 4, as the loop below adds column x + 5 before each use. At x = 6
  // column 11 comes in and column 0 goes out, which leaves the eleven columns 1 to 11.
  float sums[kValues] = {};
  for (int x = 0; x < std::min(kRadius, width); ++x) {
    for (int i = 0; i < kValues; ++i) sums[i] += columns[x * kValues + i];
  }
  for (int x = 0; x < width; ++x) {
    if (x + kRadius < width) {
      for (int i = 0; i < kValues; ++i) sums[i] += columns[(x + kRadius) * kValues + i];
    }
    if (x - kRadius - 1 >= 0) {
      for (int i = 0; i < kValues; ++i) sums[i] -= columns[(x - kRadius - 1) * kValues + i];
    }
    use.take(x, sums);
  }
}

// How many places of the window lie within the line: 6 at place 0 of a long line, 11 in its
// middle. Dividing by these true counts keeps borders from fading towards zero.
int inside(int at, int limit) {
  return std::min(at + kRadius, limit - 1) - std::max(at - kRadius, 0) + 1;
}

// Used by slide() in place of a lambda; `down` rows times across[x] columns is the number of
// pixels summed, 36 in the corner of a large picture.
struct Solve {
  const int* across;
  float down;
  float* mixes;
  MATTE_INLINE void take(int x, const float* sums) {
    solve(sums, down * static_cast<float>(across[x]), mixes + 4 * x);
  }
};
struct Mean {
  const int* across;
  float down;
  float* mixes;
  MATTE_INLINE void take(int x, const float* sums) {
    const float count = down * static_cast<float>(across[x]);
    for (int i = 0; i < 4; ++i) mixes[4 * x + i] = sums[i] / count;
  }
};

MATTE_FAST void find_mixes(const Picture& small, const std::vector<float>& mask, const int* across,
                           std::vector<float>& mixes) {
  const int width = small[0].width, height = small[0].height;
  std::vector<float> columns(static_cast<std::size_t>(width) * kSums);
  float one[kSums];
  // The rounds below zero only fill the column sums: row 0 enters at y = -5 and row 5 at y = 0,
  // the first line that is written. Row 0 leaves again at y = 6, its products computed anew
  // instead of stored.
  for (int y = -kRadius; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      float* column = columns.data() + x * kSums;
      if (y + kRadius < height) {
        products(small, mask, y + kRadius, x, one);
        for (int i = 0; i < kSums; ++i) column[i] += one[i];
      }
      if (y - kRadius - 1 >= 0) {
        products(small, mask, y - kRadius - 1, x, one);
        for (int i = 0; i < kSums; ++i) column[i] -= one[i];
      }
    }
    if (y < 0) continue;
    Solve use{across, static_cast<float>(inside(y, height)),
              mixes.data() + static_cast<std::size_t>(y) * width * 4};
    slide<kSums>(columns.data(), width, use);
  }
}

// A pixel lies in up to 121 windows, each with its own mix, and gets the mean of them all. The row
// loop works as in find_mixes(), here with four values for each pixel.
MATTE_FAST void average(const std::vector<float>& mixes, int width, int height, const int* across,
                        std::vector<float>& out) {
  const std::size_t row = static_cast<std::size_t>(width) * 4;
  std::vector<float> columns(row);
  for (int y = -kRadius; y < height; ++y) {
    if (y + kRadius < height) {
      const float* in = mixes.data() + static_cast<std::size_t>(y + kRadius) * row;
      for (std::size_t i = 0; i < row; ++i) columns[i] += in[i];
    }
    if (y - kRadius - 1 >= 0) {
      const float* old = mixes.data() + static_cast<std::size_t>(y - kRadius - 1) * row;
      for (std::size_t i = 0; i < row; ++i) columns[i] -= old[i];
    }
    if (y < 0) continue;
    Mean use{across, static_cast<float>(inside(y, height)),
             out.data() + static_cast<std::size_t>(y) * row};
    slide<4>(columns.data(), width, use);
  }
}

// Where the pixels of a longer line lie on a shorter one.
struct Place {
  int before = 0, after = 0;
  float share = 0;  // of the one after
};
std::vector<Place> places(int from, int to) {
  std::vector<Place> list;
  for (int i = 0; i < to; ++i) {
    // Lines up the centres of the pixels. From 2 to 4 pixels, place 1 lies at 1.5 · 0.5 - 0.5 =
    // 0.25, a quarter of the way from 0 to 1; place 3 would be at 1.25 and is held at 1.
    const float at = std::clamp(
        (static_cast<float>(i) + 0.5f) * static_cast<float>(from) / static_cast<float>(to) - 0.5f,
        0.0f, static_cast<float>(from - 1));
    const int before = static_cast<int>(at);
    list.push_back({before, std::min(before + 1, from - 1), at - static_cast<float>(before)});
  }
  return list;
}

MATTE_FAST void mix_line(const float* above, const float* below, float share, int width,
                         const Place* across, int out_width, float* line, const std::uint8_t* red,
                         const std::uint8_t* green, const std::uint8_t* blue, std::uint8_t* out) {
  // Blending the two rows once for the whole line leaves only the blend across to do for each
  // output pixel.
  for (int i = 0; i < 4 * width; ++i) line[i] = above[i] + share * (below[i] - above[i]);
  for (int x = 0; x < out_width; ++x) {
    const float *a = line + 4 * across[x].before, *b = line + 4 * across[x].after;
    const float part = across[x].share;
    // The stretched mix is smooth, but it meets the colours of the large picture here, which
    // brings in edges finer than the mask has.
    const float value = (a[0] + part * (b[0] - a[0])) * red[x] +
                        (a[1] + part * (b[1] - a[1])) * green[x] +
                        (a[2] + part * (b[2] - a[2])) * blue[x] + a[3] + part * (b[3] - a[3]);
    // What is nearly nothing or nearly whole becomes so.
    const float clear = (value - 0.08f * 255) / 0.84f;
    // Values up to 20.4 end as 0 and those from 234.6 as 255; 127.5 stays where it is. The added
    // half makes the cast round instead of cut.
    out[x] = static_cast<std::uint8_t>(std::min(255.0f, std::max(0.0f, clear)) + 0.5f);
  }
}

}  // namespace

Plane refine(const Mask& mask, const Picture& picture) {
  const Picture& small = mask.picture;
  const int width = small[0].width, height = small[0].height;
  std::vector<int> across;
  for (int x = 0; x < width; ++x) across.push_back(inside(x, width));
  // mask.values needs one value for each pixel of mask.picture, row by row. The second buffer is
  // needed because average() still reads old mixes after it has written new ones.
  std::vector<float> found(static_cast<std::size_t>(width) * height * 4), mixes(found.size());
  find_mixes(small, mask.values, across.data(), found);
  average(found, width, height, across.data(), mixes);

  Plane out(picture[0].width, picture[0].height);
  const auto columns = places(width, out.width), rows = places(height, out.height);
  std::vector<float> line(static_cast<std::size_t>(width) * 4);
  for (int y = 0; y < out.height; ++y) {
    const Place& row = rows[static_cast<std::size_t>(y)];
    mix_line(mixes.data() + static_cast<std::size_t>(row.before) * line.size(),
             mixes.data() + static_cast<std::size_t>(row.after) * line.size(), row.share, width,
             columns.data(), out.width, line.data(), picture[0].row(y), picture[1].row(y),
             picture[2].row(y), out.row(y));
  }
  return out;
}

}  // namespace matte
