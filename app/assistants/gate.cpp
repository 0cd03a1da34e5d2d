#include "app/assistants/gate.h"

#include <string>

#include "app/routes.h"
#include "ovr-hf/guard.h"

namespace ovr {
namespace {

constexpr std::string_view kNotForAssistants = "This is not available to your AI assistant.";
constexpr std::string_view kNoChanges =
    "Changes by your AI assistant are turned off in Settings. Ask the person to allow changes.";
constexpr std::string_view kNoVideos =
    "Making the final video is turned off for your AI assistant in Settings: the owner renders the "
    "final video. Snapshots still work.";
constexpr std::string_view kNoCommands =
    "Running engine commands is turned off for your AI assistant in Settings.";

bool granted(const Json& settings, std::string_view key) {
  const Json* value = member(settings, key);
  return value && value->is_boolean() && value->get<bool>();
}

std::optional<std::string> unless(bool granted, std::string_view sentence) {
  return granted ? std::nullopt : std::optional<std::string>(sentence);
}

// What the renderer is asked to run.
hf::guard::Args command_of(const Json& args) {
  hf::guard::Args words;
  for (const auto& one : list_in(args, "args")) {
    words.push_back(one.is_string() ? one.get<std::string>() : to_text(one));
  }
  return words;
}

Access access_of(std::string_view method, const Json& args) {
  const RouteRow* row = find_route(method);
  if (!row) return Access::None;
  if (row->access == Access::Run) {
    const auto words = command_of(args);
    if (!words.empty() && words[0] == "render") return Access::Render;
  }
  // What reads by itself may be asked to put its result into the project.
  if (row->access == Access::Read && flag(args, "apply")) return Access::Edit;
  return row->access;
}

}  // namespace

const char* const kAccessOff =
    "Assistant access: off. Ask the person to turn on 'Let an AI assistant work in Ovrel' in Ovrel "
    "→ Settings → LLM Provider. You cannot turn it on yourself.";

std::optional<std::string> refusal(std::string_view method, const Json& args,
                                   const Json& settings) {
  if (!granted(settings, "enabled")) {
    // These two tell an assistant why everything else is refused.
    if (method == "agent.guide" || method == "app.status") return std::nullopt;
    return kAccessOff;
  }
  switch (access_of(method, args)) {
    case Access::None:
      return std::string(kNotForAssistants);
    case Access::Read:
      return std::nullopt;
    case Access::Edit:
      return unless(granted(settings, "allowEdit"), kNoChanges);
    case Access::Render:
      return unless(granted(settings, "allowRender"), kNoVideos);
    case Access::Run:
      if (!granted(settings, "allowRun")) return std::string(kNoCommands);
      return unless(granted(settings, "allowEdit") || !hf::guard::changes(command_of(args)),
                    kNoChanges);
  }
  return std::string(kNotForAssistants);
}

bool is_refusal(std::string_view sentence) {
  return sentence == kNotForAssistants || sentence == kNoChanges || sentence == kNoVideos ||
         sentence == kNoCommands || sentence == kAccessOff;
}

}  // namespace ovr
