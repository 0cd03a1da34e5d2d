#include "app/mcp/arguments.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "app/mcp/tool.h"

namespace ovr::mcp {
namespace {

// The model knows the arguments of each operation, and says more about them.
constexpr std::string_view kJudgedByTheModel = "ops";

bool is_whole(const Json& value) {
  return value.is_number() && value.get<double>() == std::floor(value.get<double>());
}

struct Type {
  std::string_view name, words;
  bool (*holds)(const Json& value);
};

constexpr Type kTypes[] = {
    {"array", "a list", [](const Json& value) { return value.is_array(); }},
    {"object", "an object", [](const Json& value) { return value.is_object(); }},
    {"string", "a text", [](const Json& value) { return value.is_string(); }},
    {"boolean", "true or false", [](const Json& value) { return value.is_boolean(); }},
    {"number", "a number", [](const Json& value) { return value.is_number(); }},
    {"integer", "a whole number", is_whole}};

std::string quoted(const std::string& name) { return "\"" + name + "\""; }

std::string names_of(const Json& properties) {
  std::vector<std::string> names;
  for (const auto& [name, schema] : properties.items()) names.push_back(name);
  return joined(names, ", ");
}

// The list among a tool's arguments whose entries have this name.
std::string list_with(const Json& properties, const std::string& name) {
  for (const auto& [list, schema] : properties.items()) {
    if (member(object_in(object_in(schema, "items"), "properties"), name)) return list;
  }
  return {};
}

std::optional<std::string> check(const std::string& where, const Json& schema, const Json& value);

std::optional<std::string> check_names(const std::string& where, const Json& schema,
                                       const Json& value) {
  const Json* properties = member(schema, "properties");
  if (!properties) return std::nullopt;  // any name will do
  for (const auto& [name, given] : value.items()) {
    const Json* known = member(*properties, name);
    if (!known) {
      std::string text = where + " has no argument " + quoted(name) + ". It takes " +
                         (properties->empty() ? "none" : names_of(*properties)) + ".";
      const std::string list = list_with(*properties, name);
      return list.empty() ? text : text + " Put it into the entries of " + quoted(list) + ".";
    }
    if (given.is_null()) continue;
    if (name == kJudgedByTheModel && given.is_array()) continue;
    if (auto wrong = check(quoted(name), *known, given)) return wrong;
  }
  return std::nullopt;
}

std::optional<std::string> check(const std::string& where, const Json& schema, const Json& value) {
  if (const Json& choices = list(schema, "anyOf"); !choices.empty()) {
    const bool fits = std::ranges::any_of(
        choices, [&](const Json& one) { return !check(where, one, value).has_value(); });
    if (fits) return std::nullopt;
    return check(where, choices.front(), value);
  }
  const auto type = std::ranges::find(kTypes, s(schema, "type"), &Type::name);
  if (type != std::end(kTypes) && !type->holds(value)) {
    std::string text = where + " must be " + std::string(type->words) + ".";
    const std::string about = s(schema, "description");
    return about.empty() ? text : text + " " + about;
  }
  if (value.is_object()) return check_names(where, schema, value);
  if (const Json* entry = member(schema, "items"); entry && value.is_array()) {
    for (std::size_t i = 0; i < value.size(); ++i) {
      const std::string place = where + ", entry " + std::to_string(i + 1) + ",";
      if (auto wrong = check(place, *entry, value[i])) return wrong;
    }
  }
  return std::nullopt;
}

}  // namespace

std::optional<std::string> misuse(const Json& tool, const Json& args) {
  return check(s(tool, "name"), value(tool, "inputSchema"), args);
}

}  // namespace ovr::mcp
