#include "ovr-hf/css.h"

#include <algorithm>
#include <unordered_set>

#include "ovr-core/helpers.h"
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
  decl.name = lower_ascii(trim_text(segment.substr(0, colon)));
  if (decl.name.empty()) return std::nullopt;
  decl.value = trim_text(segment.substr(colon + 1));
  decl.start = start;
  decl.end = end;
  decl.value_start = static_cast<std::size_t>(decl.value.data() - text.data());
  decl.value_end = decl.value_start + decl.value.size();
  return decl;
}

std::size_t past(std::string_view text, std::size_t at, std::string_view white) {
  return std::min(text.size(), text.find_first_not_of(white, at));
}

// Takes a declaration and one semicolon away. Called from the last to the first: `text` ends where
// what is left of it ends.
html::Patch removal(std::string_view& text, const Decl& decl) {
  if (decl.end < text.size())
    return {past(text, decl.start, " \t\n"), past(text, decl.end + 1, " "), ""};
  if (decl.start == 0) return {past(text, 0, " \t\n"), decl.end, ""};
  const html::Patch tail{decl.start - 1, text.size(), ""};
  text = text.substr(0, tail.start);
  return tail;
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
    text =
        kept.empty() ? kept : text.substr(0, static_cast<std::size_t>(kept.end() - text.begin()));
    std::string result(text);
    if (!text.empty()) result += text.ends_with(';') ? " " : "; ";
    result.append(name).append(": ").append(*value);
    // An open string or bracket would swallow what follows it.
    if (get(result, name) == *value) return result;
    return std::string(name).append(": ").append(*value).append("; ").append(text);
  }
  std::vector<html::Patch> patches;
  if (value) {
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
  const bool quoted =
      text.size() >= 2 && (text[0] == '"' || text[0] == '\'') && text.front() == text.back();
  return quoted ? text.substr(1, text.size() - 2) : text;
}

std::string_view first_family(std::string_view value) {
  std::size_t end = value.size();
  outside_strings(value, [&](std::size_t at, char c) {
    if (c == ',') end = at;
    return c != ',';
  });
  return unquote(value.substr(0, end));
}

std::string strip_comments(std::string_view sheet) {
  std::string result;
  for (std::size_t at = 0; at < sheet.size();) {
    const std::size_t comment = sheet.find("/*", at);
    result += sheet.substr(at, comment - at);
    if (comment == npos) break;
    const std::size_t end = sheet.find("*/", comment + 2);
    if (end == npos) break;
    at = end + 2;
  }
  return result;
}

std::vector<std::string> font_faces(std::string_view sheet) {
  const std::string text = strip_comments(sheet), lower = lower_ascii(text);
  std::vector<std::string> families;
  std::unordered_set<std::string> known;
  for (std::size_t at = 0; (at = lower.find("@font-face", at)) != npos;) {
    const std::size_t open = text.find('{', at);
    if (open == npos) break;
    const std::size_t close = text.find('}', open);
    if (close == npos) break;
    const auto value =
        get(std::string_view(text).substr(open + 1, close - open - 1), "font-family");
    const std::string family(value ? unquote(*value) : std::string_view());
    if (!family.empty() && known.insert(lower_ascii(family)).second) families.push_back(family);
    at = close + 1;
  }
  return families;
}

}  // namespace ovr::hf::css
