#include "app/projects/sequence_facts.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>
#include <unordered_set>

namespace ovr::sequences {
namespace {

constexpr int kValueDepth = 8;
constexpr int kMostSteps = 5000;

std::optional<double> number(const Json* holder, std::string_view key) {
  const Json* value = holder ? member(*holder, key) : nullptr;
  if (!value || !value->is_number()) return std::nullopt;
  const double found = value->get<double>();
  return std::isfinite(found) ? std::optional(found) : std::nullopt;
}

// A list without doubles, in order of appearance.
class Once {
 public:
  void add(const std::string& value) {
    if (known_.insert(value).second) list_.push_back(value);
  }
  std::vector<std::string> take() { return std::move(list_); }

 private:
  std::unordered_set<std::string> known_;
  std::vector<std::string> list_;
};

void walk_media(const Json& value, Once& ids, int depth) {
  if (depth > kValueDepth || !value.is_structured()) return;
  if (const std::string media = s(value, "media"); !media.empty()) ids.add(media);
  for (const auto& inner : value) walk_media(inner, ids, depth + 1);
}

}  // namespace

Frame canvas_of(const Json* canvas, const Frame& otherwise) {
  const auto width = number(canvas, "width"), height = number(canvas, "height");
  const auto fits = [](double v) { return v >= 16 && v <= 8192; };
  if (!width || !height || !fits(std::round(*width)) || !fits(std::round(*height))) {
    return otherwise;
  }
  const auto fps = number(canvas, "fps");
  return {std::round(*width), std::round(*height),
          fps && *fps >= 1 && *fps <= 120 ? *fps : otherwise.fps};
}

Json jnum(double value) {
  if (!std::isfinite(value)) return nullptr;
  if (std::abs(value) < 1e15 && value == std::trunc(value)) return static_cast<std::int64_t>(value);
  const double rounded = std::round(value * 1000) / 1000;
  if (rounded == std::trunc(rounded) && std::abs(rounded) < 1e15) {
    return static_cast<std::int64_t>(rounded);
  }
  return rounded;
}

std::size_t item_count(const Json& sequence) {
  std::size_t count = 0;
  for (const auto& list : kLists) count += list_in(sequence, list.name).size();
  return count;
}

std::vector<std::string> nest_refs(const Json& sequence) {
  Once refs;
  for (const char* list : {"clips", "overlays"}) {
    for (const auto& item : list_in(sequence, list)) {
      const Json* nest = member(item, "nest");
      if (nest && nest->is_string()) refs.add(nest->get<std::string>());
    }
  }
  return refs.take();
}

int inner_depth(const Json& sequence, const Json& nests, const std::string& own) {
  std::vector<std::string> way = {own};
  int steps = 0;
  const std::function<int(const Json&)> depth = [&](const Json& holder) {
    int most = 0;
    for (const std::string& key : nest_refs(holder)) {
      // Sequences that show each other twice have more ways than anybody can walk.
      if (std::ranges::find(way, key) != way.end() || ++steps > kMostSteps) return kLoopDepth;
      const Json* nest = member(nests, key);
      if (!nest) continue;
      way.push_back(key);
      most = std::max(most, depth(*nest) + 1);
      way.pop_back();
    }
    return most;
  };
  return depth(sequence);
}

Uses uses(const std::vector<const Json*>& sequences) {
  Once media, looks, components;
  for (const Json* sequence : sequences) {
    for (const auto& list : kLists) {
      for (const auto& item : list_in(*sequence, list.name)) {
        walk_media(item, media, 0);
        const std::string look = s(object_in(item, "lut"), "id");
        if (!look.empty() && look != "none") looks.add(look);
        if (const std::string def = s(item, "def"); !def.empty()) components.add(def);
      }
    }
  }
  return {media.take(), looks.take(), components.take()};
}

}  // namespace ovr::sequences
