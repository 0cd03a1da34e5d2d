#include "app/app.h"

#include <chrono>
#include <cmath>

#include "app/routes.h"
#include "ovr-core/environment.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "platform/desktop.h"

namespace ovr {
namespace fs = std::filesystem;
namespace {

fs::path stage_folder(const Tools& tools) {
  const auto named = env_set("OVR_STAGE_DIR");
  return named ? fs::path(*named) : tools.data_dir / "stage";
}

Json envelope(Result<Json> answer) {
  if (!answer) return {{"ok", false}, {"error", std::move(answer.error())}};
  Json json = {{"ok", true}};
  json["data"] = std::move(*answer);
  return json;
}

// Exceptions end here, at the request's frame.
template <class F>
auto guarded(std::string_view method, F&& work) -> decltype(work()) {
  try {
    return work();
  } catch (const std::exception& error) {
    return fail(plain("Something went wrong inside the app. Please try again.",
                      std::string(method) + ": " + error.what()));
  }
}

}  // namespace

App::App(std::uint16_t port, std::string token, std::optional<fs::path> ui_dir, Tools tools)
    : port(port),
      token(std::move(token)),
      ui_dir(std::move(ui_dir)),
      stage_dir(stage_folder(tools)),
      updater(tools.data_dir),
      tools_(std::move(tools)) {}

Json App::call(std::string_view method, std::string_view body) {
  std::optional<Json> args = Json::object();
  if (body.find_first_not_of(" \t\r\n") != std::string_view::npos) args = parse_json(body);
  if (!args) return envelope(fail("The request was not valid."));
  return envelope(dispatch(method, *args));
}

std::string App::call_text(std::string_view method, std::string_view body) {
  const RouteRow* row = find_route(method);
  const auto args = row && row->text ? parse_json(body) : std::nullopt;
  if (!args) return to_text(call(method, body));
  const auto text = guarded(method, [&] { return row->text(*this, *args); });
  if (!text) return to_text(envelope(fail(text.error())));
  static constexpr std::string_view before = "{\"data\":", after = ",\"ok\":true}";
  std::string answer;
  answer.reserve(before.size() + (*text)->size() + after.size());  // it may be large
  return answer.append(before).append(**text).append(after);
}

Result<Json> App::dispatch(std::string_view method, const Json& args) {
  if (in_process && method.starts_with("update.")) {
    return fail("Updates are only available in the app window.");
  }
  const RouteRow* row = find_route(method);
  if (!row) return fail("Unknown request: " + std::string(method));
  return guarded(method, [&] { return row->answer(*this, args); });
}

Tools App::tools() const {
  std::shared_lock lock(tools_mutex_);
  return tools_;
}

Tools App::refresh_tools() {
  Tools fresh = discover();
  std::unique_lock lock(tools_mutex_);
  tools_ = fresh;
  return fresh;
}

fs::path App::settings_file() const { return tools().data_dir / "settings.json"; }

Result<Json> App::dialog(const DialogReq& request) {
  const auto hook = dialog_hook.get();
  if (!hook) return fail("File dialogs are only available in the app window.");
  auto reply = std::make_shared<std::promise<Json>>();
  auto answer = reply->get_future();
  if (!(*hook)(request, std::move(reply))) return fail("The app is closing.");
  try {
    return answer.get();
  } catch (const std::future_error&) {
    return fail("The app is closing.");
  }
}

Result<Json> App::debug_call(std::string_view method, const Json& args) {
  const auto hook = debug_hook.get();
  if (!hook) return fail("Unknown request: " + std::string(method));
  DebugReq request = DescribeReq{};
  std::uint64_t limit = 5000;
  if (method == "debug.eval") {
    const std::string js = s(args, "js");
    if (trim(js).empty()) return fail("Say js.");
    const Json* ms = member(args, "timeoutMs");
    limit = ms && ms->is_number_unsigned()
                ? std::clamp<std::uint64_t>(ms->get<std::uint64_t>(), 1, 600000)
                : 10000;
    request = EvalReq{js};
  }
  auto reply = std::make_shared<std::promise<Json>>();
  auto answer = reply->get_future();
  if (!(*hook)(request, std::move(reply))) return fail("The window is not running.");
  if (answer.wait_for(std::chrono::milliseconds(limit)) == std::future_status::ready) {
    try {
      return answer.get();
    } catch (const std::future_error&) {
    }
  }
  return fail("No answer from the window within " + std::to_string(limit) + " ms.");
}

void open_external(const std::string& url) {
  log("opening in the browser: " + url.substr(0, url.find('?')));
  platform::open_link(url);
}

std::vector<Json> luts_of(const Json& project) {
  const Json* luts = member(project, "luts");
  if (!luts || !luts->is_array()) return {};
  return std::vector<Json>(luts->begin(), luts->end());
}

}  // namespace ovr
