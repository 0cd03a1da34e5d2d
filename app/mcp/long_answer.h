#pragma once
#include <cstddef>
#include <string_view>

#include "app/mcp/tool.h"

namespace ovr::mcp {

// The programs of assistants refuse answers above some 25,000 tokens; this many bytes are fewer in
// every script.
inline constexpr std::size_t kMostAnswer = 58'000;

// The last resort for what a tool did not tell in parts: lists and texts of a longer answer keep
// their beginning and say so at their end. The text names the file in which the whole answer lies.
void shorten(ToolOut& answer, std::string_view tool);

// Removes these files of this process.
void forget_long_answers();

}  // namespace ovr::mcp
