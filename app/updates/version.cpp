/*
 * Reads version texts into parts that can be compared, so that callers can ask whether one text
 * names a later version than another. A text goes through `parse`, the operators then order the
 * parts, and `is_newer` and `is_same` join both steps. A text that `parse` refuses makes both
 * answers false instead of raising an error.
 */
#include "app/updates/version.h"

#include <algorithm>

#include "ovr-core/numbers.h"
#include "ovr-core/text.h"

namespace ovr::updates {
namespace {

bool is_digit(char c) { return c >= '0' && c <= '9'; }

std::optional<std::uint64_t> core_number(std::string_view text) {
  const bool plain = !text.empty() && std::ranges::all_of(text, is_digit);
  // A leading zero is refused: 1.02.0 is no version, 1.0.0 is one.
  if (!plain || (text.size() > 1 && text[0] == '0')) return std::nullopt;
  return read_whole<std::uint64_t>(text);
}

bool identifier_ok(std::string_view text) {
  return !text.empty() && std::ranges::all_of(text, [](char c) {
    return is_digit(c) || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '-';
  });
}

// Two numbers go by value, so beta.2 comes before beta.10, which plain text order would turn
// round. A number comes before a word.
std::strong_ordering compare_identifiers(const std::string& a, const std::string& b) {
  const auto number = [](const std::string& text) {
    return std::ranges::all_of(text, is_digit) ? read_whole<std::uint64_t>(text) : std::nullopt;
  };
  const auto x = number(a), y = number(b);
  if (x && y) return *x <=> *y;
  if (x || y) return x ? std::strong_ordering::less : std::strong_ordering::greater;
  return a <=> b;
}

}  // namespace

std::optional<Ver> Ver::parse(std::string_view text) {
  text = trim(text);
  if (text.starts_with('v')) text.remove_prefix(1);
  // Build data is cut off first, since it may hold dashes and dots of its own that the next steps
  // would split at.
  text = text.substr(0, text.find('+'));
  const auto dash = text.find('-');
  const auto core = split(text.substr(0, dash), '.');
  if (core.size() != 3) return std::nullopt;
  const auto major = core_number(core[0]), minor = core_number(core[1]),
             patch = core_number(core[2]);
  if (!major || !minor || !patch) return std::nullopt;
  Ver version{*major, *minor, *patch, {}};
  if (dash == std::string_view::npos) return version;
  for (const auto part : split(text.substr(dash + 1), '.')) {
    if (!identifier_ok(part)) return std::nullopt;
    version.pre.emplace_back(part);
  }
  return version;
}

std::string Ver::to_string() const {
  std::string text =
      std::to_string(major) + "." + std::to_string(minor) + "." + std::to_string(patch);
  for (std::size_t i = 0; i < pre.size(); ++i) text += (i == 0 ? "-" : ".") + pre[i];
  return text;
}

std::strong_ordering operator<=>(const Ver& a, const Ver& b) {
  if (const auto c = a.major <=> b.major; c != 0) return c;
  if (const auto c = a.minor <=> b.minor; c != 0) return c;
  if (const auto c = a.patch <=> b.patch; c != 0) return c;
  // The sizes are compared the other way round here: 2.3.0 against 2.3.0-beta.1 gives 1 <=> 0, so
  // the release is the later one.
  if (a.pre.empty() || b.pre.empty()) return b.pre.size() <=> a.pre.size();
  for (std::size_t i = 0; i < std::min(a.pre.size(), b.pre.size()); ++i) {
    if (const auto c = compare_identifiers(a.pre[i], b.pre[i]); c != 0) return c;
  }
  // With all shared parts equal the longer list is later: beta.1 comes after beta.
  return a.pre.size() <=> b.pre.size();
}

bool operator==(const Ver& a, const Ver& b) { return (a <=> b) == 0; }

bool is_newer(std::string_view version, std::string_view than) {
  const auto a = Ver::parse(version), b = Ver::parse(than);
  return a && b && *a > *b;
}

bool is_same(std::string_view a, std::string_view b) {
  const auto x = Ver::parse(a), y = Ver::parse(b);
  return x && y && *x == *y;
}

}  // namespace ovr::updates
