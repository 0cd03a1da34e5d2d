#include "app/assistants/catalogue.h"

#include "app/assistants/guide.h"
#include "app/fonts/fonts.h"
#include "app/sounds/requests.h"
#include "ovr-media/library.h"
#include "ovr-media/run_stage.h"

namespace ovr {
namespace {

Json sides() {
  Json ranges;
  for (const char* side : {"l", "t", "r", "b"}) ranges[side] = "0..0.95";
  return {{"shape", ranges}, {"of", "the item, before its move and scale"}};
}

Json masks() {
  return {{"shapes", {"rect", "ellipse", "rounded", "triangle"}},
          {"fields",
           {{"shape", "one of shapes"},
            {"x", "centre, fraction of the item's own box"},
            {"y", "centre"},
            {"w", "0.01..3 of the box"},
            {"h", "0.01..3 of the box"},
            {"radius", "0..0.5"},
            {"rotation", "degrees"},
            {"feather", "0..0.5"},
            {"invert", "true/false"}}},
          {"of", "the item's own box, before its move and scale"}};
}

}  // namespace

Result<Json> agent_catalog(App& app, const Json&) {
  const Tools tools = app.tools();
  const auto stage = run_stage(tools, app.stage_dir, "catalogue.mjs", {}, Cancel());
  Json all = stage ? object_in(*stage, "catalogue") : Json::object();
  all["soundEffects"] = library::all_sfx(tools);
  all["backgrounds"] = library::load().backgrounds;
  all["soundPacks"] = sound_pack_catalogue();
  all["fonts"] = Json::array();
  for (const auto& family : fonts::list().families) all["fonts"].push_back(family.family);
  all["itemFields"] = guide_text("fields");
  all["crop"] = sides();
  all["mask"] = masks();
  return all;
}

}  // namespace ovr
