#pragma once
#include <string>
#include <string_view>

#include "ovr-core/json.h"

// What the server offers to assistants. The texts stand in this folder's data files: tools.json
// and project_operations.txt.
namespace ovr::mcp {

const Json& tool_defs();              // in catalogue order
const std::string& tool_defs_text();  // the same as JSON text
bool is_tool(std::string_view name);
const Json& tool_def(std::string_view name);  // null for a tool that does not exist

const Json& prompt_defs();
// {description, messages}, or null for a prompt that does not exist.
Json prompt_get(std::string_view name);

// The operations of project_update with their arguments, one a line. Its description tells only
// those that a film needs: some assistants refuse all tools when one has a text of over 1,024
// characters.
std::string_view operation_lines();

}  // namespace ovr::mcp
