#pragma once
#include "app/app.h"

// HTML compositions: the list of them, new ones, and every change of a page.
namespace ovr {

Result<Json> hf_list(App& app, const Json& args);
Result<Json> hf_add(App& app, const Json& args);
Result<Json> hf_new(App& app, const Json& args);
Result<Json> hf_remove(App& app, const Json& args);

}  // namespace ovr
