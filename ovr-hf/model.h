#pragma once
#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "ovr-core/json.h"
#include "ovr-hf/clock.h"
#include "ovr-hf/html.h"

// What a composition's page shows, as things that a person can change.
namespace ovr::hf::model {

struct Canvas {
  std::uint32_t width = 1080;
  std::uint32_t height = 1920;
  double fps = 30;
};

struct Track {
  std::int64_t index = 0;
  std::string name;
};

// What an element says about its look itself; style sheets are not read.
struct Style {
  std::optional<double> fontSize;  // pixels, like all places
  std::optional<std::string> color;
  std::optional<double> x, y;  // `translate`; missing when it is not there or not in pixels
  std::optional<double> weight;
  std::optional<bool> italic;
  std::optional<bool> uppercase;
  std::optional<std::string> fontFamily;
  std::optional<double> opacity;
  std::optional<double> volume;
  std::optional<double> scale;
  std::optional<double> left, top, right, bottom;
};

struct Item {
  std::string id;  // of the element; "@12" for the element with that index when it has none
  std::string kind;
  std::optional<std::int64_t> track;
  double start = 0;  // seconds of the video
  double duration = 0;
  double from = 0;                  // where the scene that it belongs to begins …
  std::optional<double> until;      // … and ends, when that is not the whole video
  std::vector<std::string> scenes;  // ids of those that it moves along with, the nearest first
  std::optional<double> lead;       // how much earlier its file begins, as the video plays it
  std::string label;
  std::optional<std::string> text;
  std::optional<std::string> page;  // the file of a scene that has its own
  std::optional<std::string> group;
  std::optional<std::string> groupKind;
  std::optional<std::string> line;
  std::optional<std::string> block;  // the id of the element that holds a word's times
  Style style;
  std::vector<std::string_view> editable;  // keys of `fields()`
  bool free = false;  // not on the timeline: there for the whole composition, and only placed

  // Indexes of elements in the page that was read; never sent.
  std::size_t element = 0;
  std::optional<std::size_t> text_element;
  std::optional<std::size_t> timing_element;
  std::optional<std::size_t> line_element;
  bool alone = false;   // the only word of its line
  bool to_end = false;  // it lasts until the scene around it ends
};

struct Model {
  Canvas canvas;
  double duration = 0;
  bool grows = false;  // it ends with its last thing: the page does not say how long it is
  std::vector<Track> tracks;
  std::vector<Item> items;  // in the order of their elements
  std::vector<std::string> fonts;
  std::string version;
  std::optional<std::size_t> root;

  // Whether only a browser knows where it ends: what has no time of its own may be moved by the
  // page's script after the last thing has gone.
  bool is_open() const { return grows && std::ranges::any_of(items, &Item::free); }
};

// Everything that can be changed about an item, in the order in which changes are made.
struct Field {
  std::string_view key;       // in `editable`, in requests, in the JSON of a style
  std::string_view word;      // in sentences: "The {size} of “Hello” must be a number."
  std::string_view change;    // in lists of changes; several fields of one place share a word
  std::string_view property;  // of the element's own style; empty when it lies elsewhere
  std::string_view unit;      // after a number
  int decimals = 0;           // with which a number is written and compared
  double lowest = 0;
  double highest = 0;
  std::string_view refusal;  // for a value out of range
  std::variant<std::monostate, std::optional<double> Style::*, std::optional<bool> Style::*,
               std::optional<std::string> Style::*>
      value;  // nothing for `text`, `start` and `duration`, which are the item's own
};
const std::vector<Field>& fields();
const Field* field(std::string_view key);  // null for another key
// The value as it is sent; null when it is not set.
Json value_of(const Item& item, const Field& field);

Model build(std::string_view page, const Files& files = {});
Model build_doc(const html::Doc& doc, const Files& files = {});

// What makes a page that does not say how long it is, or says it with a unit, last as long as the
// model tells. For copies: the file of a person stays as it is.
std::optional<html::Patch> length_patch(const html::Doc& doc, const Model& model);

Json to_json(const Item& item);
// {version, canvas, duration, grows, tracks, items, fonts}
Json to_json(const Model& model);

// Tells two versions of a page apart: 16 hexadecimal digits.
std::string version_of(std::string_view page);

// The number at the start of an attribute, as in "12.5s".
std::optional<double> num(std::optional<std::string_view> text);
// At most so many decimals, and none that say nothing.
std::string fmt_num(int decimals, double value);

}  // namespace ovr::hf::model
