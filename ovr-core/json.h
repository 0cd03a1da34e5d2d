#pragma once
#include <cstdint>
#include <nlohmann/json.hpp>
#include <optional>
#include <string>
#include <string_view>

#include "ovr-core/result.h"

namespace ovr {

using Json = nlohmann::json;                 // answers: members in ascending byte order
using OrderedJson = nlohmann::ordered_json;  // records whose member order is fixed

// One JSON value with white space around it, in valid UTF-8 and at most 256 levels deep.
std::optional<Json> parse_json(std::string_view text);
// Hands the parts of a text to a reader that needs no whole value; false when it is not valid.
bool read_json_parts(std::string_view text, nlohmann::json_sax<Json>& reader);

// Compact text; bytes that are not UTF-8 are replaced. With `indent`, pretty-printed.
std::string to_text(const Json& value, int indent = -1);
std::string to_text(const OrderedJson& value, int indent = -1);

// Readers of request arguments. They accept any JSON value; what is not an object has no members.
const Json* member(const Json& args, std::string_view key);  // null pointer when missing
// The array or object of that name; an empty one otherwise.
const Json& list_in(const Json& value, std::string_view key);
const Json& object_in(const Json& value, std::string_view key);
std::string s(const Json& args, std::string_view key);  // empty when missing or not a text
bool flag(const Json& args, std::string_view key,
          bool otherwise = false);  // only true and false count
// A finite number, or "Say {what} ("{key}", in seconds)."
Result<double> num(const Json& args, std::string_view key, std::string_view what);

}  // namespace ovr
