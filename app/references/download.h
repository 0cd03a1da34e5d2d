#pragma once
#include <string>

#include "app/references/store.h"
#include "ovr-core/proc.h"
#include "ovr-core/progress.h"
#include "ovr-core/tools.h"

namespace ovr::references {

inline constexpr const char* kLinkName = "Video from a link";  // until the download names it

// Fetches the video of a link, names the reference after it, and makes the copy that is analysed.
Result<Json> download(const Tools& tools, const Folder& folder, const std::string& link,
                      const Report& report, const Cancel& cancel);

// The title in the name that the downloader gave a file.
std::string title_of(const std::filesystem::path& file);
// The failure of a download as it is told for this link.
std::string explained(const std::string& link, const std::string& sentence);

}  // namespace ovr::references
