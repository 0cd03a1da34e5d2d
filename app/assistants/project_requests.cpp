#include "app/assistants/project_requests.h"

#include "app/projects/requests.h"
#include "app/projects/update.h"

namespace ovr {
namespace {
constexpr const char* kFailed = "Could not read the project.";
}

Result<Json> agent_project_get(App& app, const Json& args) {
  const std::string id = s(args, member(args, "projectId") ? "projectId" : "id");
  const auto text = store_of(app).open_text(id);
  if (!text) return fail(text.error());
  auto project = parse_json(*text->json);
  if (!project) return fail(kFailed);
  Json asked = Json::object();
  for (const char* key : {"sequence", "from"}) {
    if (const Json* value = member(args, key)) asked[key] = *value;
  }
  const bool is_part = !asked.empty(), parts = flag(args, "parts");
  if (parts) asked["parts"] = true;
  // Others may write the file meanwhile: all of the answer tells the same version.
  const auto described = run_op_alone(app, "describe", asked, kFailed, *text->json);
  if (!described && is_part) return fail(described.error());
  const Json summary = described ? Json(s(*described, "text")) : Json();
  Json answer{{"project", std::move(*project)}, {"summary", summary}};
  if (described && parts) answer["parts"] = object_in(*described, "parts");
  return answer;
}

Result<Json> agent_project_update(App& app, const Json& args) {
  return project_update_with(app, args);
}

}  // namespace ovr
