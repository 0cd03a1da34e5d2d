#pragma once
#include <functional>

#include "app/app.h"
#include "ovr-core/json.h"

// Components that come into a project from elsewhere: their files first, then their definitions.
namespace ovr::components {

// What came: {src, key, action "add" or "reuse", name, def} for each, and the new definitions.
struct Placed {
  Json plan, defs;
};

// Each of `entries` is {src, key?, def, files, from?}; `source` answers the folder of the files for
// a `src`. `mode` is "use" for the library and "import" for another project. Without `write` the
// caller adds the definitions.
Result<Placed> place(App& app, const std::string& project_id, const Json& entries,
                     std::string_view mode, bool write,
                     const std::function<std::filesystem::path(const std::string& src)>& source);

}  // namespace ovr::components
