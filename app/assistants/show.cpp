/*
 * Brings a project or composition to the screen by the first way that works: the hook of a window
 * in this process, a request to an app that already runs, or a newly started app. For the last way
 * the kind and id are left in a note in the data directory, which take_open_next reads and
 * removes. Both ends check kind and id with can_be_shown.
 */
#include "app/assistants/show.h"

#include "app/client/client.h"
#include "app/compositions/folder.h"
#include "app/projects/requests.h"
#include "ovr-core/environment.h"
#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/names.h"
#include "ovr-core/result.h"
#include "platform/process.h"

namespace ovr {
namespace fs = std::filesystem;
namespace {

constexpr std::int64_t kFreshSeconds = 120;

fs::path note_in(const fs::path& data_dir) { return data_dir / "open-next.json"; }

bool can_be_shown(const std::string& kind, const std::string& id) {
  return (kind == "project" || kind == "composition") && safe_name(id);
}

Result<Json> start_app(const App& app, const std::string& kind, const std::string& id) {
  const fs::path program = platform::own_path();
  std::error_code ignored;
  const bool display = env_set("DISPLAY") || env_set("WAYLAND_DISPLAY");
  // A window needs an X11 or Wayland display, and the program's file must still be there to be
  // started again.
  if (!display || !fs::exists(program, ignored)) {
    return fail("Open Ovrel first, then try again.");
  }
  // The note is written before the start, so that the new app finds it however quickly it comes
  // up.
  const fs::path note = note_in(app.tools().data_dir);
  const Json next = {{"kind", kind}, {"id", id}, {"time", now_iso()}, {"unix", now_secs()}};
  fs::create_directories(note.parent_path(), ignored);
  if (auto written = write_atomic(note, to_text(next), "Could not start Ovrel."); !written) {
    return fail(written.error());
  }
  log("starting the app to show " + kind + " " + id);
  // An assistant's own environment may ask for an app without a window.
  if (!platform::open_detached("env", {"-u", "OVR_HEADLESS", program.string()})) {
    // If the note stayed, an app that the person opens within two minutes would jump to this
    // entry.
    fs::remove(note, ignored);
    return fail("Could not start Ovrel.");
  }
  return Json{{"shown", true}, {"started", true}};
}

}  // namespace

Result<Json> agent_show(App& app, const Json& args) {
  const std::string kind = s(args, "kind"), id = s(args, "id");
  if (!can_be_shown(kind, id)) return fail("Say which project or composition to show.");
  // The page is not waited for, and would be alone in knowing that there is nothing to show.
  if (kind == "project") {
    if (const auto found = store_of(app).dir(id); !found) return fail(found.error());
  } else if (const auto found = comp_dir(app, args); !found) {
    return fail(found.error());
  }
  if (const auto show = app.show_hook.get()) {
    (*show)(kind, id);
    return Json{{"shown", true}};
  }
  if (!app.in_process) return fail("The app window is not open.");
  // It may have been started after this process.
  if (const auto running = running_app(app.tools())) {
    const auto shown = running->post("agent.show", args, 10);
    // No answer, or one without "ok", is not passed on as an error: the app is started instead.
    if (shown && flag(*shown, "ok")) return object_in(*shown, "data");
  }
  return start_app(app, kind, id);
}

std::optional<Json> take_open_next(const fs::path& data_dir) {
  const fs::path file = note_in(data_dir);
  const auto note = read_json(file);
  if (!note) return std::nullopt;
  std::error_code ignored;
  // Removed before it is judged, so that a stale or malformed note is not met again at the next
  // start.
  fs::remove(file, ignored);
  const Json* written = member(*note, "unix");
  // A note written at second 1000 is fresh up to 1120 and stale from 1121 on.
  const bool fresh = written && written->is_number_unsigned() &&
                     now_secs() - written->get<std::int64_t>() <= kFreshSeconds;
  const std::string kind = s(*note, "kind"), id = s(*note, "id");
  // Kind and id come from a file here, so they are checked again before a window acts on them.
  if (!fresh || !can_be_shown(kind, id)) return std::nullopt;
  return Json{{"action", "open"}, {"kind", kind}, {"id", id}};
}

}  // namespace ovr
