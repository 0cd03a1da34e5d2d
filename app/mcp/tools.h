#pragma once
#include <functional>
#include <span>
#include <string>
#include <string_view>

#include "app/mcp/tool.h"

namespace ovr::mcp {

struct ToolRow {
  std::string_view name;
  Result<ToolOut> (*body)(const Call& call);
};

// The tools by concern; together they are the catalogue.
std::span<const ToolRow> general_tools();
std::span<const ToolRow> project_tools();
std::span<const ToolRow> composition_tools();
std::span<const ToolRow> component_tools();
std::span<const ToolRow> analysis_tools();
std::span<const ToolRow> reference_tools();

// Runs a tool by its name.
Result<ToolOut> run_tool(Client& client, std::string_view name, const Json& args,
                         const OnProgress& progress = {},
                         const std::function<bool()>& cancelled = {});

// The same for whoever did not start the program's own work: a refusal because something is
// running names that task, and the call is kept in the record of what assistants did.
Result<ToolOut> run_logged(Client& client, std::string_view name, const Json& args,
                           const OnProgress& progress, const std::function<bool()>& cancelled);

}  // namespace ovr::mcp
