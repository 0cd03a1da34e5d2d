#include "app/compositions/preview_page.h"

#include <algorithm>
#include <vector>

#include "app/compositions/film_fonts.h"
#include "app/compositions/see_through.h"
#include "ovr-core/log.h"
#include "ovr-core/text.h"
#include "ovr-hf/html.h"
#include "ovr-hf/model.h"

namespace ovr::preview {
namespace {

using hf::html::Doc;
using hf::html::Node;
using hf::html::Patch;

// Where scripts run before every other: in the head, or before the first one that stands above it.
// A page without a head has it before its first element.
std::size_t first_place(const Doc& doc) {
  const auto head = std::ranges::find(doc.nodes, "head", &Node::tag);
  if (head == doc.nodes.end()) {
    const auto first =
        std::ranges::find_if(doc.nodes, [](const Node& node) { return node.tag != "html"; });
    if (first != doc.nodes.end()) return first->start;
    return doc.nodes.empty() ? doc.src.size() : doc.nodes.front().open_end;
  }
  const auto script =
      std::find_if(doc.nodes.begin(), head, [](const Node& node) { return node.tag == "script"; });
  return script == head ? head->open_end : script->start;
}

struct Pointed {
  int copies = 0;
  int pictures = 0;
};

// The videos that have a prepared copy are taken from there. Those that are never heard come
// without their sound tracks: some browsers hold their pictures until a loudspeaker has caught up.
Pointed point_at_videos(const Doc& doc, const std::function<Serving(std::string_view)>& serving,
                        std::vector<Patch>& patches) {
  Pointed pointed;
  for (const Node& node : doc.nodes) {
    const std::string* src = node.attr("src");
    if (!src || (node.tag != "video" && node.tag != "source")) continue;
    const std::string_view address = trim(*src);
    const auto rest = std::min(address.find_first_of("?#"), address.size());
    const std::string_view path = address.substr(0, rest);
    const Node& video = node.tag == "source" && node.parent ? doc.nodes[*node.parent] : node;
    const Serving how = serving(path);
    const bool silent = how.own && video.tag == "video" && video.has("muted");
    if (!how.copy && !silent) continue;
    std::string served(path);
    if (how.copy) served += kCopySuffix;
    if (silent) served += kPictureSuffix;
    served += address.substr(rest);
    if (auto patch = hf::html::set_attr(doc.src, node, "src", served)) {
      patches.push_back(std::move(*patch));
      pointed.copies += how.copy;
      pointed.pictures += silent;
    }
  }
  return pointed;
}

// Elements without an id are found by a mark that names their place.
int mark_places(const Doc& doc, const hf::model::Model& model, std::vector<Patch>& patches) {
  int marks = 0;
  for (const auto& item : model.items) {
    const Node& node = doc.nodes[item.element];
    if (!item.id.starts_with('@') || node.has("data-ovr-pick")) continue;
    if (auto patch = hf::html::set_attr(doc.src, node, "data-ovr-pick", item.id)) {
      patches.push_back(std::move(*patch));
      ++marks;
    }
  }
  return marks;
}

std::string font_sheet(const std::string& rules) {
  return rules.empty() ? "" : "<style data-ovr-film-fonts>" + rules + "</style>";
}

// What stands before everything else in the head.
std::string beginning(const Additions& add) {
  const auto script = [](const std::string& attributes, const std::string& text) {
    return text.empty() ? "" : "<script " + attributes + ">" + text + "</script>";
  };
  return font_sheet(add.fonts) +
         script("data-ovr-pick-helper data-editor=\"" + add.editor + "\"", add.helper) +
         script("data-ovr-sounds", add.sounds) + "<script src=\"" + add.runtime + "\"></script>";
}

}  // namespace

std::optional<PlayedPage> played_page(const std::string& text,
                                      const std::optional<Additions>& additions,
                                      const std::function<Serving(std::string_view)>& serving) {
  const Doc doc = Doc::parse(text);
  std::vector<Patch> patches;
  std::string note;
  const auto tell = [&](const std::string& what) { note += (note.empty() ? "" : ", ") + what; };
  if (additions) {
    const std::size_t place = first_place(doc);
    patches.push_back({place, place, beginning(*additions)});
  }
  // Also of scenes, which are parts of the main page.
  if (text.contains("data-composition-id")) name_any_fonts(doc, patches);
  const Pointed pointed = point_at_videos(doc, serving, patches);
  if (pointed.copies > 0) tell("see-through copies (" + std::to_string(pointed.copies) + ")");
  if (pointed.pictures > 0) tell("videos without sound (" + std::to_string(pointed.pictures) + ")");
  if (additions) {
    const auto model = hf::model::build_doc(doc, additions->files);
    if (auto length = hf::model::length_patch(doc, model)) patches.push_back(std::move(*length));
    if (!additions->helper.empty()) {
      tell("pick helper (" + std::to_string(mark_places(doc, model, patches)) + ")");
    }
  }
  if (patches.empty()) return std::nullopt;
  auto html = hf::html::apply(text, std::move(patches));
  if (!html) {
    ovr::note(html.error());
    return std::nullopt;
  }
  return PlayedPage{std::move(*html), "page with " + note};
}

std::string with_fonts(const std::string& text, const std::string& rules) {
  const Doc doc = Doc::parse(text);
  const std::size_t place = first_place(doc);
  std::vector<Patch> patches = {{place, place, font_sheet(rules)}};
  name_any_fonts(doc, patches);
  return hf::html::apply(text, std::move(patches)).value_or(text);
}

}  // namespace ovr::preview
