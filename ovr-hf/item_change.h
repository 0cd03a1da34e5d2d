#pragma once
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "ovr-core/json.h"
#include "ovr-core/result.h"
#include "ovr-hf/html.h"
#include "ovr-hf/model.h"

namespace ovr::hf::edit {

struct Times {
  double start = 0;  // seconds
  double duration = 0;
};

// When each element is there, on which track.
class Timeline {
 public:
  struct Slot {
    std::size_t element = 0;
    std::int64_t track = 0;
    double start = 0;
    double end = 0;
  };

  Timeline() = default;
  Timeline(const html::Doc& doc, const model::Model& model, const model::Files& files);

  const model::Clock& clock() const { return clock_; }

  // Times that are frames but for the rounding to milliseconds, as exactly these frames: what
  // touches would seem to overlap otherwise.
  Times on_frames(Times times) const;
  // The first element of its track that one would run into, with a little tolerance: not what lies
  // around or inside it, nor what it overlaps already.
  const Slot* in_the_way(std::size_t element, const Times& times) const;
  // Keeps the items as the page will have them.
  void move(model::Model& model, std::size_t element, const Times& times);

 private:
  const html::Doc* doc_ = nullptr;
  model::Clock clock_;
  std::vector<Slot> slots_;  // in the order of the elements
  double fps_ = 30;

  const Slot* slot_of(std::size_t element) const;
};

struct PageNow {
  const html::Doc& doc;
  const model::Model& model;
  const Timeline& timeline;
};

struct ItemChange {
  std::vector<html::Patch> patches;  // none when everything is so already
  std::optional<Times> times;        // when they changed
  bool reshapes = false;             // text appears or vanishes, which decides what an item is
  bool moves_others = false;
};

// What gives one item the new values of `set`, or why that cannot be. An item that was named by its
// time block changes only its times.
Result<ItemChange> change_item(const PageNow& page, const model::Item& item, bool by_block,
                               const Json& set);

}  // namespace ovr::hf::edit
