#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "app/app.h"

// Copies of see-through videos for the player: their keyframes lie close, so that the picture
// follows the playhead. Films are always made from the videos themselves.
namespace ovr::preview {

// The finished copy of a WebM file of a composition, if there is one.
std::optional<std::filesystem::path> ready_copy(const std::filesystem::path& data_dir,
                                                const std::string& id,
                                                const std::filesystem::path& folder,
                                                std::string_view rel);

// How far the copies are, for the player; a composition that was just opened starts missing ones.
Json opened_status(App& app, const std::string& id, const std::filesystem::path& folder);

// hf.previewStatus
Result<Json> preview_status(App& app, const Json& args);

void forget_copies(App& app, const std::string& id);

}  // namespace ovr::preview
