// Reference videos, whose style a project may take over.
#include "app/assistants/guide.h"
#include "app/mcp/tools.h"
#include "ovr-core/json.h"
#include "ovr-core/numbers.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"

namespace ovr::mcp {
namespace {

constexpr std::size_t kProjectsSearched = 30;
constexpr std::size_t kFramesTold = 16;
constexpr std::size_t kKeyFrames = 12;

std::string trimmed(const Json& from, const char* key) { return std::string(trim(s(from, key))); }

// Names of files, titles of web videos and notes are other people's texts.
std::string told(const Json& from, const char* key) { return on_one_line(trimmed(from, key)); }

Result<Json> references_of(const Call& call, const Json& project) {
  const auto answer = call.ask("reference.list", Json{{"projectId", project}});
  if (!answer) return answer;
  return answer->is_array() ? *answer : Json::array();
}

// The most recently changed project that has references.
Result<std::string> newest_with_references(const Call& call) {
  const auto projects = call.ask("project.list", Json::object());
  if (!projects) return fail(projects.error());
  for (std::size_t i = 0; projects->is_array() && i < projects->size() && i < kProjectsSearched;
       ++i) {
    const Json& id = value((*projects)[i], "id");
    if (!id.is_string()) continue;
    if (const auto found = references_of(call, id); found && !found->empty()) return id;
  }
  return fail(
      "No project has Za-Rerezav videos yet. Ask the person to open the Za-Rerezav tab, add videos "
      "and write a note for each.");
}

std::string note_told(const Json& reference) {
  const std::string note = told(reference, "note");
  if (note.empty()) return "(no note yet: ask the person what to learn from it)";
  if (s(reference, "noteFrom") != "analysis") return note;
  return note + " (the note the analysis ran with; the project has none saved)";
}

std::string summary_told(const Json& reference) {
  const Json& summary = value(reference, "summary");
  if (summary.is_string()) return told(reference, "summary");
  const std::string state = s(reference, "state"), error = told(reference, "error");
  if (state == "ready") return {};
  if (state == "missing") return "Its files are gone: ask the person to add the video again.";
  if (state == "failed" && !error.empty()) return "It did not work: " + error;
  return "Not analysed yet: ask the person to press Analyse in the Za-Rerezav tab.";
}

std::string frames_told(const Json& reference) {
  const Json& frames = list(reference, "frames");
  if (frames.empty()) return {};
  std::vector<std::string> shown;
  for (std::size_t i = 0; i < frames.size() && i < kFramesTold; ++i) {
    if (!value(frames[i], "path").is_string()) continue;
    shown.push_back(fill_in("{} ({})", s(frames[i], "path"), told(frames[i], "why")));
  }
  return fill_in("  key frames: {}{}\n", joined(shown, "; "),
                 frames.size() > kFramesTold
                     ? fill_in(" and {} more (reference_get)", frames.size() - kFramesTold)
                     : "");
}

Result<ToolOut> zarerezav_brief(const Call& call) {
  std::string project = s(call.args, "projectId");
  const bool picked = project.empty();
  if (picked) {
    const auto newest = newest_with_references(call);
    if (!newest) return fail(newest.error());
    project = *newest;
  }
  const auto references = references_of(call, project);
  if (!references) return fail(references.error());
  std::string text = fill_in("{}\nProject: {}{}\n", guide_text("zarerezav"), project,
                             picked ? " (the most recently changed project with Za-Rerezav videos; "
                                      "pass projectId if the person means another one)"
                                    : "");
  for (const auto& one : *references) {
    const Json& duration = value(one, "duration");
    text += fill_in(
        "\n- {} \"{}\" ({}{}): note: {}\n  {}\n", s(one, "id"), told(one, "name"), s(one, "state"),
        duration.is_number() ? ", " + number_text(duration.get<double>(), 0) + " s" : "",
        note_told(one), summary_told(one));
    text += frames_told(one);
  }
  if (references->empty()) {
    text +=
        "\nThis project has no Za-Rerezav videos yet. Ask the person to add some in the Za-Rerezav "
        "tab, with a note for each.\n";
  }
  return ToolOut{std::move(text), Json{{"projectId", project}, {"references", *references}}};
}

Result<ToolOut> reference_list(const Call& call) {
  const auto project = call.need({"projectId"});
  if (!project) return fail(project.error());
  auto references = references_of(call, (*project)["projectId"]);
  if (!references) return fail(references.error());
  std::string text = fill_in("{} reference video(s).", references->size());
  return ToolOut{std::move(text), std::move(*references)};
}

// The frames that `images` asks for: the contact sheets, or some key frames spread evenly.
Result<Json> chosen_frames(const Json& reference, const std::string& images) {
  Json sheets = Json::array(), keys = Json::array();
  if (images.empty() || images == "none") return keys;
  if (images != "contact" && images != "key") {
    return fail("images must be none, contact or key.");
  }
  for (const auto& frame : list(reference, "frames")) {
    const std::string file = s(frame, "file");
    if (file.starts_with("sheet-")) {
      sheets.push_back(frame);
    } else if (!file.starts_with("at-")) {
      keys.push_back(frame);
    }
  }
  if (images == "contact") return sheets;
  if (keys.size() <= kKeyFrames) return keys;
  Json some = Json::array();
  for (std::size_t i = 0; i < kKeyFrames; ++i) some.push_back(keys[i * keys.size() / kKeyFrames]);
  return some;
}

Result<ToolOut> reference_get(const Call& call) {
  const auto body = call.need({"projectId", "id"});
  if (!body) return fail(body.error());
  auto answer = call.ask("reference.get", *body);
  if (!answer) return fail(answer.error());
  const auto project = call.ask("project.open", Json{{"id", (*body)["projectId"]}});
  if (!project) return fail(project.error());

  std::string note;
  for (const auto& one : list(*project, "references")) {
    if (value(one, "id") != (*body)["id"]) continue;
    note = trimmed(one, "note");
    break;
  }
  const Json& info = value(*answer, "info");
  const bool saved = !note.empty();
  if (!saved) note = trimmed(info, "noteAtAnalysis");
  const std::string name = told(info, "name");
  (*answer)["note"] = note;
  (*answer)["noteFrom"] = saved ? Json("project") : note.empty() ? Json() : Json("analysis");

  const auto frames = chosen_frames(*answer, s(call.args, "images"));
  if (!frames) return fail(frames.error());
  const std::string said = note.empty() ? "(none yet)"
                           : saved      ? on_one_line(note)
                                        : on_one_line(note) + " (the note the analysis ran with)";
  const Json& summary = value(*answer, "summary");
  std::string text = fill_in("Reference {} ({}). Note: {}\n{}", s(*body, "id"), name, said,
                             summary.is_string() ? told(*answer, "summary") : "Not analysed yet.");
  return ToolOut{std::move(text), std::move(*answer), pictures(*frames)};
}

Result<ToolOut> reference_frames(const Call& call) {
  auto body = call.need({"projectId", "id"});
  if (body) (*body)["at"] = call.given_list("at");
  auto taken = call.ask("reference.frames", body, [](const Json& answer) {
    return fill_in("{} frame(s).", list(answer, "frames").size());
  });
  if (taken) taken->images = pictures(list(taken->json, "frames"));
  return taken;
}

constexpr ToolRow kRows[] = {{"zarerezav_brief", zarerezav_brief},
                             {"reference_list", reference_list},
                             {"reference_get", reference_get},
                             {"reference_frames", reference_frames}};

}  // namespace

std::span<const ToolRow> reference_tools() { return kRows; }

}  // namespace ovr::mcp
