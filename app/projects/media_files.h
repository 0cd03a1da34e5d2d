#pragma once
#include <filesystem>
#include <optional>
#include <string_view>

#include "app/app.h"
#include "app/server/served.h"
#include "ovr-core/project_dir.h"
#include "ovr-core/tools.h"
#include "ovr-core/types.h"

// Which file on disk answers the page's name for a media file of a project.
namespace ovr {

std::optional<Served> media_route(App& app, std::string_view rest);

std::optional<std::filesystem::path> media_file(const Tools& tools, std::string_view project,
                                                std::string_view media, std::string_view variant);
std::optional<std::filesystem::path> clean_file(const Tools& tools, std::string_view project,
                                                std::string_view media, std::string_view file);

// The record of an imported file, from its cache folder.
std::optional<Media> read_meta(const std::filesystem::path& folder);

// The record of a file of the project: that one or, where the cache is gone, such as in a copy of
// the project without it, the project's own.
std::optional<Media> record_of(const ProjectDir& project, std::string_view media);

// Whether somebody speaks in a file of the project; fails when nobody can tell.
Result<bool> is_spoken(const Tools& tools, const ProjectDir& project, std::string_view media,
                       const Cancel& cancel = {});

// The same for work that needs the file itself: it must still be in its place.
Result<Media> meta_of(const ProjectDir& project, std::string_view media);

}  // namespace ovr
