#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "ovr-core/json.h"
#include "ovr-core/tools.h"
#include "ovr-media/ffmpeg.h"

// The render engine: the outside renderer, its browser and the animation library.
namespace ovr::engine {

inline constexpr const char* kRendererVersion = "0.9.84";
inline constexpr const char* kGsapVersion = "3.15.0";

struct Status {
  bool installed = false;
  std::optional<std::string> version;
  bool browser = false;
  bool bundled = false;  // the app folder brings it along
};
void to_json(Json& json, const Status& status);

Status status(const Tools& tools);
std::optional<std::string> package_version(const std::filesystem::path& engine_dir,
                                           std::string_view package);
std::optional<std::filesystem::path> gsap_path(const Tools& tools);
std::optional<std::filesystem::path> browser_path(const Tools& tools);

// Downloads the renderer at the pinned versions into the data folder and makes sure of its browser.
Result<void> install(const Tools& tools, const Report& report, const Cancel& cancel);

}  // namespace ovr::engine
