#pragma once
#include "app/app.h"

// Looks at a finished film before it is handed over.
namespace ovr {

Result<Json> review_delivery(App& app, const Json& args);
Result<Json> review_pace(App& app, const Json& args);

}  // namespace ovr
