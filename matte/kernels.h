#pragma once
#include <cstddef>

// The arithmetic of a net, on pictures whose channels lie side by side: [y][x][channel].
namespace matte {

enum class Then { Nothing, Relu, Relu6, HardSwish, Logistic };

struct Size {
  int height = 0, width = 0, channels = 0;
  std::size_t pixels() const { return static_cast<std::size_t>(height) * width; }
  std::size_t values() const { return pixels() * channels; }
  bool operator==(const Size&) const = default;
};

// How a small window moves over a picture; what lies beyond the edges is 0.
struct Window {
  int height = 1, width = 1, step = 1;
  int top = 0, left = 0;  // rows and columns of the first window that lie before the picture
};

// Weights as `multiply` reads them: groups of 16 columns, the last one filled up with 0.
constexpr int kGroup = 16;
std::size_t packed_size(int depth, int columns);
void pack(const float* weights, int depth, int columns, float* packed);  // from [column][depth]

// out[row][column] = then(bias[column] + rows[row] · weights[column]).
void multiply(const float* rows, std::size_t count, int depth, const float* packed,
              const float* bias, int columns, Then then, float* out);

// Each output channel sees all channels. `line` holds the windows of one row of the output.
void convolve(const float* in, const Size& from, const Window& window, const float* packed,
              const float* bias, Then then, float* out, const Size& to, float* line);
// The same with one output channel; `weights` is [y][x][channel].
void convolve_to_one(const float* in, const Size& from, const Window& window, const float* weights,
                     float bias, Then then, float* out, const Size& to);
// Each channel sees only itself; `weights` is [y][x][channel]. Windows are 3 x 3 or 5 x 5, and
// channels come in groups of 8. `lines` holds as many lines of the input as the window is high,
// with what lies beyond their edges.
constexpr int kMostDepthwise = 5;
void convolve_depthwise(const float* in, const Size& from, const Window& window,
                        const float* weights, const float* bias, Then then, float* out,
                        const Size& to, float* lines);

void add(const float* a, const float* b, std::size_t count, Then then, float* out);
void apply(const float* in, std::size_t count, Then then, float* out);
void scale_channels(const float* in, std::size_t pixels, int channels, const float* factors,
                    float* out);
void mean(const float* in, std::size_t pixels, int channels, float* out);
void shrink_to_largest(const float* in, const Size& to, float* out);      // of 2 x 2
void widen(const float* in, const Size& from, int channels, float* out);  // with empty channels
void enlarge_twice(const float* in, const Size& from, float* out);        // bilinear
void spread_depth(const float* in, const Size& to,
                  float* out);  // 4 groups of channels become 2 x 2

}  // namespace matte
