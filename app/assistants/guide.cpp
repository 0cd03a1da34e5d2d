#include "app/assistants/guide.h"

#include "app/routes.h"
#include "ovr-core/helpers.h"

namespace ovr {
namespace fs = std::filesystem;

Result<std::string> transitions_text(const App& app) {
  const Tools tools = app.tools();
  const fs::path module = app.stage_dir / "transitions.js";
  std::error_code ignored;
  if (!tools.node || !fs::is_regular_file(module, ignored)) {
    return fail(
        "The list of transitions could not be read: the video engine is not installed yet.");
  }
  const std::string address = to_text(Json("file://" + percent_encoded(module.string())));
  Command command = tools.command(*tools.node);
  command.add(
      {"--input-type=module", "-e",
       "import(" + address + ").then(m=>console.log(JSON.stringify({text:m.transitionGuide()})))"});
  std::string last;  // the last line that is JSON
  const auto output = run(command, Cancel(), [&](Stream stream, std::string_view line) {
    if (stream == Stream::Out && parse_json(line)) last = line;
  });
  if (!output) return fail(output.error());
  const auto answer = parse_json(last);
  const Json* text = answer ? member(*answer, "text") : nullptr;
  if (!text || !text->is_string()) return fail("The list of transitions could not be read.");
  return text->get<std::string>();
}

Result<Json> agent_guide(App& app, const Json& args) {
  if (s(args, "topic") != "transitions") return fail(not_yet("Guides for assistants are"));
  const auto text = transitions_text(app);
  if (!text) return fail(text.error());
  return Json{{"text", *text}};
}

}  // namespace ovr
