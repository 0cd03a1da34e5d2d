#pragma once
#include <concepts>
#include <cstddef>
#include <optional>
#include <ranges>
#include <string>
#include <string_view>
#include <vector>

#include "ovr-core/result.h"

// Pages as text: every element remembers where it stands, so that a change touches only the bytes
// that it means. All positions are bytes of the page.
namespace ovr::hf::html {

// The white space of markup; that of values and texts is `is_white`.
constexpr bool is_space(char c) {
  return c == ' ' || c == '\t' || c == '\n' || c == '\f' || c == '\r';
}

struct Span {
  std::size_t start = 0;
  std::size_t end = 0;
};

struct Attr {
  std::string name;   // ASCII letters lowered
  std::string value;  // with its references decoded; empty without a value
  std::size_t start = 0;
  std::size_t end = 0;             // after the closing quote
  std::optional<Span> value_span;  // the value as written, without quotes; missing without "="
  char quote = 0;
};

struct Node {
  std::string tag;          // ASCII letters lowered
  std::vector<Attr> attrs;  // the first of each name
  std::optional<std::size_t> parent;
  std::size_t next = 0;  // the first element that does not lie inside this one

  std::size_t start = 0;      // the "<" of the start tag
  std::size_t attrs_end = 0;  // the ">" or "/>" of the start tag
  std::size_t open_end = 0;   // after the start tag: the content begins
  std::size_t inner_end = 0;  // the content ends
  std::size_t end = 0;        // after the end tag, if there is one
  bool open_value = false;    // the start tag ends inside an attribute, as in `<a b= >`

  // Names are given in lower case; null when there is no such attribute.
  const Attr* attr_full(std::string_view name) const;
  const std::string* attr(std::string_view name) const;
  bool has(std::string_view name) const { return attr_full(name) != nullptr; }
  std::string_view id() const;  // empty without one
  bool has_class(std::string_view word) const;
};

// The elements of a page in the order of their start tags. It points into the caller's text, which
// has to outlive it.
struct Doc {
  std::string_view src;
  std::vector<Node> nodes;

  // Never fails: what is no markup is text.
  static Doc parse(std::string_view src);
  template <class T>
  requires std::same_as<std::remove_cv_t<T>, std::string>
  static Doc parse(T&& temporary) = delete;

  // The indexes of all elements inside one, in document order.
  auto descendants(std::size_t node) const { return std::views::iota(node + 1, nodes[node].next); }
  bool has_children(std::size_t node) const { return nodes[node].next > node + 1; }
  // What stands between the tags of an element, as written.
  std::string_view inner(std::size_t node) const {
    return src.substr(nodes[node].open_end, nodes[node].inner_end - nodes[node].open_end);
  }
};

// The pieces of text inside an element, or of the whole page, as written: what stands between tags
// and comments, without scripts and style sheets.
std::vector<std::string_view> texts(const Doc& doc, std::optional<std::size_t> inside = {});

// Bytes of a page and what replaces them.
struct Patch {
  std::size_t start = 0;
  std::size_t end = 0;
  std::string text;
};

// "&eacute;" as "é": all references of HTML 4 and numbers. What is not known stays text.
std::string decode(std::string_view text);
std::string escape_text(std::string_view text);
std::string escape_attr(std::string_view text, char quote);

// The change that gives an element's attribute a value, or removes it; nothing when none is needed.
std::optional<Patch> set_attr(std::string_view src, const Node& node, std::string_view name,
                              const std::optional<std::string>& value);

// The changes that write the names of all attributes in small letters, as browsers read them.
std::vector<Patch> small_names(const Doc& doc);

// The page with all patches, which may touch but not overlap.
Result<std::string> apply(std::string_view src, std::vector<Patch> patches);

}  // namespace ovr::hf::html
