#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "app/app.h"
#include "app/projects/store.h"
#include "ovr-core/project_dir.h"
#include "ovr-core/types.h"
#include "ovr-media/ffmpeg.h"
#include "ovr-media/probe.h"

// The one way a file becomes a media file of a project. The file stays where it is.
namespace ovr {

Result<Media> import_one(const Tools& tools, const ProjectDir& project,
                         const std::filesystem::path& file, const std::optional<std::string>& name,
                         const Report& report, const Cancel& cancel);

// Makes all that the editor shows and plays of a probed file, see-through copy included.
Result<void> make_previews(const Tools& tools, ProbeInfo& info, const std::filesystem::path& cache,
                           const Report& report, const Cancel& cancel);

// A probed file as the project sees it, under the id of its cache folder: what no browser draws is
// looked at through its upright copy, while path, name and size stay those of the original.
Result<ProbeInfo> look_at(const Tools& tools, const ProjectDir& project,
                          const std::filesystem::path& file, const std::string& id,
                          const Cancel& cancel);

// Adds records to the project's `media` by id, whoever else writes the project meanwhile. They go
// into the Project panel's `folder`, or below it where `placement` [{id, folder: [names]}] says.
Result<void> add_to_project(const App& app, const std::string& project,
                            const std::vector<Media>& media, const std::string& folder = "",
                            const Json& placement = Json::array(), const Patience& patience = {});

Result<Json> media_import(App& app, const Json& args);
// The first video among `paths`, as its file tells it, before anything is imported; null without
// one.
Result<Json> media_first_video(App& app, const Json& args);
Result<Json> media_import_url(App& app, const Json& args);

}  // namespace ovr
