#pragma once
#include <filesystem>

#include "ovr-core/project_dir.h"
#include "ovr-media/ffmpeg.h"
#include "ovr-media/render_options.h"

namespace ovr::render {

// The whole export of a project: copies that the film needs, the page, the film. The film shows the
// project as it is now, however it is edited meanwhile.
Result<Saved> export_project(const Tools& tools, const ProjectDir& project,
                             const std::filesystem::path& stage_dir, const Options& options,
                             const Report& report, const Cancel& cancel);

}  // namespace ovr::render
