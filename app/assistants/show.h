#pragma once
#include <filesystem>
#include <optional>

#include "app/app.h"

namespace ovr {

// Brings the window to a project or composition. Without a running app it starts one, which finds
// in open-next.json what to show.
Result<Json> agent_show(App& app, const Json& args);

// What a starting window is to open: {action: "open", kind, id}. It can be taken once, and only
// within two minutes.
std::optional<Json> take_open_next(const std::filesystem::path& data_dir);

}  // namespace ovr
