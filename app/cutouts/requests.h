#pragma once
#include "app/app.h"

// Copies of clips and pictures without their background.
namespace ovr {

Result<Json> cutout_status(App& app, const Json& args);
Result<Json> cutout_prepare(App& app, const Json& args);

}  // namespace ovr
