#pragma once
#include <filesystem>
#include <optional>
#include <span>
#include <vector>

#include "ovr-auto/beats.h"
#include "ovr-auto/style/sheet.h"
#include "ovr-core/proc.h"
#include "ovr-core/tools.h"

namespace ovr::style {

// What a video sounds like, mono and from its beginning.
struct Sound {
  static constexpr int kRate = beats::kRate;  // samples a second
  std::vector<float> samples;
  std::optional<double> lufs;
};
Result<Sound> read_sound(const Tools& tools, const std::filesystem::path& video,
                         const Cancel& cancel);

// Whether somebody speaks, with which pauses, and whether music has a beat that the cuts follow;
// `cuts` are their seconds. A second or less is no sound.
std::optional<Sheet::Sound> measure_sound(const Sound& sound, std::span<const double> cuts);

}  // namespace ovr::style
