/*
 * Passes the page's requests on to the app's updater and answers with the state it reports.
 * Installing does more than pass on: it is refused while jobs run, and it may end the app
 * afterwards.
 */
#include "app/updates/requests.h"

#include <chrono>
#include <thread>

#include "app/requests.h"
#include "ovr-core/environment.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/result.h"

namespace ovr {

Result<Json> update_status(App& app, const Json&) { return app.updater.status(); }
Result<Json> update_check(App& app, const Json&) { return app.updater.check(); }
Result<Json> update_download(App& app, const Json&) { return app.updater.download(); }
Result<Json> update_cancel(App& app, const Json&) { return app.updater.cancel_download(); }

Result<Json> update_install(App& app, const Json&) {
  if (app.jobs.running() > 0) return fail("Wait until the running tasks finish, then try again.");
  auto done = app.updater.install(env("OVR_HEADLESS") == "1");
  if (!done) return fail(done.error());
  // Set only when the shell that opens the new version has started. That shell gives up after two
  // minutes, so the app has to end before then.
  if (done->quit) {
    // As the person would quit, once the page has its answer.
    std::thread([&app] {
      std::this_thread::sleep_for(std::chrono::milliseconds(300));
      log("update: quitting so the new version can start");
      (void)app_quit(app, Json::object());
    }).detach();
  }
  return std::move(done->status);
}

Result<Json> update_skip(App& app, const Json& args) {
  return app.updater.skip(s(args, "version"));
}
Result<Json> update_unskip(App& app, const Json&) { return app.updater.unskip(); }
Result<Json> update_remind_later(App& app, const Json&) { return app.updater.remind_later(); }

Result<Json> update_set_auto_check(App& app, const Json& args) {
  const Json* on = member(args, "on");
  // A missing or odd value is refused instead of being read as false, which would turn the
  // automatic checks off.
  if (!on || !on->is_boolean()) return fail("Say on (true or false).");
  return app.updater.set_auto_check(*on == true);
}

}  // namespace ovr
