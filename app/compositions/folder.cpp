#include "app/compositions/folder.h"

#include "ovr-core/json.h"
#include "ovr-core/names.h"
#include "ovr-core/result.h"
#include "ovr-hf/store.h"

namespace ovr {

Result<std::filesystem::path> comp_dir(const App& app, const Json& args) {
  const std::string id = s(args, "id");
  if (!safe_name(id)) return fail("This video id is not valid.");
  return hf::store::dir_of(app.tools().data_dir, id);
}

}  // namespace ovr
