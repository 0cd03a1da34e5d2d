#pragma once
#include <filesystem>
#include <string>
#include <string_view>

#include "ovr-core/proc.h"
#include "ovr-core/progress.h"
#include "ovr-core/tools.h"

// Videos from web pages.
namespace ovr::link {

// The pasted link without white space around it, or the sentence that asks for a whole one.
Result<std::string> check_url(std::string_view text);

// Downloads the video that a page shows, at most 1080 lines high. The folder is for this link
// alone: there a stopped download goes on later, and no other video of the same name stands in its
// place.
Result<std::filesystem::path> download(const Tools& tools, std::string_view text,
                                       const std::filesystem::path& folder, const Report& report,
                                       const Cancel& cancel);

// What the error of a failed download means for the person.
std::string explain_error(std::string_view error);

// A short name for the folder of a link.
std::string folder_name(std::string_view url);

}  // namespace ovr::link
