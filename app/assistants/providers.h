#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "app/app.h"

// The AI assistants of this computer, and whether they know Ovrel. Their files are only read.
namespace ovr::assistants {

// The name under which assistants list this program.
inline constexpr const char* kServer = "ovrel";

// A server entry of an assistant's settings: the program that it starts, empty when it tells none.
struct Entry {
  std::string command;
  bool everywhere = true;  // false: only when the assistant works in one folder
};

// One assistant that can be connected.
struct Provider {
  std::string_view target;       // what `agent.connect` calls it
  std::string_view family;       // its card in the settings
  std::string_view name;         // for the person
  std::string_view command;      // its command line; empty when it has none
  std::filesystem::path folder;  // there when the assistant is installed
  std::filesystem::path file;    // its settings
  std::vector<Entry> (*entries)(const std::filesystem::path& file);
};

std::vector<Provider> providers();

// An assistant's command line, in the folders where installers put it.
std::optional<std::filesystem::path> find_cmd(std::string_view name);

// Whether an assistant lists this program. An entry whose program is gone does not count.
bool lists_us(const Provider& provider);
// The same, for this very file and for every folder.
bool starts(const Provider& provider, const std::filesystem::path& exe);

// The `ovrel` command of a terminal: a link to this program.
std::filesystem::path cli_link();
bool cli_installed();

Result<Json> agent_status(App& app, const Json& args);

}  // namespace ovr::assistants
