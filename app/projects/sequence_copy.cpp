#include "app/projects/sequence_copy.h"

#include <cmath>

#include "app/projects/store.h"
#include "ovr-core/json.h"
#include "ovr-core/numbers.h"

namespace ovr::sequences {
namespace {

const std::string* find(const std::map<std::string, std::string>& map, const std::string& key) {
  const auto found = map.find(key);
  return found == map.end() ? nullptr : &found->second;
}

}  // namespace

Home::Home(const Json& project)
    : frame(canvas_of(member(project, "canvas"), {1080, 1920, 30})),
      look(object_in(project, "look")) {
  fit = s(look, "fit") == "fill" ? "fill" : "fit";
  for (const auto& media : list_in(project, "media")) {
    const std::string id = s(media, "id"), kind = s(media, "kind");
    if (!id.empty() && !kind.empty()) kinds[id] = kind;
  }
}

Json main_sequence(const Json& project) {
  const std::string name = s(project, "name");
  Json sequence = {{"name", name.empty() ? "Main" : name}, {"captionsOff", true}};
  for (const char* list :
       {"tracks", "clips", "titles", "overlays", "shapes", "audio", "adjust", "comps", "markers"}) {
    const Json* found = member(project, list);
    if (found && found->is_array()) sequence[list] = *found;
  }
  for (const char* list : {"clips", "titles", "overlays", "shapes", "audio"}) {
    if (!sequence.contains(list)) sequence[list] = Json::array();
  }
  sequence["duration"] = rounded(duration_of(project), 3);
  if (const Json& range = object_in(project, "renderRange"); !range.empty()) {
    sequence["renderRange"] = range;
  }
  return sequence;
}

void settle(Json& sequence, const Home& home) {
  if (!sequence.is_object()) return;
  const std::string fit = s(object_in(sequence, "look"), "fit");
  if (fit != "fill" && fit != "fit") sequence["look"] = {{"fit", home.fit}};

  for (const char* list : {"clips", "overlays"}) {
    const auto items = sequence.find(list);
    if (items == sequence.end() || !items->is_array()) continue;
    for (Json& item : *items) {
      const Json* nest = member(item, "nest");
      const std::string* kind = find(home.kinds, s(item, "media"));
      if (!item.is_object() || (nest && nest->is_string()) || !kind || *kind == "audio") continue;
      for (const char* key : {"lut", "grade", "filter"}) {
        const Json* given = member(home.look, key);
        const Json* own = member(item, key);
        if (given && given->is_object() && (!own || own->is_null())) item[key] = *given;
      }
    }
  }
}

}  // namespace ovr::sequences
