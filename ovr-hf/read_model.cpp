#include <algorithm>
#include <map>
#include <unordered_map>
#include <unordered_set>

#include "ovr-core/text.h"
#include "ovr-hf/free_items.h"
#include "ovr-hf/model.h"
#include "ovr-hf/page_facts.h"
#include "ovr-hf/values.h"

namespace ovr::hf::model {
namespace {

using Keys = std::initializer_list<std::string_view>;

// Never on the timeline, whatever their attributes say.
constexpr std::string_view kNoClips[] = {"link",  "meta",  "head",     "html",   "body",  "style",
                                         "title", "track", "template", "script", "source"};

std::string kind_of(const html::Node& node) {
  if (node.tag == "img") return "image";
  return node.tag == "audio" || node.tag == "video" ? node.tag : "clip";
}

std::optional<std::string> id_of(const html::Node& node) {
  const auto id = node.id();
  return id.empty() ? std::nullopt : std::optional<std::string>(id);
}

// A number of pixels, which may be written as anything.
std::uint32_t pixels_of(const html::Node& node, std::string_view name, std::uint32_t otherwise) {
  const std::string* text = node.attr(name);
  const auto value = text ? num(*text) : std::nullopt;
  return value ? static_cast<std::uint32_t>(std::clamp(*value, 1.0, 4294967295.0)) : otherwise;
}

class Reader {
 public:
  Reader(const html::Doc& doc, const Files& files) : doc_(doc), facts_(doc), clock_(doc, files) {}

  Model read() {
    canvas();
    blocks();
    fonts();
    for (std::size_t i = 0; i < doc_.nodes.size(); ++i) timed_item(i);
    blocks_alone();
    sort();
    tracks();
    duration();
    auto free = free_items(facts_, clock_, model_);
    std::ranges::move(free, std::back_inserter(model_.items));
    sort();
    model_.version = version_of(doc_.src);
    return std::move(model_);
  }

 private:
  const html::Doc& doc_;
  PageFacts facts_;
  Clock clock_;
  Model model_;
  std::unordered_map<std::string_view, std::size_t> block_of_;  // the first block of each word
  std::unordered_set<std::size_t> used_blocks_;

  void sort() { std::ranges::stable_sort(model_.items, {}, &Item::element); }

  void canvas() {
    const auto root = std::ranges::find_if(
        doc_.nodes, [](const html::Node& node) { return node.has("data-composition-id"); });
    if (root == doc_.nodes.end()) return;
    model_.root = static_cast<std::size_t>(root - doc_.nodes.begin());
    model_.canvas.width = pixels_of(*root, "data-width", model_.canvas.width);
    model_.canvas.height = pixels_of(*root, "data-height", model_.canvas.height);
    if (const double fps = seconds(*root, "data-fps"); fps > 0) model_.canvas.fps = fps;
  }

  void blocks() {
    for (std::size_t i = 0; i < doc_.nodes.size(); ++i) {
      if (!facts_.roles[i].block_for.empty()) block_of_.emplace(facts_.roles[i].block_for, i);
    }
  }

  void fonts() {
    std::unordered_set<std::string> known;
    for (std::size_t i = 0; i < doc_.nodes.size(); ++i) {
      if (doc_.nodes[i].tag != "style") continue;
      for (std::string& family : css::font_faces(doc_.inner(i))) {
        if (known.insert(lower_ascii(family)).second) model_.fonts.push_back(std::move(family));
      }
    }
  }

  void timed_item(std::size_t element) {
    const html::Node& node = doc_.nodes[element];
    const Role& role = facts_.roles[element];
    const auto id = id_of(node);
    if (!id) return;
    Item item;
    item.id = *id;
    item.element = element;
    if (role.word) {
      read_word(item);
    } else if (role.label) {
      item.kind = "label";
      item.label = label_of(node).value_or(*id);
      read_times(item, element);
    } else if (is_clip(element)) {
      read_clip(item, true);
      read_times(item, element);
      const std::string words = shortened(facts_.first_words(element));
      item.label = label_of(node).value_or(file_name(node).value_or(words.empty() ? *id : words));
      if (const std::string* page = node.attr("data-composition-src")) item.page = *page;
    } else {
      return;
    }
    model_.items.push_back(std::move(item));
  }

  bool is_clip(std::size_t element) const {
    const html::Node& node = doc_.nodes[element];
    const Role& role = facts_.roles[element];
    return element != model_.root && node.has("data-start") && role.block_for.empty() &&
           std::ranges::find(kNoClips, node.tag) == std::end(kNoClips) &&
           (role.clip || kind_of(node) != "clip" || node.has("data-track-index") ||
            node.has("data-composition-id"));
  }

  void read_times(Item& item, std::size_t element) {
    const html::Node& node = doc_.nodes[element];
    item.timing_element = element;
    item.track = track_of(node);
    const Seen seen = clock_.seen(element);
    item.start = seen.start;
    item.duration = seen.duration.value_or(0);
    // The page's own script reads the times of blocks and names, which are there for nothing else.
    const Role& role = facts_.roles[element];
    if (!role.block_for.empty() || role.label) return;
    item.to_end = !seen.duration;
    item.from = std::max(0.0, seen.origin);
    if (node.tag != "video" && node.tag != "audio") return;
    const InPoint from = in_point(node);
    item.lead = from.at / from.rate;
  }

  void read_word(Item& item) {
    const html::Node& node = doc_.nodes[item.element];
    item.kind = "word";
    item.text_element = facts_.word_text_inside(item.element);
    if (item.text_element) item.text = text_of(doc_, *item.text_element);
    if (is_line(node.parent)) {
      item.line_element = node.parent;
      item.line = id_of(doc_.nodes[*node.parent]);
      item.alone = facts_.words_inside(*node.parent) == 1;
    }
    if (const auto around = facts_.group_around(item.element)) {
      const html::Node& group = doc_.nodes[*around];
      const std::string* kind = group.attr("data-ovr-group");
      item.groupKind = kind ? *kind : *group.attr("data-kelompok");
      item.group = id_of(group).value_or(*item.groupKind);
    }

    const Decls decls = decls_of(node);
    read_letters(decls, item.style);
    read_shift(decls, item.style);
    if (const auto opacity = css::get(decls, "opacity")) item.style.opacity = decimal(*opacity);
    if (!item.style.fontSize && item.alone) {
      const Decls line = decls_of(doc_.nodes[*item.line_element]);
      if (const auto size = css::get(line, "font-size")) item.style.fontSize = px(*size);
    }
    if (item.text) item.editable = {"text"};
    add_keys(
        item, decls,
        {"fontSize", "color", "x", "y", "weight", "italic", "uppercase", "fontFamily", "opacity"});

    std::optional<std::string> name;
    if (const auto block = block_of_.find(item.id); block != block_of_.end()) {
      read_times(item, block->second);
      used_blocks_.insert(block->second);
      item.block = id_of(doc_.nodes[block->second]);
      name = label_of(doc_.nodes[block->second]);
      add_keys(item, decls, {"start", "duration"});
    }
    const auto text = trim_text(item.text ? *item.text : std::string_view());
    item.label = text.empty() ? name.value_or(item.id) : std::string(text);
  }

  // Whether the parent of a word is its line: anything but a group, the root or the page itself.
  bool is_line(std::optional<std::size_t> parent) const {
    if (!parent) return false;
    const html::Node& node = doc_.nodes[*parent];
    return !facts_.roles[*parent].group && node.tag != "body" && node.tag != "html" &&
           !node.has("data-composition-id");
  }

  // Look and keys of a timed element; of its text only when that is its own.
  void read_clip(Item& item, bool with_text) {
    const html::Node& node = doc_.nodes[item.element];
    const Decls decls = decls_of(node);
    item.kind = kind_of(node);
    add_keys(item, decls, {"start", "duration"});
    if (item.kind == "audio") {
      const std::string* volume = node.attr("data-volume");
      item.style.volume = (volume ? num(*volume) : std::nullopt).value_or(1);
      add_keys(item, decls, {"volume"});
      return;
    }
    read_shift(decls, item.style);
    read_offsets(decls, item.style);
    if (item.kind != "clip") {
      read_visual(decls, item.style);
      add_keys(item, decls, {"opacity", "x", "y", "scale", "left", "top", "right", "bottom"});
      return;
    }
    add_keys(item, decls, {"x", "y", "left", "top", "right", "bottom"});
    if (with_text && facts_.is_text_block(item.element))
      read_text(doc_, decls, !model_.fonts.empty(), item);
  }

  // Blocks whose word is missing: they time another element, or only themselves.
  void blocks_alone() {
    std::unordered_map<std::string_view, std::size_t> by_id;
    if (used_blocks_.size() < block_of_.size()) {
      for (std::size_t i = 0; i < doc_.nodes.size(); ++i) by_id.emplace(doc_.nodes[i].id(), i);
    }
    for (const auto& [word, block] : block_of_) {
      if (used_blocks_.contains(block)) continue;
      Item item;
      item.block = id_of(doc_.nodes[block]);
      const auto target = by_id.find(word);
      if (target != by_id.end() && !doc_.nodes[target->second].has("data-start")) {
        item.id = word;
        item.element = target->second;
        read_clip(item, false);
      } else if (item.block) {
        item.id = *item.block;
        item.element = block;
        item.kind = "clip";
        item.editable = {"start", "duration"};
      } else {
        continue;
      }
      read_times(item, block);
      item.label = label_of(doc_.nodes[block]).value_or(std::string(word));
      model_.items.push_back(std::move(item));
    }
  }

  struct TrackNames {
    std::optional<std::string> label_item, label_element, short_element;
    const Item* first = nullptr;  // of those that name no track
    bool same = true;
    bool sounds = true;
    std::string best(std::int64_t index) const {
      for (const auto* name : {&label_item, &label_element, &short_element}) {
        if (*name) return **name;
      }
      if (first && same) return first->label;
      return first && sounds ? "Sound" : "Track " + std::to_string(index);
    }
  };

  void tracks() {
    std::map<std::int64_t, TrackNames> tracks;
    const auto offer = [](std::optional<std::string>& name, std::optional<std::string> other) {
      if (!name) name = std::move(other);
    };
    for (const Item& item : model_.items) {
      if (!item.track) continue;
      TrackNames& track = tracks[*item.track];
      if (item.kind == "label") {
        offer(track.label_item, item.label);
        continue;
      }
      if (!track.first) track.first = &item;
      track.same = track.same && item.label == track.first->label;
      track.sounds = track.sounds && item.kind == "audio";
    }
    for (std::size_t i = 0; i < doc_.nodes.size(); ++i) {
      const html::Node& node = doc_.nodes[i];
      const auto index = track_of(node);
      const auto track = index ? tracks.find(*index) : tracks.end();
      if (track == tracks.end()) continue;
      const Role& role = facts_.roles[i];
      if (role.label) offer(track->second.label_element, label_of(node));
      // Too short to be seen: an element that is there for its name only.
      const double length = seconds(node, "data-duration");
      if (role.block_for.empty() && node.has("data-start") && seconds(node, "data-start") == 0 &&
          length > 0 && length <= 0.1)
        offer(track->second.short_element, label_of(node));
    }
    for (const auto& [index, names] : tracks) model_.tracks.push_back({index, names.best(index)});
  }

  // The end of a scene, or of the whole video.
  double end_of(std::optional<std::size_t> scene) const {
    if (!scene || scene == model_.root) return model_.duration;
    const Seen seen = clock_.seen(*scene);
    return seen.duration ? seen.start + *seen.duration : model_.duration;
  }

  // Things without an id are on no timeline, but in the film.
  double last_end() const {
    double end = 0;
    for (const Item& item : model_.items) end = std::max(end, item.start + item.duration);
    for (std::size_t i = 0; i < doc_.nodes.size(); ++i) {
      if (!is_clip(i)) continue;
      const Seen seen = clock_.seen(i);
      end = std::max(end, seen.start + seen.duration.value_or(0));
    }
    return end;
  }

  void duration() {
    const std::string* own = model_.root ? doc_.nodes[*model_.root].attr("data-duration") : nullptr;
    if (const auto length = own ? num(*own) : std::nullopt) {
      model_.duration = *length;
    } else {
      model_.grows = true;
      model_.duration = last_end();
    }
    for (Item& item : model_.items) {
      if (!item.timing_element) continue;
      const auto scene = clock_.scene(*item.timing_element);
      const double end = end_of(scene);
      auto limit = scene;
      while (limit && limit != model_.root && clock_.stretches(*limit))
        limit = clock_.scene(*limit);
      if (limit && limit != model_.root) item.until = end_of(limit);
      for (const std::size_t one : clock_.carriers(*item.timing_element)) {
        const auto id = doc_.nodes[one].id();
        if (one != model_.root && !id.empty()) item.scenes.emplace_back(id);
      }
      if (item.to_end) item.duration = std::max(0.0, end - item.start);
    }
  }
};

}  // namespace

Model build_doc(const html::Doc& doc, const Files& files) { return Reader(doc, files).read(); }

}  // namespace ovr::hf::model
