#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "ovr-core/json.h"

// What a sequence of a project file is made of: a project's main timeline (the project itself) or
// an entry of its `nests`.
namespace ovr::sequences {

// The lists of items that belong to a sequence, and the first letter of their ids.
struct ItemList {
  const char* name;
  const char* prefix;
};
inline constexpr ItemList kLists[] = {{"clips", "c"},  {"overlays", "o"}, {"titles", "t"},
                                      {"shapes", "s"}, {"audio", "a"},    {"adjust", "j"},
                                      {"comps", "m"}};

inline constexpr int kLoopDepth = 5;  // what a sequence counts that holds itself

struct Frame {
  double width = 0, height = 0, fps = 0;
};
// A frame as stored, or `otherwise` when it is none that a film can have.
Frame canvas_of(const Json* canvas, const Frame& otherwise);

// A number as it is written: whole ones without a fraction, others to the thousandth.
Json jnum(double value);

std::size_t item_count(const Json& sequence);

// The keys of the sequences that one shows directly, each once.
std::vector<std::string> nest_refs(const Json& sequence);

// How many levels of sequences one holds; `own` is its own key. Loops count `kLoopDepth` or more,
// and so does what takes too long to follow.
int inner_depth(const Json& sequence, const Json& nests, const std::string& own);

// The ids of the files, looks and components that sequences use, each once, in order of appearance.
struct Uses {
  std::vector<std::string> media, looks, components;
};
Uses uses(const std::vector<const Json*>& sequences);

}  // namespace ovr::sequences
