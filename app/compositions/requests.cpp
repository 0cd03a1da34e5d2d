#include "app/compositions/requests.h"

#include "app/compositions/folder.h"
#include "ovr-core/helpers.h"
#include "ovr-core/log.h"
#include "ovr-hf/starter.h"
#include "ovr-hf/store.h"
#include "ovr-media/engine.h"

namespace ovr {
namespace fs = std::filesystem;
using namespace hf;

Result<Json> hf_list(App& app, const Json&) { return store::list(app.tools().data_dir); }

Result<Json> hf_add(App& app, const Json& args) {
  return store::add(app.tools().data_dir, s(args, "path"));
}

Result<Json> hf_new(App& app, const Json& args) {
  const Tools tools = app.tools();
  const auto gsap = engine::gsap_path(tools);
  if (!gsap) return fail("The render engine is missing. Go to Home and press Download.");
  const fs::path parent = compositions_dir(tools.projects_dir);
  std::error_code error;
  fs::create_directories(parent, error);
  if (error) return fail(plain("Could not make the folder for new videos.", error));
  std::string name(trim(s(args, "name")));
  if (name.empty()) name = "Untitled video";
  const auto folder = starter::unique_dir(parent, name);
  if (!folder) return fail(folder.error());
  const fs::path font = app.stage_dir / "fonts/instrument-sans-vf.ttf";
  if (auto made = starter::create(*folder, name, *gsap, font); !made) return fail(made.error());
  auto listed = store::add(tools.data_dir, folder->string());
  if (!listed) fs::remove_all(*folder, error);
  return listed;
}

Result<Json> hf_remove(App& app, const Json& args) {
  if (auto removed = store::remove(app.tools().data_dir, s(args, "id")); !removed) {
    return fail(removed.error());
  }
  return Json::object();
}

}  // namespace ovr
