#include "app/assistants/catalogue.h"

#include "app/fonts/fonts.h"
#include "app/sounds/requests.h"
#include "ovr-media/library.h"
#include "ovr-media/run_stage.h"

namespace ovr {
Result<Json> agent_catalog(App& app, const Json&) {
  const Tools tools = app.tools();
  const auto stage = run_stage(tools, app.stage_dir, "catalogue.mjs", {}, Cancel());
  Json all = stage ? object_in(*stage, "catalogue") : Json::object();
  all["soundEffects"] = library::all_sfx(tools);
  all["backgrounds"] = library::load().backgrounds;
  all["soundPacks"] = sound_pack_catalogue();
  all["fonts"] = Json::array();
  for (const auto& family : fonts::list().families) all["fonts"].push_back(family.family);
  const Json fields = stage ? object_in(*stage, "fields") : Json::object();
  for (const auto& [name, told] : fields.items()) all[name] = told;
  return all;
}

}  // namespace ovr
