#include "ovr-hf/clock.h"

#include <algorithm>
#include <cctype>

#include "ovr-core/text.h"
#include "ovr-hf/model.h"
#include "ovr-hf/values.h"

namespace ovr::hf::model {
namespace {

constexpr double kPicture = 3;   // seconds that a picture lasts which does not say how long
constexpr int kMostSteps = 100;  // from one element to the next that it begins after

bool is_scene(const html::Node& node) { return node.has("data-composition-id"); }
bool is_media(const html::Node& node) { return node.tag == "video" || node.tag == "audio"; }

std::optional<double> number(const html::Node& node, std::string_view name) {
  const std::string* text = node.attr(name);
  return text ? num(*text) : std::nullopt;
}

// "intro + 0.5": the name of an element, and the time between its end and this start.
struct After {
  std::string_view name;
  double gap = 0;
};

bool is_name(std::string_view text) {
  return !text.empty() && std::ranges::all_of(text, [](unsigned char c) {
    return std::isalnum(c) || c == '_' || c == '.' || c == ':' || c == '-';
  });
}

std::optional<After> after(std::string_view text) {
  text = trim_text(text);
  if (decimal(text)) return std::nullopt;
  if (is_name(text)) return After{text};
  const std::size_t sign = text.find_last_of("+-");
  if (sign == std::string_view::npos) return std::nullopt;
  const auto name = trim_text(text.substr(0, sign));
  const auto gap = decimal(text.substr(sign + 1));
  if (!is_name(name) || !gap) return std::nullopt;
  return After{name, text[sign] == '-' ? -*gap : *gap};
}

std::string scoped(std::optional<std::size_t> scene, std::string_view name) {
  return (scene ? std::to_string(*scene) : "") + " " + std::string(name);
}

}  // namespace

InPoint in_point(const html::Node& node) {
  InPoint point{"data-media-start"};
  for (const char* name : {"data-playback-start", "data-media-start"}) {
    const auto at = number(node, name);
    if (!at || *at < 0) continue;
    point = {name, *at};
    break;
  }
  const auto rate = number(node, "data-playback-rate");
  if (rate && *rate > 0) point.rate = std::clamp(*rate, 0.1, 10.0);
  return point;
}

Clock::Clock(const html::Doc& doc, const Files& files) : doc_(&doc), files_(&files) {
  scene_.reserve(doc.nodes.size());
  for (std::size_t i = 0; i < doc.nodes.size(); ++i) {
    const html::Node& node = doc.nodes[i];
    std::optional<std::size_t> around;
    if (node.parent)
      around = is_scene(doc.nodes[*node.parent]) ? node.parent : scene_[*node.parent];
    scene_.push_back(around);
    for (const char* name : {"id", "data-composition-id"}) {
      const std::string* own = node.attr(name);
      if (!own || own->empty()) continue;
      if (*name == 'i') named_.emplace(scoped(around, *own), i);
      named_.emplace(*own, i);
    }
    const std::string* link = node.attr("data-link");
    if (link && !link->empty()) links_[scoped(around, *link)].push_back(i);
  }
  for (std::size_t i = 0; i < doc.nodes.size(); ++i) {
    // Scenes around an element are known before it, however deep it lies.
    if (is_scene(doc.nodes[i])) start(i);
    if (scene_[i] && doc.nodes[i].has("data-start")) leading_.insert(*scene_[i]);
    const std::string* text = doc.nodes[i].attr("data-start");
    const auto reference = text ? after(*text) : std::nullopt;
    if (const auto target = reference ? find(reference->name, i) : std::nullopt)
      leading_.insert(*target);
  }
}

Seen Clock::seen(std::size_t element) const {
  const html::Node& node = doc_->nodes[element];
  Seen seen{.start = start(element), .origin = origin(element)};
  seen.duration = duration(element, seen.start);
  seen.own_length =
      seen.duration && (number(node, "data-duration").value_or(0) > 0 || !number(node, "data-end"));
  return seen;
}

bool Clock::stretches(std::size_t scene) const {
  const html::Node& node = doc_->nodes[scene];
  return !node.has("data-duration") && !node.has("data-end") && !node.has("data-composition-src");
}

std::vector<std::size_t> Clock::joined(std::size_t element) const {
  const std::string* link = doc_->nodes[element].attr("data-link");
  const auto found = links_.find(link ? scoped(scene_[element], *link) : "");
  return found == links_.end() ? std::vector{element} : found->second;
}

std::optional<std::size_t> Clock::find(std::string_view name, std::size_t from) const {
  for (const std::string& key : {scoped(scene_[from], name), std::string(name)}) {
    if (const auto found = named_.find(key); found != named_.end()) return found->second;
  }
  return std::nullopt;
}

double Clock::start(std::size_t element) const {
  const auto [known, is_new] = starts_.try_emplace(element);
  if (!is_new) return known->second.value_or(0);  // 0 for one that waits for itself
  if (depth_ == kMostSteps) {
    starts_.erase(known);
    return 0;
  }
  ++depth_;
  const double start = worked_out(element);
  --depth_;
  starts_[element] = start;
  return start;
}

double Clock::worked_out(std::size_t element) const {
  const html::Node& node = doc_->nodes[element];
  const std::string* text = node.attr("data-start");
  if (const auto reference = text ? after(*text) : std::nullopt) {
    if (const auto target = find(reference->name, element)) {
      const double begin = start(*target);
      return std::max(0.0, begin + duration(*target, begin).value_or(0) + reference->gap);
    }
  }
  return origin(element) + std::max(0.0, number(node, "data-start").value_or(0));
}

std::optional<std::size_t> Clock::carrier(std::size_t element) const {
  const html::Node& node = doc_->nodes[element];
  const std::string* basis = node.attr("data-hf-media-start-basis");
  if (is_media(node) && basis && *basis == "global") return std::nullopt;
  return scene_[element];
}

std::vector<std::size_t> Clock::carriers(std::size_t element) const {
  std::vector<std::size_t> scenes;
  for (auto scene = carrier(element); scene; scene = carrier(*scene)) scenes.push_back(*scene);
  return scenes;
}

double Clock::origin(std::size_t element) const {
  const auto scene = carrier(element);
  return scene ? start(*scene) - in_point(doc_->nodes[*scene]).at : 0;
}

std::optional<double> Clock::duration(std::size_t element, double start) const {
  const html::Node& node = doc_->nodes[element];
  if (const auto own = number(node, "data-duration"); own && *own > 0) return own;
  if (const auto end = number(node, "data-end"); end && *end > start) return *end - start;
  if (node.tag == "img") return kPicture;
  if (is_scene(node) || node.has("data-composition-src")) return scene_length(element);
  if (!is_media(node) || !files_->seconds) return std::nullopt;
  const std::string* source = node.attr("src");
  for (const std::size_t i : doc_->descendants(element)) {
    if (!source && doc_->nodes[i].tag == "source") source = doc_->nodes[i].attr("src");
  }
  const double length = source ? files_->seconds(*source) : 0;
  const InPoint from = in_point(node);
  return length > from.at ? std::optional((length - from.at) / from.rate) : std::nullopt;
}

// A scene without a length is as long as the page that it shows, or as what it holds.
std::optional<double> Clock::scene_length(std::size_t element) const {
  const auto [known, is_new] = lengths_.try_emplace(element, 0);
  const auto answer = [&](double length) {
    return length > 0 ? std::optional(length) : std::nullopt;
  };
  if (!is_new || depth_ == kMostSteps) return answer(known->second);
  ++depth_;
  const std::string* source = doc_->nodes[element].attr("data-composition-src");
  const auto text = source && files_->page ? files_->page(*source) : std::nullopt;
  double length = 0;
  if (text) {
    length = build(*text, {.seconds = files_->seconds}).duration;
  } else if (!source) {
    const double begin = start(element);
    for (const std::size_t i : doc_->descendants(element)) {
      if (scene_[i] != element || !doc_->nodes[i].has("data-start")) continue;
      const double from = start(i);
      length = std::max(length, from + duration(i, from).value_or(0) - begin);
    }
  }
  --depth_;
  lengths_[element] = length;
  return answer(length);
}

}  // namespace ovr::hf::model
