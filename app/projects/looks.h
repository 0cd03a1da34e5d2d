#pragma once
#include "app/app.h"

// The look files of a project.
namespace ovr {

Result<Json> lut_read(App& app, const Json& args);
Result<Json> lut_import(App& app, const Json& args);
Result<Json> lut_export(App& app, const Json& args);
Result<Json> lut_remove(App& app, const Json& args);

}  // namespace ovr
