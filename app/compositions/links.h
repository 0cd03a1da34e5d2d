#pragma once
#include <filesystem>
#include <optional>

#include "ovr-core/given_folder.h"
#include "ovr-core/tools.h"

namespace ovr {

// The links that Ovrel itself made in a composition's folder, when it handed a project over.
given::Links own_links(const Tools& tools, const std::filesystem::path& folder);

// The same for a folder that is about to be added to the list.
given::Links links_of_new(const Tools& tools, const std::filesystem::path& folder);

// The real file behind a path in a composition, as far as it may see that file.
std::optional<std::filesystem::path> comp_file(const Tools& tools,
                                               const std::filesystem::path& folder,
                                               const std::filesystem::path& path);

}  // namespace ovr
