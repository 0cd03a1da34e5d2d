#pragma once
#include <string_view>
#include <vector>

#include "app/references/store.h"
#include "ovr-core/tools.h"

// What the page and assistants are told of reference videos.
namespace ovr::references {

// All that is known of one video.
Result<Json> get(const ProjectDir& project, std::string_view id);
// A project's videos in short, also those that it does not list.
Json list(const ProjectDir& project, const Json& json);
// Pictures of a video at these seconds, as {t, file, path, url}.
Result<Json> frames_at(const Tools& tools, const ProjectDir& project, const Folder& folder,
                       const std::vector<double>& times);

}  // namespace ovr::references
