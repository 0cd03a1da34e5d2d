/*
 * Passes an assistant's call on to the app or turns it down with a sentence, and keeps the
 * activity log. agent_invoke asks refusal first and dispatches what it lets through, while
 * agent_log writes a summary that its caller hands in and agent_activity reads the newest lines
 * back. The three share the log in the data directory of app.tools(). The "agent" setting is read
 * from the settings file at every call of agent_invoke, so a change there counts without a
 * restart.
 */
#include "app/assistants/requests.h"

#include <algorithm>

#include "app/assistants/activity.h"
#include "app/assistants/gate.h"
#include "app/projects/requests.h"
#include "app/settings/settings.h"
#include "ovr-hf/store.h"

namespace ovr {
namespace {

std::optional<std::string> text_of(const Json& args, std::string_view key) {
  const Json* value = member(args, key);
  if (!value || !value->is_string()) return std::nullopt;
  return value->get<std::string>();
}

}  // namespace

Result<Json> agent_invoke(App& app, const Json& args) {
  const std::string method = s(args, "method");
  const Json* given = member(args, "args");
  const Json arguments = given ? *given : Json::object();
  if (const auto sentence =
          refusal(method, arguments, settings::get_key(app.settings_file(), "agent"))) {
    // A refused call is not dispatched, so its line in the log has to be written here. Without a
    // "tool" the method's name stands in.
    activity::record(app.tools().data_dir, text_of(args, "tool").value_or(method),
                     "refused: " + *sentence, false, text_of(args, "client"));
    return fail(*sentence);
  }
  auto answer = app.dispatch(method, arguments);
  // Failures go back as they are, so the lines below can rely on an answer that holds a value.
  if (!answer || (method != "agent.guide" && method != "app.status")) return answer;
  // A change that the person made meanwhile counts.
  const bool on = flag(settings::get_key(app.settings_file(), "agent"), "enabled");
  if (method == "app.status") (*answer)["assistantAccess"] = on ? "on" : "off";
  if (method == "agent.guide" && !on) {
    (*answer)["text"] = std::string(kAccessOff) + "\n\n" + s(*answer, "text");
  }
  return answer;
}

namespace {

// "project_get p-1a2b3c4d: …" as the person knows it: with the name of the project or composition.
std::string with_name(const App& app, std::string summary) {
  // For "project_get p-1a2b3c4d: …" begin is 12 and end is 22, the place of the colon. Without a
  // space, npos + 1 is 0 and the id is looked for at the start.
  const auto begin = summary.find(' ') + 1;
  const auto end = std::min(summary.find_first_of(" :", begin), summary.size());
  const std::string id = summary.substr(begin, end - begin);
  std::string name;
  if (id.starts_with("p-")) {
    // A project that cannot be opened leaves the name empty, and the summary then keeps its id.
    if (const auto project = store_of(app).open(id)) name = s(*project, "name");
  } else if (id.starts_with("c-")) {
    if (const auto composition = hf::store::get(app.tools().data_dir, id)) name = composition->name;
  }
  if (!name.empty()) summary.replace(begin, id.size(), "\"" + name + "\"");
  return summary;
}

}  // namespace

Result<Json> agent_log(App& app, const Json& args) {
  activity::record(app.tools().data_dir, text_of(args, "tool").value_or("?"),
                   with_name(app, s(args, "summary")), flag(args, "ok", true),
                   text_of(args, "client"));
  return Json::object();
}

Result<Json> agent_activity(App& app, const Json& args) {
  const Json* limit = member(args, "limit");
  // A limit of 0 becomes 1 and 5000 becomes 1000. A missing limit, a negative number or text gives
  // 50.
  const std::size_t lines = limit && limit->is_number_unsigned()
                                ? std::clamp<std::uint64_t>(limit->get<std::uint64_t>(), 1, 1000)
                                : 50;
  return activity::newest(app.tools().data_dir, lines);
}

}  // namespace ovr
