#include "app/references/look.h"

#include <algorithm>
#include <atomic>

#include "ovr-core/parallel.h"

namespace ovr::references {
namespace fs = std::filesystem;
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
  std::vector<std::pair<fs::path, double>> points;
  for (const auto& clip : clips) {
    for (const double at : moments(clip.duration, each)) points.emplace_back(clip.file, at);
  }
  report(0.05, looking);
  const Report forward = only_forward(report);
  std::atomic<std::size_t> done = 0;
  std::vector<Result<std::vector<style::Grab>>> pictures(points.size());
  in_parallel(points.size(), [&](std::size_t i) {
    const auto& [file, at] = points[i];
    pictures[i] = style::grab_rgb(tools, file, std::span(&at, 1), width, height, cancel);
    const double part = static_cast<double>(++done) / static_cast<double>(points.size());
    forward(0.05 + 0.6 * part, looking);
  });
  std::vector<style::Pixel> pixels;
  for (const auto& picture : pictures) {
    if (!picture) return fail(picture.error());
    const auto seen = style::rgb_pixels(*picture);
    pixels.insert(pixels.end(), seen.begin(), seen.end());
  }
  if (pixels.empty()) {
    return fail("Could not look at your clips. Check that their files are still there.");
  }
  report(0.7, "Matching the colours…");
  const auto target = mean(videos);
  const style::Grade grade = style::fit_grade(pixels, target);
  report(1, "Done.");
  return Json{{"grade", grade.to_json()},
              {"strength", kStrength},
              {"before", style::look_summary(pixels).to_json()},
              {"after", style::look_summary(pixels, grade).to_json()},
              {"target", {{"stats", target}}},
              {"stills", Json::array()}};
}

}  // namespace ovr::references
