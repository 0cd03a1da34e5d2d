#pragma once
#include "app/app.h"

// The working files of projects that the app can make again.
namespace ovr {

Result<Json> storage_list(App& app, const Json& args);
Result<Json> storage_clear(App& app, const Json& args);

}  // namespace ovr
