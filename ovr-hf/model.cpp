#include "ovr-hf/model.h"

#include <sodium.h>

#include <algorithm>
#include <array>
#include <cstdio>

#include "ovr-core/json.h"
#include "ovr-core/numbers.h"
#include "ovr-core/text.h"
#include "ovr-hf/values.h"

namespace ovr::hf::model {
namespace {

constexpr std::string_view kFar = "This position is too far outside the picture.";

Field place(std::string_view key, std::optional<double> Style::*value) {
  // "x" and "y" share one property.
  const bool own = key.size() > 1;
  return {key,   "position", "position", own ? key : "translate", "px", 2, -20000,
          20000, kFar,       value};
}

Field own(std::string_view key, std::string_view word) {
  return {key, word, word, "", "", 0, 0, 0, "", {}};
}

// A value by itself, or null.
template <class T>
Json optional(const std::optional<T>& value) {
  return value ? Json(*value) : Json();
}

Json to_json(const Track& track) { return {{"index", track.index}, {"name", track.name}}; }

Json list(const auto& values) {
  Json array = Json::array();
  for (const auto& value : values) array.push_back(to_json(value));
  return array;
}

}  // namespace

const std::vector<Field>& fields() {
  static const std::vector<Field> all = {
      own("text", "text"),
      {"fontSize", "size", "size", "font-size", "px", 2, 1, 4000,
       "The size must be between 1 and 4000 pixels.", &Style::fontSize},
      {"color", "colour", "colour", "color", "", 0, 0, 0, "Use a colour like #FFD84A.",
       &Style::color},
      place("x", &Style::x),
      place("y", &Style::y),
      place("left", &Style::left),
      place("top", &Style::top),
      place("right", &Style::right),
      place("bottom", &Style::bottom),
      {"weight", "weight", "weight", "font-weight", "", 0, 1, 1000,
       "The weight must be between 100 and 900.", &Style::weight},
      {"italic", "italic setting", "italic", "font-style", "", 0, 0, 0, "", &Style::italic},
      {"uppercase", "capitals setting", "capitals", "text-transform", "", 0, 0, 0, "",
       &Style::uppercase},
      {"fontFamily", "font", "font", "font-family", "", 0, 0, 0, "The font must be a font name.",
       &Style::fontFamily},
      {"opacity", "opacity", "opacity", "opacity", "", 3, 0, 1, "Opacity must be between 0 and 1.",
       &Style::opacity},
      {"volume", "volume", "volume", "", "", 3, 0, 3.98,
       "The volume must be between 0 and 3.98 (1 is the normal level).", &Style::volume},
      {"scale", "scale", "scale", "scale", "", 3, 0.01, 20,
       "The scale must be between 0.01 and 20.", &Style::scale},
      own("start", "start"),
      own("duration", "length"),
  };
  return all;
}

const Field* field(std::string_view key) {
  const auto found = std::ranges::find(fields(), key, &Field::key);
  return found == fields().end() ? nullptr : &*found;
}

Json value_of(const Item& item, const Field& field) {
  if (field.key == "text") return optional(item.text);
  if (field.key == "start") return item.start;
  if (field.key == "duration") return item.duration;
  return std::visit(
      [&](auto member) -> Json {
        if constexpr (std::is_same_v<decltype(member), std::monostate>) {
          return {};
        } else {
          return optional(item.style.*member);
        }
      },
      field.value);
}

Model build(std::string_view page, const Files& files) {
  return build_doc(html::Doc::parse(page), files);
}

std::optional<html::Patch> length_patch(const html::Doc& doc, const Model& model) {
  if (!model.root || model.duration <= 0) return std::nullopt;
  const html::Node& root = doc.nodes[*model.root];
  const std::string length = fmt_num(3, model.duration);
  if (model.is_open()) {
    std::size_t place = root.inner_end;
    if (doc.src.find("last-child") != std::string_view::npos) {
      // Rules for the last thing of the page are not meant for this one.
      for (const auto& node : doc.nodes) {
        if (node.parent == model.root) place = node.start;
      }
    }
    // An empty scene: the video lasts until then, or as long as the script moves something.
    return html::Patch{place, place,
                       "<i data-composition-id=\"ovr-end\" data-no-timeline data-start=\"0\" "
                       "data-duration=\"" +
                           length + "\" style=\"display: none\"></i>"};
  }
  const std::string* own = root.attr("data-duration");
  if (own && decimal(*own)) return std::nullopt;
  return html::set_attr(doc.src, root, "data-duration", length);
}

Json to_json(const Item& item) {
  Json style = Json::object();
  for (const Field& field : fields()) {
    if (std::holds_alternative<std::monostate>(field.value)) continue;
    if (Json value = value_of(item, field); !value.is_null()) style[field.key] = std::move(value);
  }
  Json json = {{"id", item.id},
               {"kind", item.kind},
               {"track", optional(item.track)},
               {"start", item.start},
               {"duration", item.duration},
               {"label", item.label},
               {"style", std::move(style)},
               {"editable", item.editable}};
  const auto add = [&](const char* key, const std::optional<std::string>& value) {
    if (value) json[key] = *value;
  };
  add("text", item.text);
  add("page", item.page);
  add("group", item.group);
  add("groupKind", item.groupKind);
  add("line", item.line);
  add("block", item.block);
  if (item.from > 0) json["from"] = item.from;
  if (item.until) json["until"] = *item.until;
  if (!item.scenes.empty()) json["scenes"] = item.scenes;
  if (item.lead) json["lead"] = *item.lead;
  if (item.free) json["free"] = true;
  return json;
}

Json to_json(const Model& model) {
  const Canvas& canvas = model.canvas;
  Json json = {
      {"version", model.version},
      {"canvas", {{"width", canvas.width}, {"height", canvas.height}, {"fps", canvas.fps}}},
      {"duration", model.duration},
      {"tracks", list(model.tracks)},
      {"items", list(model.items)},
      {"fonts", model.fonts}};
  if (model.grows) json["grows"] = true;
  return json;
}

std::string version_of(std::string_view page) {
  std::array<unsigned char, crypto_hash_sha256_BYTES> digest;
  crypto_hash_sha256(digest.data(), reinterpret_cast<const unsigned char*>(page.data()),
                     page.size());
  std::array<char, 17> text;
  sodium_bin2hex(text.data(), text.size(), digest.data(), 8);
  return text.data();
}

std::optional<double> num(std::optional<std::string_view> text) {
  if (!text) return std::nullopt;
  const auto trimmed = trim_text(*text);
  const std::size_t sign = trimmed.starts_with('+') || trimmed.starts_with('-');
  const auto digits = trimmed.substr(sign);
  return decimal(
      trimmed.substr(0, sign + std::min(digits.size(), digits.find_first_not_of("0123456789."))));
}

std::string fmt_num(int decimals, double value) {
  std::string text = number_text(value, decimals);
  if (text.contains('.')) {
    text.erase(text.find_last_not_of('0') + 1);
    if (text.ends_with('.')) text.pop_back();
  }
  return text;
}

}  // namespace ovr::hf::model
