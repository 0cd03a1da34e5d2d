#include "app/assistants/guide.h"

#include "ovr-core/helpers.h"
#include "ovr-media/run_stage.h"

namespace ovr {

Result<std::string> transitions_text(const App& app) {
  const auto answer = run_stage(app.tools(), app.stage_dir, "guide.mjs", {}, Cancel());
  if (!answer) return fail(answer.error());
  const std::string text = s(*answer, "text");
  if (text.empty()) return fail("The list of transitions could not be read.");
  return text;
}

Result<Json> agent_guide(App& app, const Json& args) {
  if (s(args, "topic") != "transitions") return fail(not_yet("Guides for assistants are"));
  const auto text = transitions_text(app);
  if (!text) return fail(text.error());
  return Json{{"text", *text}};
}

}  // namespace ovr
