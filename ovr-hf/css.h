#pragma once
#include <cstddef>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Declarations like "color: red; font-size: 80px", changed one at a time where they stand.
namespace ovr::hf::css {

struct Decl {
  std::string name;        // ASCII letters lowered, but for variables ("--Ink")
  std::string_view value;  // trimmed, a part of the text that was read
  std::size_t start = 0;   // from after the semicolon before it …
  std::size_t end = 0;     // … to the semicolon after it
  std::size_t value_start = 0;
  std::size_t value_end = 0;
};

std::vector<Decl> parse(std::string_view text);

// The last declaration of a property counts. Names are given in lower case.
std::optional<std::string_view> get(const std::vector<Decl>& decls, std::string_view name);
std::optional<std::string> get(std::string_view text, std::string_view name);

// The text with another value for a property, or without the property.
std::string set(std::string_view text, std::string_view name,
                const std::optional<std::string>& value);

std::string_view unquote(std::string_view text);
// "Inter Tight" of "'Inter Tight', sans-serif".
std::string_view first_family(std::string_view value);

// The declarations of all rules of a style sheet, at the places where they stand in it.
struct SheetDecl {
  std::size_t rule = 0;  // the same for all declarations of a rule
  Decl decl;             // its value is a part of the sheet
  bool in_font = false;  // it describes a font that the sheet loads
  std::string selector;  // of its rule, after those of the rules around it: "@media print {.a"
};
std::vector<SheetDecl> sheet_decls(std::string_view sheet);
// Whether a rule may change what a film shows, when `has` tells which tags, classes and ids there
// are. What it can not tell, it takes for used.
bool may_match(std::string_view selector, const std::function<bool(std::string_view name)>& has);
// The families that a style sheet loads, each once.
std::vector<std::string> font_faces(std::string_view sheet);

}  // namespace ovr::hf::css
