#pragma once
#include "app/app.h"

// The beat of a project's music, and times lined up with it.
namespace ovr {

Result<Json> music_beats(App& app, const Json& args);
Result<Json> music_snap(App& app, const Json& args);

}  // namespace ovr
