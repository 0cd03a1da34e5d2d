#pragma once
#include "app/app.h"

// What the page asks of the updater. Each answers its state.
namespace ovr {

Result<Json> update_status(App& app, const Json& args);
Result<Json> update_check(App& app, const Json& args);
Result<Json> update_download(App& app, const Json& args);
Result<Json> update_cancel(App& app, const Json& args);
Result<Json> update_install(App& app, const Json& args);
Result<Json> update_skip(App& app, const Json& args);
Result<Json> update_unskip(App& app, const Json& args);
Result<Json> update_remind_later(App& app, const Json& args);
Result<Json> update_set_auto_check(App& app, const Json& args);

}  // namespace ovr
