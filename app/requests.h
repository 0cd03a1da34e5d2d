#pragma once
#include "app/app.h"

// The application's own requests: status, panels, links, settings and jobs.
namespace ovr {

Result<Json> app_status(App& app, const Json& args);
Result<Json> app_quit(App& app, const Json& args);
Result<Json> app_reveal(App& app, const Json& args);
Result<Json> app_pick_files(App& app, const Json& args);
Result<Json> app_pick_folder(App& app, const Json& args);
Result<Json> app_pick_save(App& app, const Json& args);
Result<Json> app_image_data(App& app, const Json& args);
Result<Json> app_open_external(App& app, const Json& args);
Result<Json> app_set_menu_state(App& app, const Json& args);
Result<Json> window_fullscreen(App& app, const Json& args);
Result<Json> window_show(App& app, const Json& args);  // brings the window forward
Result<Json> debug_eval(App& app, const Json& args);
Result<Json> debug_window(App& app, const Json& args);
Result<Json> settings_get(App& app, const Json& args);
Result<Json> settings_set(App& app, const Json& args);
Result<Json> jobs_get(App& app, const Json& args);
Result<Json> jobs_cancel(App& app, const Json& args);
Result<Json> jobs_running(App& app, const Json& args);

}  // namespace ovr
