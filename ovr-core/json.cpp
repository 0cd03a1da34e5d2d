#include "ovr-core/json.h"

#include <cmath>

namespace ovr {
namespace {

constexpr int kDeepest = 256;

// nlohmann's reader and writer recurse, so absurd nesting is refused before it is parsed.
bool too_deep(std::string_view text) {
  int depth = 0;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    if (c == '"') {
      // Most of a file is texts, and their ends are found much faster than each character is read.
      bool escaped = true;
      while (escaped) {
        const std::size_t end = text.find('"', i + 1);
        if (end == std::string_view::npos) return false;
        std::size_t before = end;
        while (before > i + 1 && text[before - 1] == '\\') --before;
        escaped = (end - before) % 2 == 1;
        i = end;
      }
    } else if (c == '[' || c == '{') {
      if (++depth > kDeepest) return true;
    } else if (c == ']' || c == '}') {
      --depth;
    }
  }
  return false;
}

// The library passes over a byte-order mark, which is no white space.
bool is_readable(std::string_view text) {
  return !too_deep(text) && !text.starts_with("\xEF\xBB\xBF");
}

}  // namespace

std::optional<Json> parse_json(std::string_view text) {
  if (!is_readable(text)) return std::nullopt;
  Json value = Json::parse(text.begin(), text.end(), nullptr, false);
  if (value.is_discarded()) return std::nullopt;
  return value;
}

bool read_json_parts(std::string_view text, nlohmann::json_sax<Json>& reader) {
  return is_readable(text) && Json::sax_parse(text.begin(), text.end(), &reader);
}

std::string to_text(const Json& value, int indent) {
  return value.dump(indent, ' ', false, Json::error_handler_t::replace);
}

std::string to_text(const OrderedJson& value, int indent) {
  return value.dump(indent, ' ', false, OrderedJson::error_handler_t::replace);
}

const Json* member(const Json& args, std::string_view key) {
  if (!args.is_object()) return nullptr;
  const auto found = args.find(key);
  return found == args.end() ? nullptr : &*found;
}

const Json& list_in(const Json& value, std::string_view key) {
  static const Json none = Json::array();
  const Json* found = member(value, key);
  return found && found->is_array() ? *found : none;
}

const Json& object_in(const Json& value, std::string_view key) {
  static const Json none = Json::object();
  const Json* found = member(value, key);
  return found && found->is_object() ? *found : none;
}

std::string s(const Json& args, std::string_view key) {
  const Json* value = member(args, key);
  return value && value->is_string() ? value->get<std::string>() : std::string();
}

bool flag(const Json& args, std::string_view key, bool otherwise) {
  const Json* value = member(args, key);
  return value && value->is_boolean() ? value->get<bool>() : otherwise;
}

Result<double> num(const Json& args, std::string_view key, std::string_view what) {
  const Json* value = member(args, key);
  if (value && value->is_number()) {
    const double number = value->get<double>();
    if (std::isfinite(number)) return number;
  }
  return fail("Say " + std::string(what) + " (\"" + std::string(key) + "\", in seconds).");
}

}  // namespace ovr
