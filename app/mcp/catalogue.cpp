#include "app/mcp/catalogue.h"

#include <algorithm>

#include "app/assistants/guide.h"
#include "ovr-core/embed.h"
#include "ovr-core/json.h"
#include "ovr-core/text.h"

OVR_EMBED(ovr_mcp_tools, OVR_MCP_DIR "/tools.json");
OVR_EMBED(ovr_mcp_operations, OVR_MCP_DIR "/project_operations.txt");

namespace ovr::mcp {

std::string_view operation_lines() {
  return trim({ovr_mcp_operations_begin, ovr_mcp_operations_end});
}

std::string common_operations() {
  const std::string_view all = operation_lines();
  std::string text;
  for (const auto line : split(all.substr(0, all.find("\nmore about each")), '\n')) {
    text += (text.empty() ? "" : ", ") + std::string(line);
  }
  return text;
}

const Json& tool_defs() {
  static const Json tools = [] {
    Json list = Json::parse(ovr_mcp_tools_begin, ovr_mcp_tools_end);
    constexpr std::string_view gap = "{operations}";
    for (auto& tool : list) {
      auto& text = tool["description"].get_ref<std::string&>();
      const auto at = text.find(gap);
      if (at != std::string::npos) text.replace(at, gap.size(), common_operations());
    }
    return list;
  }();
  return tools;
}

const std::string& tool_defs_text() {
  static const std::string text = to_text(tool_defs());
  return text;
}

const Json& tool_def(std::string_view name) {
  static const Json none;
  const auto tool =
      std::ranges::find_if(tool_defs(), [&](const Json& one) { return one["name"] == name; });
  return tool == tool_defs().end() ? none : *tool;
}

bool is_tool(std::string_view name) { return !tool_def(name).is_null(); }

const Json& prompt_defs() {
  static const Json prompts = {
      {{"name", "zarerezav"},
       {"title", "Za-Rerezav"},
       {"description",
        "Edit the open project in the style of its Za-Rerezav reference videos, following the "
        "person's notes."},
       {"arguments",
        {{{"name", "projectId"},
          {"description",
           "Project id (p-…); missing = the most recent project with Za-Rerezav videos."},
          {"required", false}}}}}};
  return prompts;
}

Json prompt_get(std::string_view name) {
  if (name != "zarerezav") return nullptr;
  const std::string text =
      std::string(guide_text("zarerezav")) + "\nStart by calling zarerezav_brief.";
  return {{"description", "Za-Rerezav: edit like the reference videos."},
          {"messages", {{{"role", "user"}, {"content", {{"type", "text"}, {"text", text}}}}}}};
}

}  // namespace ovr::mcp
