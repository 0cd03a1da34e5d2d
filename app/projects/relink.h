#pragma once
#include "app/app.h"

// Media files that were moved are found again; one file takes another's place.
namespace ovr {

Result<Json> media_status(App& app, const Json& args);
Result<Json> media_locate(App& app, const Json& args);
Result<Json> media_replace(App& app, const Json& args);

}  // namespace ovr
