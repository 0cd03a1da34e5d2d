#pragma once
#include <string>
#include <string_view>

#include "ovr-core/json.h"

// What the server offers to assistants. The texts stand in this folder's data files: tools.json,
// project_operations.txt (an operation of project_update a line) and zarerezav.txt.
namespace ovr::mcp {

const Json& tool_defs();              // in catalogue order
const std::string& tool_defs_text();  // the same as JSON text
bool is_tool(std::string_view name);
const Json& tool_def(std::string_view name);  // null for a tool that does not exist

const Json& prompt_defs();
// {description, messages}, or null for a prompt that does not exist.
Json prompt_get(std::string_view name);

// How to edit in the style of reference videos: for the prompt and for the brief.
std::string_view zarerezav_workflow();

// The operations as the description of project_update tells them, one after the other.
std::string project_operations();

}  // namespace ovr::mcp
