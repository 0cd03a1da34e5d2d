#include <algorithm>

#include "app/assistants/gate.h"
#include "app/mcp/tools.h"

namespace ovr::mcp {
namespace {

Result<ToolOut> guide(const Call& call) {
  const std::string topic = s(call.args, "topic");
  const auto answer =
      call.ask("agent.guide", topic.empty() ? Json::object() : Json{{"topic", topic}});
  if (!answer) return fail(answer.error());
  return ToolOut{s(*answer, "text"), Json::object()};
}

Result<ToolOut> status(const Call& call) {
  auto answer = call.ask("app.status", Json::object());
  if (!answer) return fail(answer.error());
  const bool running = call.client.http.has_value();
  (*answer)["appRunning"] = running;
  std::string text = running ? "Ovrel is open." : "Ovrel is not open; working without the window.";
  const std::string access = s(*answer, "assistantAccess");
  if (access == "off") text = std::string(kAccessOff) + " " + text;
  if (access == "on") text += " Assistant access: on.";
  std::vector<std::string> labels;
  for (const auto& tool : list(*answer, "missing")) {
    if (const Json& label = value(tool, "label"); label.is_string()) labels.push_back(label);
  }
  text += labels.empty() ? " Everything needed is installed."
                         : " Missing: " + joined(labels, ", ") + ".";
  return ToolOut{std::move(text), std::move(*answer)};
}

Result<ToolOut> show_in_app(const Call& call) {
  return call.ask("agent.show", call.need({"kind", "id"}), [](const Json& answer) {
    return is_true(answer, "started") ? "Starting Ovrel on it." : "Ovrel now shows it.";
  });
}

Result<ToolOut> catalog(const Call& call) {
  return call.ask("agent.catalog", Json::object(), [](const Json& answer) {
    return fill_in(
        "{} caption style(s), {} transition(s), {} effect(s), {} sound effect(s), {} font "
        "families.",
        list(answer, "captionStyles").size(), list(answer, "transitions").size(),
        list(answer, "effects").size(), list(answer, "soundEffects").size(),
        list(answer, "fonts").size());
  });
}

Result<ToolOut> job_wait(const Call& call) {
  const Json& seconds = value(call.args, "seconds");
  const auto job = call.need({"job"});
  if (!job) return fail(job.error());
  return follow_job(call, (*job)["job"],
                    std::clamp(seconds.is_number() ? seconds.get<double>() : 30.0, 0.0, 120.0));
}

Result<ToolOut> job_stop(const Call& call) {
  const auto job = call.need({"job"});
  if (!job) return fail(job.error());
  const std::string id = (*job)["job"];
  if (const auto stopped = call.ask("jobs.cancel", Json{{"id", id}}); !stopped) {
    return fail(stopped.error());
  }
  return follow_job(call, id, 5);
}

constexpr ToolRow kRows[] = {{"guide", guide},       {"status", status},
                             {"catalog", catalog},   {"show_in_app", show_in_app},
                             {"job_wait", job_wait}, {"job_stop", job_stop}};

}  // namespace

std::span<const ToolRow> general_tools() { return kRows; }

}  // namespace ovr::mcp
