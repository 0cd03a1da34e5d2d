#include <algorithm>

#include "app/mcp/tools.h"

namespace ovr::mcp {
namespace {

// The definition that a component tool works on, as the beginning of its request's body.
Result<Json> definition(const Call& call) {
  const Json& component = value(call.args, "component");
  if (!component.is_object()) return fail("Give \"component\": {json, html, css, motion}.");
  return Json{{"component", component}};
}

// "where: what", for a problem or a warning.
std::string finding(const Json& entry) {
  const std::string where = s(entry, "where");
  return (where.empty() ? "" : where + ": ") + s(entry, "message");
}

std::string check_text(const Json& answer) {
  std::string text;
  if (is_true(answer, "ok")) {
    text = "The component passes the check. " + s(value(answer, "summary"), "text");
  } else {
    const Json& errors = list(answer, "errors");
    std::vector<std::string> lines;
    for (const auto& error : errors) lines.push_back(finding(error));
    text = fill_in("The component has {} problem{}:\n{}", errors.size(),
                   errors.size() == 1 ? "" : "s", joined(lines, "\n"));
  }
  for (const auto& warning : list(answer, "warnings")) text += "\n\nWarning: " + finding(warning);
  return text;
}

Result<ToolOut> component_check(const Call& call) {
  return call.ask("component.check", call.with(definition(call), {"files"}), check_text);
}

Result<ToolOut> component_write(const Call& call) {
  auto body = definition(call);
  if (!body) return fail(body.error());
  const auto project = call.need({"projectId"});
  if (!project) return fail(project.error());
  body->update(*project);
  return call.ask("component.write", call.with(body, {"key", "files"}), [](const Json& answer) {
    const std::string key = s(answer, "key");
    std::string text = is_false(answer, "changed")
                           ? fill_in("The component {} is already saved like this (rev {}).", key,
                                     value(answer, "rev"))
                           : fill_in(
                                 "Saved the component as {} (rev {}). Place it with project_update "
                                 "add-component {\"def\": \"{}\", \"start\": …}.",
                                 key, value(answer, "rev"), key);
    for (const auto& warning : list(answer, "warnings")) {
      if (warning.is_string()) text += "\nWarning: " + warning.get<std::string>();
    }
    return text;
  });
}

Result<ToolOut> component_list(const Call& call) {
  return call.ask("component.list", call.need({"projectId"}), [](const Json& answer) {
    return fill_in("{} component(s).", list(answer, "components").size());
  });
}

Result<ToolOut> component_library(const Call& call) {
  return call.ask("component.library", Json::object(), [](const Json& answer) {
    const Json& all = list(answer, "components");
    const auto usable =
        std::ranges::count_if(all, [](const Json& one) { return is_true(one, "usable"); });
    return fill_in("{} component(s) in My components, {} usable.", all.size(), usable);
  });
}

Result<ToolOut> component_use(const Call& call) {
  return call.ask("component.use", call.need({"projectId", "name"}), [](const Json& answer) {
    const std::string key = s(answer, "key");
    return fill_in(
        "\"{}\" {} as {}. Place it with project_update add-component {\"def\": \"{}\", \"start\": "
        "…}.",
        s(answer, "name"),
        is_true(answer, "reused") ? "is already in the project" : "was copied into the project",
        key, key);
  });
}

Result<ToolOut> component_save(const Call& call) {
  const auto body = call.with(call.need({"projectId", "key", "name"}), {"values", "replace"});
  return call.ask("component.save", body, [](const Json& answer) {
    std::string text = fill_in("Saved to My components as \"{}\" (version {}).",
                               s(answer, "folder"), value(answer, "rev"));
    const Json& skipped = list(answer, "skipped");
    std::vector<std::string> names;
    for (const auto& name : skipped) {
      if (name.is_string()) names.push_back(name);
    }
    if (!skipped.empty()) {
      text += fill_in(
          " These kept their own starting value (a picture of the project can not go to the "
          "library): {}.",
          joined(names, ", "));
    }
    return text;
  });
}

constexpr ToolRow kRows[] = {
    {"component_check", component_check}, {"component_write", component_write},
    {"component_list", component_list},   {"component_library", component_library},
    {"component_use", component_use},     {"component_save", component_save}};

}  // namespace

std::span<const ToolRow> component_tools() { return kRows; }

}  // namespace ovr::mcp
