#include "app/assistants/gate.h"

#include <algorithm>
#include <string>

namespace ovr {
namespace {

struct Row {
  std::string_view name;
  Access access;
};

// A new request is never open to assistants before it stands here.
constexpr Row kAllowed[] = {
    {"agent.catalog", Access::Read},
    {"agent.guide", Access::Read},
    {"agent.projectGet", Access::Read},
    {"agent.show", Access::Read},
    {"app.status", Access::Read},
    {"autocut.run", Access::Read},
    {"captions.transcribe", Access::Read},
    {"component.check", Access::Read},
    {"component.files", Access::Read},
    {"component.library", Access::Read},
    {"component.list", Access::Read},
    {"cutout.status", Access::Read},
    {"fonts.list", Access::Read},
    {"hf.changes", Access::Read},
    {"hf.list", Access::Read},
    {"hf.open", Access::Read},
    {"hf.previewStatus", Access::Read},
    {"hf.snapshot", Access::Read},
    {"jobs.cancel", Access::Read},
    {"jobs.get", Access::Read},
    {"jobs.running", Access::Read},
    {"library.backgrounds", Access::Read},
    {"lut.read", Access::Read},
    {"music.beats", Access::Read},
    {"music.snap", Access::Read},
    {"project.list", Access::Read},
    {"project.open", Access::Read},
    {"project.snapshot", Access::Read},
    {"reference.frames", Access::Read},
    {"reference.get", Access::Read},
    {"reference.list", Access::Read},
    {"review.delivery", Access::Read},
    {"review.pace", Access::Read},
    {"sequence.sources", Access::Read},
    {"sfx.list", Access::Read},
    {"sounds.licence", Access::Read},
    {"sounds.packs", Access::Read},
    {"agent.projectUpdate", Access::Edit},
    {"component.import", Access::Edit},
    {"component.putFile", Access::Edit},
    {"component.removeFiles", Access::Edit},
    {"component.save", Access::Edit},
    {"component.update", Access::Edit},
    {"component.use", Access::Edit},
    {"component.write", Access::Edit},
    {"cutout.prepare", Access::Edit},
    {"hf.add", Access::Edit},
    {"hf.edit", Access::Edit},
    {"hf.mark", Access::Edit},
    {"hf.new", Access::Edit},
    {"hf.redo", Access::Edit},
    {"hf.undo", Access::Edit},
    {"hf.write", Access::Edit},
    {"library.addBackground", Access::Edit},
    {"lut.export", Access::Edit},
    {"lut.import", Access::Edit},
    {"lut.remove", Access::Edit},
    {"media.clean", Access::Edit},
    {"media.import", Access::Edit},
    {"media.importUrl", Access::Edit},
    {"media.prepare", Access::Edit},
    {"project.create", Access::Edit},
    {"project.toComposition", Access::Edit},
    {"sequence.add", Access::Edit},
    {"sequence.import", Access::Edit},
    {"sounds.useInProject", Access::Edit},
    {"hf.render", Access::Render},
    {"render.start", Access::Render},
    {"hf.run", Access::Run},
};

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

}  // namespace

const char* const kAccessOff =
    "Assistant access: off. Ask the person to turn on 'Let an AI assistant work in Ovrel' in Ovrel "
    "→ Settings → LLM Provider. You cannot turn it on yourself.";

std::optional<Access> access_of(std::string_view method, const Json& args) {
  const auto row = std::ranges::find(kAllowed, method, &Row::name);
  if (row == std::end(kAllowed)) return std::nullopt;
  if (row->access == Access::Run) {
    const Json* words = member(args, "args");
    if (words && words->is_array() && !words->empty() && words->front() == "render") {
      return Access::Render;
    }
  }
  return row->access;
}

std::optional<std::string> refusal(std::string_view method, const Json& args,
                                   const Json& settings) {
  if (!granted(settings, "enabled")) {
    // These two tell an assistant why everything else is refused.
    if (method == "agent.guide" || method == "app.status") return std::nullopt;
    return kAccessOff;
  }
  const auto access = access_of(method, args);
  if (!access) return std::string(kNotForAssistants);
  if (access == Access::Edit && !granted(settings, "allowEdit")) return std::string(kNoChanges);
  if (access == Access::Render && !granted(settings, "allowRender")) return std::string(kNoVideos);
  if (access == Access::Run && !granted(settings, "allowRun")) return std::string(kNoCommands);
  return std::nullopt;
}

bool is_refusal(std::string_view sentence) {
  return sentence == kNotForAssistants || sentence == kNoChanges || sentence == kNoVideos ||
         sentence == kNoCommands || sentence == kAccessOff;
}

}  // namespace ovr
