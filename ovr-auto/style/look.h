#pragma once
#include <array>
#include <filesystem>
#include <span>
#include <string>
#include <vector>

#include "ovr-auto/style/pics.h"
#include "ovr-core/json.h"

// The colours of pictures, and the grade that makes some look like others.
namespace ovr::style {

// Five changes of all colours, from -1 to 1; 0 changes nothing.
struct Grade {
  double exposure = 0, contrast = 0, saturation = 0, temperature = 0, tint = 0;
  bool operator==(const Grade&) const = default;
  Json to_json() const;  // in hundredths, without those that are 0
};

struct Look {
  double luma = 0, contrast = 0, chroma = 0, warmth = 0;  // warmth may be negative
  Json to_json() const;
};

// Of red, of green and of blue the values that 5, 25, 50, 75 and 95 % of the pixels lie below, then
// twice the mean chroma.
using ColourStats = std::array<double, 16>;

// Both describe the pixels as the grade leaves them.
Look look_summary(std::span<const Pixel> pixels, const Grade& grade = {});
ColourStats colour_stats(std::span<const Pixel> pixels, const Grade& grade = {});

// Whether such numbers are those of black and white pictures.
bool is_grey(std::span<const double> stats);

// The grade that brings the pixels nearest to such numbers.
Grade fit_grade(std::span<const Pixel> pixels, std::span<const double> target);

// The pictures that a video shows at these moments, row by row, each squeezed to `w` x `h`. A
// moment behind the end gives none. Moments are in order. Starts several runs of ffmpeg at once
// when they lie further apart than `kCloseMoments` seconds.
using Grab = std::vector<Pixel>;
inline constexpr double kCloseMoments = 2;
Result<std::vector<Grab>> grab_rgb(const Tools& tools, const std::filesystem::path& video,
                                   std::span<const double> moments, int w, int h,
                                   const Cancel& cancel);
std::vector<Pixel> rgb_pixels(std::span<const Grab> grabs);  // of all of them

std::string hex(const Pixel& pixel);  // "#" and six digits

}  // namespace ovr::style
