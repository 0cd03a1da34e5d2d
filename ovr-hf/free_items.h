#pragma once
#include <vector>

#include "ovr-hf/model.h"
#include "ovr-hf/page_facts.h"

namespace ovr::hf::model {

// What a page shows beside its timed items and can be placed: pictures, drawings, texts and boxes,
// each as the outermost element that makes sense as one thing, with the time of the section around
// it. `timed` has all but these items.
std::vector<Item> free_items(const PageFacts& facts, const Clock& clock, const Model& timed);

}  // namespace ovr::hf::model
