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
  const bool running = call.client.app_runs();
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

// What tells an entry of the catalogue from others: the rest is for who asks for its list.
Json short_entry(const Json& entry) {
  if (!entry.is_object()) return entry;
  Json made = Json::object();
  for (const char* key : {"id", "name", "label", "family", "group", "category", "color"}) {
    if (const Json* value = member(entry, key)) made[key] = *value;
  }
  return made;
}

Json short_catalog(const Json& all) {
  constexpr std::size_t fonts = 200;
  Json made = Json::object();
  for (const auto& [name, list] : all.items()) {
    if (name == "itemFields") continue;  // guide topic "fields"
    made[name] = list;
    if (!list.is_array()) continue;
    made[name] = Json::array();
    for (const auto& entry : list) made[name].push_back(short_entry(entry));
  }
  made["soundEffects"] = Json::object();  // names by category
  for (const auto& sound : list_in(all, "soundEffects")) {
    made["soundEffects"][s(sound, "category")].push_back(s(sound, "name"));
  }
  if (Json& families = made["fonts"]; families.is_array() && families.size() > fonts) {
    made["fontCount"] = families.size();
    families.erase(families.begin() + fonts, families.end());
  }
  return made;
}

Result<ToolOut> catalog(const Call& call) {
  const auto answer = call.ask("agent.catalog", Json::object());
  if (!answer) return fail(answer.error());
  if (const std::string name = s(call.args, "list"); !name.empty()) {
    if (const Json* whole = member(*answer, name)) {
      return ToolOut{fill_in("{}: {} entries.", name, whole->size()), {{name, *whole}}};
    }
    std::vector<std::string> names;
    for (const auto& [known, unused] : answer->items()) names.push_back(known);
    return fail(fill_in("There is no list \"{}\". Lists: {}.", name, joined(names, ", ")));
  }
  return ToolOut{
      fill_in("{} caption style(s), {} transition(s), {} effect(s), {} sound effect(s), {} font "
              "families.",
              list(*answer, "captionStyles").size(), list(*answer, "transitions").size(),
              list(*answer, "effects").size(), list(*answer, "soundEffects").size(),
              list(*answer, "fonts").size()),
      short_catalog(*answer)};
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
  auto told = follow_job(call, id, 5);
  if (told && s(told->json, "state") == "running") {
    told->text = "It is being stopped. job_wait tells when it has ended.";
  }
  return told;
}

constexpr ToolRow kRows[] = {{"guide", guide},       {"status", status},
                             {"catalog", catalog},   {"show_in_app", show_in_app},
                             {"job_wait", job_wait}, {"job_stop", job_stop}};

}  // namespace

std::span<const ToolRow> general_tools() { return kRows; }

}  // namespace ovr::mcp
