#include "app/requests.h"

#include <algorithm>
#include <chrono>

#include "app/quit_signals.h"
#include "app/routes.h"
#include "app/settings/settings.h"
#include "app/setup/missing.h"
#include "app/updates/folder.h"
#include "ovr-core/json.h"
#include "ovr-core/png.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-media/engine.h"
#include "platform/desktop.h"

namespace ovr {
namespace fs = std::filesystem;

Result<Json> app_status(App& app, const Json&) {
  const Tools tools = app.refresh_tools();
  Json missing = Json::array();
  for (const auto& tool : setup::missing(tools)) missing.push_back(tool);
  const Splash splash = app.splash;
  return Json{{"version", updates::running_version()},
              {"tools",
               {{"ffmpeg", tools.ffmpeg.has_value()},
                {"ffprobe", tools.ffprobe.has_value()},
                {"node", tools.node.has_value()},
                {"whisper", tools.whisper.has_value()},
                {"whisperModel", tools.whisper_model.has_value()},
                {"ytdlp", tools.ytdlp.has_value()}}},
              {"engine", engine::status(tools)},
              // Only people can be cut out here, no other subjects.
              {"cutout", {{"ok", tools.matte.has_value()}, {"subjectOk", false}}},
              {"projectsDir", to_utf8(tools.projects_dir.string())},
              {"missing", missing},
              {"splash", splash == Splash::Showing ? "showing"
                         : splash == Splash::Done  ? "done"
                                                   : "off"}};
}

Result<Json> app_quit(App& app, const Json&) {
  if (app.in_process) return fail("Quit works only in the running app.");
  const auto hook = app.quit_hook.get();
  if (!(hook && (*hook)()) && !raise_quit_signal()) return fail("The app is closing.");
  return Json::object();
}

Result<Json> app_reveal(App&, const Json& args) {
  const fs::path path = s(args, "path");
  std::error_code ignored;
  if (!path.is_absolute() || !fs::exists(path, ignored)) return fail("This file was not found.");
  if (!platform::show_in_folder(path)) return fail("Could not show the file in its folder.");
  return Json::object();
}

Result<Json> app_pick_files(App& app, const Json& args) {
  std::string kind = s(args, "kind");
  if (kind.empty()) kind = "media";
  if (kind != "media" && kind != "audio" && kind != "image") return fail("Unknown kind of file.");
  return app.dialog(OpenPanel{kind, flag(args, "multiple")});
}

Result<Json> app_pick_folder(App& app, const Json&) { return app.dialog(FolderPanel{}); }

Result<Json> app_pick_save(App& app, const Json& args) {
  std::string name = s(args, "name");
  std::ranges::replace(name, '/', '-');
  return app.dialog(SavePanel{name.empty() ? "video.mp4" : name, {}});
}

Result<Json> app_image_data(App&, const Json& args) { return png_data_url(s(args, "path")); }

Result<Json> app_open_external(App&, const Json& args) {
  const std::string url = s(args, "url");
  if (!url.starts_with("https://") && !url.starts_with("http://")) {
    return fail("Only web links can be opened.");
  }
  open_external(url);
  return Json::object();
}

Result<Json> app_set_menu_state(App& app, const Json& args) {
  const std::string workspace = s(args, "workspace");
  const Json* rulers = member(args, "rulers");
  const bool given = rulers && rulers->is_boolean();
  if (workspace.empty() && !given) return Json::object();
  if (const auto hook = app.menu_hook.get()) {
    (*hook)(Json{{"workspace", workspace}, {"rulers", given ? *rulers : Json()}});
  }
  return Json::object();
}

Result<Json> window_fullscreen(App& app, const Json& args) {
  const Json* on = member(args, "on");
  std::optional<bool> wanted;
  if (on && on->is_boolean()) wanted = on->get<bool>();
  const Json none = {{"on", false}, {"available", false}};
  const auto hook = app.fullscreen_hook.get();
  if (!hook) return none;
  auto reply = std::make_shared<std::promise<Json>>();
  auto answer = reply->get_future();
  if (!(*hook)(wanted, std::move(reply))) return none;
  Json state = {{"on", false}};
  if (answer.wait_for(std::chrono::seconds(3)) == std::future_status::ready) {
    try {
      state = answer.get();
    } catch (const std::future_error&) {  // the window went away without an answer
    }
  }
  state["available"] = true;
  return state;
}

Result<Json> window_show(App& app, const Json&) {
  const auto hook = app.show_hook.get();
  if (!hook) return fail("The app window is not open.");
  (*hook)("", "");
  return Json::object();
}

Result<Json> debug_eval(App& app, const Json& args) { return app.debug_call("debug.eval", args); }
Result<Json> debug_window(App& app, const Json& args) {
  return app.debug_call("debug.window", args);
}

Result<Json> settings_get(App& app, const Json& args) {
  const std::string key = s(args, "key");
  const std::string group = key.empty() ? "ui" : key;
  if (group != "ui" && group != "agent") return fail("Unknown settings group.");
  return settings::get_key(app.settings_file(), group);
}

Result<Json> settings_set(App& app, const Json& args) {
  const Json* values = member(args, "values");
  if (!values) return fail("No settings were sent.");
  const std::string key = s(args, "key");
  return settings::set_key(app.settings_file(), key.empty() ? "ui" : key, *values);
}

Result<Json> jobs_get(App& app, const Json& args) {
  const Json* seen = member(args, "seen");
  const bool some = seen && seen->is_number_unsigned();
  return app.jobs.get(s(args, "id"), some ? seen->get<std::size_t>() : 0);
}

Result<Json> jobs_cancel(App& app, const Json& args) {
  if (const auto done = app.jobs.cancel(s(args, "id")); !done) return fail(done.error());
  return Json::object();
}

Result<Json> jobs_running(App& app, const Json&) { return app.jobs.list_running(); }

}  // namespace ovr
