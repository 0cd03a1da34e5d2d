#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "ovr-core/result.h"

namespace ovr::hf {

// Where new compositions go: OVR_COMPOSITIONS_DIR, or "Compositions" beside the projects.
std::filesystem::path compositions_dir(const std::filesystem::path& projects);

// The folder that a composition begins with: a page with one word, and what it needs to be drawn.
namespace starter {

namespace fs = std::filesystem;

// Makes a new folder for that name, with a number when it is taken: two requests never share one.
Result<fs::path> unique_dir(const fs::path& parent, std::string_view name);

// Fills a folder that `unique_dir` made.
Result<void> create(const fs::path& folder, std::string_view name, const fs::path& gsap,
                    const std::optional<fs::path>& font);

std::string index_html(std::string_view name, bool with_font);

}  // namespace starter
}  // namespace ovr::hf
