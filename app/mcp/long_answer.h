#pragma once
#include <string_view>

#include "app/mcp/tool.h"

namespace ovr::mcp {

// The programs of assistants refuse answers above some 25,000 tokens. Lists of a longer answer keep
// their first entries; its text then says which, and in which file the whole answer lies.
void shorten(ToolOut& answer, std::string_view tool);

// Removes these files of this process.
void forget_long_answers();

}  // namespace ovr::mcp
