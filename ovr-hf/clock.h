#pragma once
#include <cstddef>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "ovr-hf/html.h"

namespace ovr::hf::model {

// What is known about the files that a page names. Without these it is judged by its text alone.
struct Files {
  std::function<double(std::string_view source)> seconds;  // of a video or sound; 0: nobody knows
  std::function<std::optional<std::string>(std::string_view source)> page;  // the text of a scene
};

// When an element is seen, as the renderer works it out.
struct Seen {
  double start = 0;                // seconds of the video
  std::optional<double> duration;  // none: until the scene around it ends
  double origin = 0;               // the moment that its own start counts from
  bool own_length = false;         // its length stays the same when it begins later
};

// The place in its file from which a video or sound plays.
struct InPoint {
  const char* attribute;  // where it stands, or would stand
  double at = 0;          // seconds
  double rate = 1;
};
InPoint in_point(const html::Node& node);

// Starts may name other elements ("intro + 0.5": after that one), scenes have clocks of their own,
// and what does not say how long it lasts takes that from its file.
class Clock {
 public:
  Clock() = default;
  Clock(const html::Doc& doc, const Files& files);

  Seen seen(std::size_t element) const;
  std::optional<std::size_t> scene(std::size_t element) const { return scene_[element]; }
  // Whether a scene lasts as long as what it holds, since it says nothing else.
  bool stretches(std::size_t scene) const;
  // The scenes that take this element along when they begin at another time, the nearest first.
  std::vector<std::size_t> carriers(std::size_t element) const;
  // Whether others move with this one: those inside a scene, and those that begin after it.
  bool leads(std::size_t element) const { return leading_.contains(element); }
  // All elements that the page joins with this one, itself among them.
  std::vector<std::size_t> joined(std::size_t element) const;

 private:
  const html::Doc* doc_ = nullptr;
  const Files* files_ = nullptr;
  std::vector<std::optional<std::size_t>> scene_;  // the nearest one around each element
  std::unordered_map<std::string, std::size_t> named_;
  mutable std::unordered_map<std::size_t, std::optional<double>> starts_;  // none: being worked out
  mutable std::unordered_map<std::size_t, double> lengths_;                // of scenes
  mutable int depth_ = 0;
  std::unordered_set<std::size_t> leading_;
  std::unordered_map<std::string, std::vector<std::size_t>> links_;

  double start(std::size_t element) const;
  double worked_out(std::size_t element) const;
  std::optional<std::size_t> carrier(std::size_t element) const;
  double origin(std::size_t element) const;
  std::optional<double> duration(std::size_t element, double start) const;
  std::optional<double> scene_length(std::size_t element) const;
  std::optional<std::size_t> find(std::string_view name, std::size_t from) const;
};

}  // namespace ovr::hf::model
