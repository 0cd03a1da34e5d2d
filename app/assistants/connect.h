#pragma once
#include <filesystem>
#include <string>
#include <string_view>

#include "app/app.h"

// Makes Ovrel known to an AI assistant, or to a terminal.
namespace ovr::assistants {

// One word of a shell line, in quotes when it needs them.
std::string sh(std::string_view text);

// Puts the `ovrel` command in place; a program of somebody else under that name stays.
Result<void> install_cli(const std::filesystem::path& link, const std::filesystem::path& exe);

// Answers what to paste where. With `run`, and for assistants with a command line of their own,
// that adds the entry: this program never writes their settings itself.
Result<Json> agent_connect(App& app, const Json& args);

}  // namespace ovr::assistants
