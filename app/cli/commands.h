#pragma once
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "app/cli/args.h"
#include "app/client/client.h"
#include "ovr-core/json.h"

namespace ovr::cli {

// The tool that does a command's work, with its arguments.
struct Request {
  std::string tool;
  Json args = Json::object();
};

// A command of the command line. Help, checks and dispatch are all drawn from its row.
struct Command {
  std::string_view name;
  std::size_t words = 0;                           // that it needs
  std::span<const std::string_view> options = {};  // that take a value
  std::span<const std::string_view> flags = {};    // that take none
  bool many = false;                               // any number of words more
  bool verbatim = false;                           // all behind its first word is another program's
  std::string_view tool = {};                      // for a command without arguments of its own,
  Result<Request> (*request)(const Args&) = nullptr;  // else this finds the tool and its arguments
  void (*details)(const Json& result) = nullptr;      // prints lines below the tool's sentence
  std::string_view usage;                             // behind "Usage: ovrel "
  std::string_view synopsis, summary = {};            // its line in the main help
};

const Command* find_command(std::string_view name);

// What of a command line has no effect, a sentence each.
std::vector<std::string> not_understood(const Command& command, const Args& args);

std::string usage_of(const Command& command);
std::string main_usage();

// What `open` shows: a folder that holds a composition is added to the list first.
Result<Request> resolve_open(Client& client, const Request& request);

}  // namespace ovr::cli
