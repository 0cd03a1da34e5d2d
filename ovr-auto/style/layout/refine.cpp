#include <algorithm>

#include "ovr-auto/style/layout.h"
#include "ovr-auto/style/layout/card.h"
#include "ovr-auto/style/layout/lines.h"
#include "ovr-auto/style/layout/regions.h"
#include "ovr-auto/style/numbers.h"
#include "ovr-core/parallel.h"

namespace ovr::layout {
namespace {

using style::number_in;

constexpr int kShortSide = 360;  // of the pictures that are looked at
constexpr int kLongest = 2880;   // a banner is squeezed
constexpr int kPictures = 6;     // of each segment

struct Size {
  int width = 0, height = 0;
};
Size picture_size(const style::VideoInfo& info) {
  const auto longer = [](std::uint64_t side, std::uint64_t other) {
    const std::uint64_t length = side * kShortSide / std::max<std::uint64_t>(other, 1);
    return static_cast<int>(std::clamp<std::uint64_t>(length / 2 * 2, 2, kLongest));
  };
  if (info.height < info.width) return {longer(info.width, info.height), kShortSide};
  return {kShortSide, longer(info.height, info.width)};
}

// Answers the colours of all letters.
std::vector<style::Pixel> refine_regions(Json& regions, std::span<const Picture> pictures) {
  std::vector<style::Pixel> letters;
  for (std::size_t i = 0; i < regions.size(); ++i) {
    Json& region = regions[i];
    if (is_card(region)) {
      refine_card(region, i > 0 ? &regions[i - 1] : nullptr, pictures);
    } else if (is_flat(region) && region.contains("text")) {
      for (Json& block : region["text"]) {
        const auto more = refine_text(block, pictures);
        letters.insert(letters.end(), more.begin(), more.end());
      }
    }
  }
  return letters;
}

// A part of a layout that may show more in larger pictures.
struct Part {
  Json& regions;
  std::vector<double> moments;             // of the pictures
  std::vector<style::Pixel> letters = {};  // the colours of all texts
  bool is_long() const { return moments[1] - moments[0] > style::kCloseMoments; }
};

std::vector<Part> parts(Json& segments) {
  std::vector<Part> parts;
  for (Json& segment : segments) {
    const double start = number_in(segment, "start").value_or(0);
    const double length = number_in(segment, "end").value_or(0) - start;
    if (length < 0.5 || std::ranges::none_of(list_in(segment, "regions"), is_flat)) continue;
    Part& part = parts.emplace_back(Part{segment["regions"], {}});
    for (int i = 0; i < kPictures; ++i) {
      part.moments.push_back(start + length * (i + 0.5) / kPictures);
    }
  }
  return parts;
}

}  // namespace

void refine(const Tools& tools, const std::filesystem::path& video, const style::VideoInfo& info,
            Json& layout, const Cancel& cancel) {
  const auto segments = layout.find("segments");
  if (segments == layout.end() || !segments->is_array()) return;
  const auto [width, height] = picture_size(info);
  const auto look_at = [&](Part& part) {
    const auto grabs = style::grab_rgb(tools, video, part.moments, width, height, cancel);
    if (!grabs) return;
    std::vector<Picture> pictures;
    for (const auto& grab : *grabs) pictures.push_back({grab, width, height});
    part.letters = refine_regions(part.regions, pictures);
  };
  // A long part keeps all cores busy by itself, a short one takes a single run of ffmpeg.
  auto all = parts(*segments);
  for (Part& part : all) {
    if (part.is_long()) look_at(part);
  }
  in_parallel(all.size(), [&](std::size_t i) {
    if (!all[i].is_long()) look_at(all[i]);
  });
  TextColours colours;
  for (const Part& part : all) colours.add(part.letters);
  layout["palette"]["text"] = colours.most_used();
}

}  // namespace ovr::layout
