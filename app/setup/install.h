#pragma once
#include "app/app.h"

namespace ovr {

// Downloads every missing tool that can be had, one after the other, as a job. What was installed
// before a failure or a stop stays, and the next call goes on from there.
Result<Json> app_setup_missing(App& app, const Json& args);

}  // namespace ovr
