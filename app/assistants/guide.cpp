#include "app/assistants/guide.h"

#include <algorithm>
#include <initializer_list>
#include <utility>

#include "app/mcp/catalogue.h"
#include "ovr-core/embed.h"
#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-hf/starter.h"
#include "ovr-media/run_stage.h"

OVR_EMBED(ovr_guide_main, OVR_GUIDE_DIR "/main.txt");
OVR_EMBED(ovr_guide_compositions, OVR_GUIDE_DIR "/compositions.txt");
OVR_EMBED(ovr_guide_zarerezav, OVR_GUIDE_DIR "/zarerezav.txt");
OVR_EMBED(ovr_guide_components, OVR_GUIDE_DIR "/components.txt");
OVR_EMBED(ovr_guide_component_example, OVR_GUIDE_DIR "/component-example.json");
OVR_EMBED(ovr_guide_motion, OVR_GUIDE_DIR "/motion.txt");
OVR_EMBED(ovr_guide_explainer, OVR_GUIDE_DIR "/explainer.txt");
OVR_EMBED(ovr_guide_explainer_operations, OVR_GUIDE_DIR "/explainer-operations.json");

namespace ovr {
namespace {

struct Text {
  std::string_view name;
  const char *begin, *end;
};

const Text kTexts[] = {
    {"main", ovr_guide_main_begin, ovr_guide_main_end},
    {"compositions", ovr_guide_compositions_begin, ovr_guide_compositions_end},
    {"zarerezav", ovr_guide_zarerezav_begin, ovr_guide_zarerezav_end},
    {"components", ovr_guide_components_begin, ovr_guide_components_end},
    {"component-example", ovr_guide_component_example_begin, ovr_guide_component_example_end},
    {"motion", ovr_guide_motion_begin, ovr_guide_motion_end},
    {"explainer", ovr_guide_explainer_begin, ovr_guide_explainer_end},
    {"explainer-operations", ovr_guide_explainer_operations_begin,
     ovr_guide_explainer_operations_end},
};

using Parts = std::initializer_list<std::pair<std::string_view, std::string_view>>;

// A text with each {{name}} replaced by its part.
std::string with(std::string_view text, Parts parts) {
  std::string made(text);
  for (const auto& [name, part] : parts) {
    const std::string place = "{{" + std::string(name) + "}}";
    const auto at = made.find(place);
    if (at != std::string::npos) made.replace(at, place.size(), part);
  }
  return made;
}

std::string main_guide(const App& app) {
  const auto skills = app.tools().engine_dir / "node_modules/hyperframes/dist/skills";
  return with(guide_text("main"), {{"compositions", guide_text("compositions")},
                                   {"skills", to_utf8(skills.string())},
                                   {"operations", mcp::operation_lines()}});
}

}  // namespace

std::string_view guide_text(std::string_view name) {
  const auto text = std::ranges::find(kTexts, name, &Text::name);
  return text == std::end(kTexts) ? std::string_view() : trim({text->begin, text->end});
}

Result<std::string> stage_text(const App& app, const std::string& topic) {
  const std::string unread = "The list of " + topic + " could not be read";
  const Tools tools = app.tools();
  if (!tools.node || !is_file(app.stage_dir / "guide.mjs")) {
    return fail(unread + ": the video engine is not installed yet.");
  }
  const auto answer = run_stage(tools, app.stage_dir, "guide.mjs", {topic}, Cancel());
  if (!answer) return fail(answer.error());
  const std::string text = s(*answer, "text");
  if (text.empty()) return fail(unread + ".");
  return text;
}

Result<Json> agent_guide(App& app, const Json& args) {
  const std::string topic = s(args, "topic");
  if (topic.empty() || topic == "all") return Json{{"text", main_guide(app)}};
  if (topic == "transitions" || topic == "fields") {
    const auto text = stage_text(app, topic);
    if (!text) return fail(text.error());
    return Json{{"text", *text}};
  }
  const std::string_view text = guide_text(topic);
  if (topic == "components") {
    return Json{{"text", with(text, {{"example", guide_text("component-example")}})}};
  }
  if (topic == "explainer") {
    return Json{{"text", with(text, {{"example", guide_text("explainer-operations")}})}};
  }
  if (topic == "operations") return Json{{"text", mcp::operation_lines()}};
  if (topic == "compositions") {
    return Json{{"text", std::string(text) + "\n\nindex.html of a new composition:\n" +
                             hf::starter::index_html("My video", true)}};
  }
  for (const char* plain : {"zarerezav", "motion"}) {
    if (topic == plain) return Json{{"text", text}};
  }
  return fail(
      "There is no guide topic \"" + topic +
      "\". Topics: operations, fields, compositions, zarerezav, components, motion, explainer, "
      "transitions (or none for the whole guide).");
}

}  // namespace ovr
