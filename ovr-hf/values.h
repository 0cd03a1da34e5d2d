#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "ovr-hf/css.h"
#include "ovr-hf/html.h"
#include "ovr-hf/model.h"

// How single values stand in a page, and the names that people see.
namespace ovr::hf::model {

using Decls = std::vector<css::Decl>;
Decls decls_of(const html::Node& node);  // of its own `style`; they point into the node

std::optional<double> decimal(std::string_view text);  // "+1.5" and "1e3" too
std::optional<double> px(std::string_view text);       // "12px", "0"

struct Shift {
  double x = 0;
  double y = 0;
};
// Of a `translate` value; nothing when it is not in pixels.
std::optional<Shift> translate_xy(std::string_view value);
// Adds to what can be changed about an item; "x" and "y" only when the shift that its element has
// is in pixels.
void add_keys(Item& item, const Decls& decls, std::initializer_list<std::string_view> keys);

// A mask that makes all of an element as opaque as this.
std::string mask_value(double opacity);
// What such a mask leaves: 1 without a mask, nothing when it is somebody else's.
std::optional<double> our_mask(std::optional<std::string_view> mask);

// Each reads its part of a style.
void read_shift(const Decls& decls, Style& style);
void read_offsets(const Decls& decls, Style& style);
void read_letters(const Decls& decls, Style& style);  // size, colour, weight, font …
void read_visual(const Decls& decls, Style& style);   // opacity and scale of a picture

// The text of an element that holds nothing else.
std::optional<std::string> text_of(const html::Doc& doc, std::size_t element);
// Text, letters and their keys of an item that is a text itself.
void read_text(const html::Doc& doc, const Decls& decls, bool has_fonts, Item& item);

std::optional<std::string> label_of(const html::Node& node);         // the name that the page gives
std::string free_name(const html::Node& node, std::string_view id);  // for what has no other
std::optional<std::string> file_name(const html::Node& node);  // "intro" for "media/intro.mp4?v=2"
std::string single_spaced(std::string_view text);
std::string shortened(std::string_view text);  // to 60 characters and "…"

}  // namespace ovr::hf::model
