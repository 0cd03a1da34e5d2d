#include "ovr-hf/free_items.h"

#include <algorithm>
#include <iterator>

#include "ovr-hf/values.h"

namespace ovr::hf::model {
namespace {

// Neither these nor what they hold can be placed.
constexpr std::string_view kNoItems[] = {"link",   "meta",     "head",     "style",    "title",
                                         "track",  "template", "script",   "source",   "noscript",
                                         "math",   "select",   "datalist", "textarea", "iframe",
                                         "object", "audio",    "br",       "wbr"};

bool is_hidden(const html::Node& node) {
  return node.has("hidden") || css::get(decls_of(node), "display") == "none";
}

const char* visual_kind(std::string_view tag) {
  if (tag == "img" || tag == "picture") return "image";
  if (tag == "svg" || tag == "canvas") return "shape";
  return tag == "video" ? "video" : nullptr;
}

// Parts of a component that its motion draws anew, or that only its drawing reads.
bool is_drawn(const html::Node& node) {
  const std::string *part = node.attr("data-part"), *classes = node.attr("class");
  return (part && part->starts_with("ovr-live-")) || (classes && classes->ends_with("-flag"));
}

// When an element is there: none of its own means until the video ends.
struct Span {
  double start = 0;
  std::optional<double> until;
};

// Every element is there as long as all timed ones around it.
std::vector<Span> spans_of(const std::vector<html::Node>& nodes, const Clock& clock,
                           std::optional<std::size_t> root) {
  std::vector<Span> spans;
  spans.reserve(nodes.size());
  for (std::size_t i = 0; i < nodes.size(); ++i) {
    Span span = nodes[i].parent ? spans[*nodes[i].parent] : Span();
    if (i != root && nodes[i].has("data-start")) {
      const Seen seen = clock.seen(i);
      span.start = std::max(span.start, seen.start);
      if (seen.duration) {
        const double end = seen.start + *seen.duration;
        span.until = std::min(span.until.value_or(end), end);
      }
    }
    spans.push_back(span);
  }
  return spans;
}

}  // namespace

std::vector<Item> free_items(const PageFacts& facts, const Clock& clock, const Model& timed) {
  const auto& nodes = facts.doc.nodes;
  std::vector<bool> covered(nodes.size());  // shown by a timed item already
  for (const Item& item : timed.items) {
    covered[item.element] = true;
    if (item.timing_element) covered[*item.timing_element] = true;
  }

  const auto spans = spans_of(nodes, clock, timed.root);
  std::vector<Item> items;
  std::vector<bool> taken(nodes.size());  // nothing inside makes an item
  std::size_t component = 0;              // the end of the last one
  for (std::size_t i = 0; i < nodes.size(); ++i) {
    const html::Node& node = nodes[i];
    const Role& role = facts.roles[i];
    if ((node.parent && taken[*node.parent]) || is_hidden(node) ||
        (i < component && is_drawn(node)) ||
        std::ranges::find(kNoItems, node.tag) != std::end(kNoItems)) {
      taken[i] = true;
      continue;
    }
    if (role.word) taken[i] = true;
    if (i == timed.root || facts.words_inside(i) > 0) continue;
    if (timed.root && (i < *timed.root || i >= nodes[*timed.root].next)) continue;

    const bool whole = node.has("data-ckey");
    const char* visual = whole ? "image" : visual_kind(node.tag);
    const bool text = !visual && facts.is_text_block(i);
    if ((visual || text) && !whole) taken[i] = true;
    // A component is one thing; of its parts only the words can be changed.
    if (i < component && !text) continue;
    if (whole) component = node.next;
    // The stage's own layers are there to be filled.
    if (node.has_class("ovr-layer")) continue;
    if (covered[i] || !role.block_for.empty() || role.label || node.tag == "html" ||
        node.tag == "body")
      continue;

    const auto id = node.id();
    // Nor do the stage's filters and transitions mean anything to a person.
    const std::string* classes = node.attr("class");
    if (!text && !whole && id.empty() && classes && classes->starts_with("ovr") && !label_of(node))
      continue;
    const bool leaf = !facts.doc.has_children(i);
    Item item;
    if (visual) {
      item.kind = visual;
    } else if (text) {
      item.kind = "text";
    } else if (leaf && (!id.empty() || node.has("class") || node.has("style"))) {
      item.kind = "shape";
    } else if (!leaf && !id.empty()) {
      item.kind = "box";
    } else {
      continue;
    }
    item.id = id.empty() ? "@" + std::to_string(i) : std::string(id);
    item.element = i;
    item.free = true;
    item.start = spans[i].start;
    item.until = spans[i].until;
    item.duration = std::max(0.0, item.until.value_or(timed.duration) - item.start);
    const Decls decls = decls_of(node);
    read_shift(decls, item.style);
    read_offsets(decls, item.style);
    if (text) read_text(facts.doc, decls, !timed.fonts.empty(), item);
    item.label = text    ? shortened(text_content(facts.doc, i))
                 : whole ? label_of(node).value_or("Component")
                         : free_name(node, id);
    add_keys(item, decls, {"x", "y", "left", "top", "right", "bottom"});
    items.push_back(std::move(item));
  }
  return items;
}

}  // namespace ovr::hf::model
