#include "app/projects/storage.h"

#include "app/projects/requests.h"
#include "ovr-core/files.h"
#include "ovr-core/given_folder.h"
#include "ovr-media/cache_files.h"

namespace ovr {
namespace fs = std::filesystem;
namespace {

bool is_folder(const fs::path& path) {
  std::error_code ignored;
  return fs::is_directory(fs::symlink_status(path, ignored));
}

std::vector<fs::path> clearable(const ProjectDir& project) {
  std::vector<fs::path> list;
  if (is_folder(project.build_dir())) list.push_back(project.build_dir());
  for (const auto& folder : given::entries(project.path(), project.cache_root())) {
    if (!is_folder(folder)) continue;
    for (const auto& file : entries(folder)) {
      const auto* kind = cache::kind_of(folder.filename().string(), file.filename().string());
      if (kind && kind->cleared) list.push_back(file);
    }
  }
  return list;
}

std::uintmax_t size_of(const fs::path& path) {
  std::error_code error;
  if (is_folder(path)) {
    std::uintmax_t sum = 0;
    for (const auto& entry : entries(path)) sum += size_of(entry);
    return sum;
  }
  if (fs::is_symlink(path, error)) return 0;
  const auto size = fs::file_size(path, error);
  return error ? 0 : size;
}

std::uintmax_t size_of_all(const std::vector<fs::path>& paths) {
  std::uintmax_t sum = 0;
  for (const auto& path : paths) sum += size_of(path);
  return sum;
}

}  // namespace

Result<Json> storage_list(App& app, const Json&) {
  Json list = Json::array();
  const Store store = store_of(app);
  for (const auto& project : store.list()) {
    const auto dir = store.dir(s(project, "id"));
    if (!dir) continue;
    list.push_back({{"id", project["id"]},
                    {"name", project["name"]},
                    {"bytes", size_of_all(clearable(*dir))}});
  }
  return list;
}

Result<Json> storage_clear(App& app, const Json& args) {
  const auto dir = store_of(app).dir(s(args, "id"));
  if (!dir) return fail("That project was not found.");
  std::uintmax_t freed = 0;
  for (const auto& path : clearable(*dir)) {
    const auto size = size_of(path);
    if (!given::remove(dir->path(), path)) freed += size;
  }
  return Json{{"freed", freed}, {"bytes", size_of_all(clearable(*dir))}};
}

}  // namespace ovr
