/*
 * Reads declarations and whole style sheets by position, and changes single declarations in place.
 * One scanner skips quoted text for both readers; they cut the text at its separators and record
 * offsets, from which the setter builds the patches that replace or remove a declaration. The
 * values found are views into the caller's text, which must therefore outlive them. The selectors
 * that the sheet reader joins with "{" are what the matching at the end takes apart again.
 */
#include "ovr-hf/css.h"

#include <algorithm>
#include <cctype>
#include <unordered_set>

#include "ovr-core/text.h"
#include "ovr-hf/html.h"

namespace ovr::hf::css {
namespace {

constexpr auto npos = std::string_view::npos;

// Walks a value or a list of declarations, and calls `at` for what stands outside of strings. It
// answers whether to go on.
template <class F>
void outside_strings(std::string_view text, F at) {
  char quote = 0;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    // The character after a backslash is skipped inside strings and outside, so that an escaped
    // quote neither opens nor closes one.
    if (c == '\\') {
      ++i;
    } else if (quote) {
      if (c == quote) quote = 0;
    } else if (c == '"' || c == '\'') {
      quote = c;
    } else if (!at(i, c)) {
      return;
    }
  }
}

std::optional<Decl> declaration(std::string_view text, std::size_t start, std::size_t end) {
  const auto segment = text.substr(start, end - start);
  const std::size_t colon = segment.find(':');
  if (colon == npos) return std::nullopt;
  Decl decl;
  decl.name = trim_text(segment.substr(0, colon));
  // Variables keep their case because "--Ink" and "--ink" are two different names in CSS.
  if (!decl.name.starts_with("--")) decl.name = lower_ascii(decl.name);
  if (decl.name.empty()) return std::nullopt;
  decl.value = trim_text(segment.substr(colon + 1));
  decl.start = start;
  decl.end = end;
  decl.value_start = static_cast<std::size_t>(decl.value.data() - text.data());
  decl.value_end = decl.value_start + decl.value.size();
  return decl;
}

std::size_t past(std::string_view text, std::size_t at, std::string_view white) {
  // When only blanks are left the search gives npos, which the minimum turns into the end of the
  // text.
  return std::min(text.size(), text.find_first_not_of(white, at));
}

// Takes a declaration and one semicolon away. Called from the last to the first: `text` ends where
// what is left of it ends.
html::Patch removal(std::string_view& text, const Decl& decl) {
  // With a semicolon behind it, a declaration goes together with that one: taking b out of "a: 1;
  // b: 2; c: 3" cuts 6 to 12 and leaves "a: 1; c: 3".
  if (decl.end < text.size())
    return {past(text, decl.start, " \t\n"), past(text, decl.end + 1, " "), ""};
  if (decl.start == 0) return {past(text, 0, " \t\n"), decl.end, ""};
  const html::Patch tail{decl.start - 1, text.size(), ""};
  // The last one took the semicolon before it instead. Shortening the text makes the declaration
  // before it the last in turn, so that the two patches meet but do not overlap.
  text = text.substr(0, tail.start);
  return tail;
}

// The sheet with blanks in place of its comments, so that all else stands where it stood.
std::string without_comments(std::string_view sheet) {
  std::string text(sheet);
  for (std::size_t at = 0; (at = text.find("/*", at)) != npos;) {
    // A comment that is never closed reaches to the end of the sheet: npos becomes size - 2, and
    // adding 2 gives the size.
    const std::size_t end = std::min(text.find("*/", at + 2), text.size() - 2) + 2;
    std::fill(text.begin() + static_cast<std::ptrdiff_t>(at),
              text.begin() + static_cast<std::ptrdiff_t>(end), ' ');
    at = end;
  }
  return text;
}

// One selector of a list, like "h1.big > #logo:hover".
bool part_matches(std::string_view part, const std::function<bool(std::string_view)>& has) {
  const auto is_name = [](char c) {
    return std::isalnum(static_cast<unsigned char>(c)) || c == '-' || c == '_' || (c & 0x80);
  };
  for (std::size_t i = 0; i < part.size();) {
    const char kind = part[i];
    if (kind == '(' || kind == '[') {  // what stands there may match in many ways
      i = std::min(part.find(kind == '(' ? ')' : ']', i), part.size());
      continue;
    }
    // A sign such as "." or "#" is stepped over, so that the callback gets "big" and "logo"
    // without it. A blank or ">" gives an empty name, and the walk moves on by one.
    const std::size_t start = i + !is_name(kind);
    std::size_t end = start;
    while (end < part.size() && is_name(part[end])) ++end;
    const std::string_view name = part.substr(start, end - start);
    i = std::max(end, i + 1);
    if (name.empty()) continue;
    // Nobody points at a film.
    if (kind == ':') {
      if (name == "hover" || name == "active" || name == "focus") return false;
    } else if (!has(name)) {
      return false;
    }
  }
  return true;
}

}  // namespace

std::vector<Decl> parse(std::string_view text) {
  std::vector<Decl> decls;
  std::size_t start = 0, depth = 0;
  const auto add = [&](std::size_t end) {
    if (auto decl = declaration(text, start, end)) decls.push_back(std::move(*decl));
    start = end + 1;
  };
  outside_strings(text, [&](std::size_t at, char c) {
    if (c == '(') ++depth;
    if (c == ')' && depth > 0) --depth;
    // Semicolons in brackets belong to the value, as in "url(data:image/png;base64,AA)".
    if (c == ';' && depth == 0) add(at);
    return true;
  });
  add(text.size());
  return decls;
}

std::optional<std::string_view> get(const std::vector<Decl>& decls, std::string_view name) {
  for (auto decl = decls.rbegin(); decl != decls.rend(); ++decl) {
    if (decl->name == name) return decl->value;
  }
  return std::nullopt;
}

std::optional<std::string> get(std::string_view text, std::string_view name) {
  const auto value = get(parse(text), name);
  return value ? std::optional<std::string>(*value) : std::nullopt;
}

std::string set(std::string_view text, std::string_view name,
                const std::optional<std::string>& value) {
  auto decls = parse(text);
  std::erase_if(decls, [&](const Decl& decl) { return decl.name != name; });
  if (decls.empty()) {
    if (!value) return std::string(text);
    const auto kept = trim_text(text);
    // Only the blanks at the end are dropped, so that "color: red " becomes "color: red;
    // font-size: 80px" and any indent in front stays.
    text =
        kept.empty() ? kept : text.substr(0, static_cast<std::size_t>(kept.end() - text.begin()));
    std::string result(text);
    if (!text.empty()) result += text.ends_with(';') ? " " : "; ";
    result.append(name).append(": ").append(*value);
    // An open string or bracket would swallow what follows it.
    if (get(result, name) == *value) return result;
    // Put in front, it is read before the opening: "font-size: 80px; background: url(a".
    return std::string(name).append(": ").append(*value).append("; ").append(text);
  }
  std::vector<html::Patch> patches;
  if (value) {
    // The last one is the one that counts, so it gets the new value and the earlier ones are
    // removed. Without a new value all of them go.
    const Decl& last = decls.back();
    if (last.value == *value) return std::string(text);
    patches.push_back({last.value_start, last.value_end, *value});
    decls.pop_back();
  }
  std::string_view left = text;
  for (auto decl = decls.rbegin(); decl != decls.rend(); ++decl)
    patches.push_back(removal(left, *decl));
  return html::apply(text, std::move(patches)).value();
}

std::string_view unquote(std::string_view text) {
  text = trim_text(text);
  // Two characters are required, or a lone quote would count as both its own opening and its
  // closing.
  const bool quoted =
      text.size() >= 2 && (text[0] == '"' || text[0] == '\'') && text.front() == text.back();
  return quoted ? text.substr(1, text.size() - 2) : text;
}

std::string_view first_family(std::string_view value) {
  std::size_t end = value.size();
  // Commas within quotes do not end the name: "'A, B', serif" gives "A, B".
  outside_strings(value, [&](std::size_t at, char c) {
    if (c == ',') end = at;
    return c != ',';
  });
  return unquote(value.substr(0, end));
}

std::vector<SheetDecl> sheet_decls(std::string_view sheet) {
  const std::string text = without_comments(sheet);
  std::vector<SheetDecl> decls;
  struct Rule {
    std::size_t number = 0;
    bool font = false;
    std::string selector;
  };
  // The rules around the current place, innermost last. After a nested rule closes, declarations
  // count for the outer one again, under its old number.
  std::vector<Rule> open;
  std::size_t rules = 0;
  std::size_t start = 0, depth = 0;
  outside_strings(text, [&](std::size_t at, char c) {
    if (c == '(') ++depth;
    if (c == ')' && depth > 0) --depth;
    // A closing brace also ends a declaration, since the last one of a rule needs no semicolon.
    if (depth > 0 || (c != '{' && c != '}' && c != ';')) return true;
    if (c == '{') {
      const auto rule = trim_text(std::string_view(text).substr(start, at - start));
      const std::string around = open.empty() ? "" : open.back().selector + "{";
      open.push_back({++rules, lower_ascii(rule) == "@font-face", around + std::string(rule)});
    } else if (auto decl = declaration(text, start, at); decl && !open.empty()) {
      // The value was cut from the local copy, which ends with this function. Its offsets hold for
      // the sheet too, because blanking comments keeps every position.
      decl->value = sheet.substr(decl->value_start, decl->value.size());
      const auto& [number, font, selector] = open.back();
      decls.push_back({number, std::move(*decl), font, selector});
    }
    if (c == '}' && !open.empty()) open.pop_back();
    start = at + 1;
    return true;
  });
  return decls;
}

bool may_match(std::string_view selector, const std::function<bool(std::string_view name)>& has) {
  if (selector.contains('\\')) return true;
  // Each level has to allow a match, from the outermost inwards; in a list of selectors one is
  // enough.
  for (const auto rule : split(selector, '{')) {
    const std::string text = lower_ascii(trim_text(rule));
    // What stands inside are steps like "from" or "50%", not elements, so they must not be looked
    // up as tags.
    if (text.starts_with("@keyframes") || text.starts_with("@-")) return true;
    // With a comma the query may name another medium as well, as in "@media print, screen".
    if (text.starts_with("@media print") && !text.contains(',')) return false;
    if (text.starts_with('@')) continue;
    // Split from the rule as written and not from the lowered copy, so that the callback sees
    // classes and ids in their own case.
    const auto parts = split(rule, ',');
    if (std::ranges::none_of(parts, [&](auto part) { return part_matches(part, has); }))
      return false;
  }
  return true;
}

std::vector<std::string> font_faces(std::string_view sheet) {
  std::vector<std::string> families;
  std::unordered_set<std::string> known;
  for (const auto& [rule, decl, in_font, selector] : sheet_decls(sheet)) {
    if (!in_font || decl.name != "font-family") continue;
    const std::string family(unquote(decl.value));
    // Families that differ only in case count as one, and the spelling met first is kept.
    if (!family.empty() && known.insert(lower_ascii(family)).second) families.push_back(family);
  }
  return families;
}

}  // namespace ovr::hf::css
