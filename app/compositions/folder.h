#pragma once
#include <filesystem>

#include "app/app.h"

namespace ovr {

// The folder of the composition that a request names by "id"; its page is there.
Result<std::filesystem::path> comp_dir(const App& app, const Json& args);

}  // namespace ovr
