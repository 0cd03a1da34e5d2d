#pragma once
#include <filesystem>
#include <string_view>

#include "ovr-media/compose.h"
#include "ovr-media/render_options.h"
#include "ovr-media/renderer.h"

// Films that keep a page's see-through background: MOV files with alpha.
namespace ovr::render {

// The file that such a film is written to, and whether it may replace one of that name. It may only
// when the person named exactly this file.
struct SeeThroughPlace {
  std::filesystem::path path;
  bool replace = false;
};
SeeThroughPlace see_through_place(const Options& options, const std::filesystem::path& folder,
                                  std::string_view name);

// Of the options, quality and frame rate count.
Result<Saved> make_see_through(const Tools& tools, const Composed& page,
                               const SeeThroughPlace& place, const Options& options,
                               const Report& report, const Cancel& cancel);

}  // namespace ovr::render
