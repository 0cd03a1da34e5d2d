#include "app/references/look.h"

#include <algorithm>

namespace ovr::references {
namespace {

constexpr std::size_t kPictures = 12;  // of all clips together
constexpr double kStrength = 0.7;      // how much of the grade the page uses

style::ColourStats mean(const std::vector<style::ColourStats>& videos) {
  style::ColourStats sum{};
  for (const auto& video : videos) {
    for (std::size_t i = 0; i < sum.size(); ++i) {
      sum[i] += video[i] / static_cast<double>(videos.size());
    }
  }
  return sum;
}

// Spread over the middle of a clip: its ends are often dark.
std::vector<double> moments(double duration, std::size_t count) {
  std::vector<double> all;
  for (std::size_t i = 0; i < count; ++i) {
    const double at = (static_cast<double>(i) + 0.5) / static_cast<double>(count);
    all.push_back(duration * (0.1 + 0.8 * at));
  }
  return all;
}

}  // namespace

Result<Json> match_look(const Tools& tools, const std::vector<style::ColourStats>& videos,
                        const std::vector<Clip>& clips, const Report& report,
                        const Cancel& cancel) {
  constexpr const char* looking = "Looking at your clips…";
  constexpr int width = 16, height = 28;
  const std::size_t each = std::max<std::size_t>(kPictures / clips.size(), 2);
  std::vector<style::Pixel> pixels;
  double done = 0;
  report(0.05, looking);
  for (const auto& clip : clips) {
    const auto grab = [&](const std::vector<double>& at) {
      return style::grab_rgb(tools, clip.file, at, width, height, cancel);
    };
    auto pictures = grab(moments(clip.duration, each));
    if (pictures && pictures->empty()) pictures = grab({0});  // a single frame lies before them
    if (!pictures) return fail(pictures.error());
    const auto seen = style::rgb_pixels(*pictures);
    pixels.insert(pixels.end(), seen.begin(), seen.end());
    report(0.05 + 0.6 * ++done / static_cast<double>(clips.size()), looking);
  }
  if (pixels.empty()) {
    return fail("Could not look at your clips. Check that their files are still there.");
  }
  report(0.7, "Matching the colours…");
  const auto target = mean(videos);
  const style::Grade grade = style::fit_grade(pixels, target);
  report(1, "Done.");
  // Some of the colour would be left, and a pale film is not like a black and white one.
  const double strength = style::is_grey(target) ? 1 : kStrength;
  return Json{{"grade", grade.to_json()},
              {"strength", strength},
              {"before", style::look_summary(pixels).to_json()},
              {"after", style::look_summary(pixels, grade).to_json()},
              {"target", {{"stats", target}}},
              {"stills", Json::array()}};
}

}  // namespace ovr::references
