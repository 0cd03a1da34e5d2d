#include "ovr-media/engine.h"

#include <algorithm>

#include "ovr-core/environment.h"
#include "ovr-core/files.h"
#include "ovr-core/json.h"

namespace ovr::engine {
namespace fs = std::filesystem;
namespace {

// Whether a path lies in a folder, compared component by component.
bool inside(const fs::path& path, const fs::path& folder) {
  std::error_code ignored;
  const auto a = fs::weakly_canonical(path, ignored), b = fs::weakly_canonical(folder, ignored);
  return lies_in(a, b);
}

}  // namespace

void to_json(Json& json, const Status& status) {
  json = {{"installed", status.installed},
          {"version", status.version ? Json(*status.version) : Json()},
          {"browser", status.browser},
          {"bundled", status.bundled}};
}

std::optional<std::string> package_version(const fs::path& engine_dir, std::string_view package) {
  const auto json = read_json(engine_dir / "node_modules" / package / "package.json");
  const std::string version = json ? s(*json, "version") : "";
  if (version.empty()) return std::nullopt;
  return version;
}

std::optional<fs::path> gsap_path(const Tools& tools) {
  const auto path = tools.engine_dir / "node_modules/gsap/dist/gsap.min.js";
  if (!is_file(path)) return std::nullopt;
  return path;
}

std::optional<fs::path> browser_path(const Tools& tools) {
  if (const auto named = env_set("HYPERFRAMES_BROWSER_PATH")) {
    const fs::path path = *named;
    if (const auto found = find({path.filename().string()}, {path.parent_path()})) return found;
  }
  const auto found =
      find({"chromium-headless-shell", "chrome-headless-shell"}, tool_folders(tools.data_dir));
  if (found) return found;
  // The renderer's own download; of several versions the newest, since folder order is random.
  std::optional<std::pair<Version, fs::path>> newest;
  std::error_code error;
  const auto cache = home() / ".cache/hyperframes/chrome/chrome-headless-shell";
  for (const auto& a : fs::directory_iterator(cache, error)) {
    const std::string name = a.path().filename().string();
    const auto version =
        parse_version(name.substr(std::min(name.size(), name.find_first_of("0123456789"))))
            .value_or(Version{});
    std::error_code ignored;
    for (const auto& b : fs::directory_iterator(a.path(), ignored)) {
      const auto browser = find({"chrome-headless-shell"}, {b.path()});
      if (browser && (!newest || version > newest->first)) newest = {version, *browser};
    }
  }
  if (!newest) return std::nullopt;
  return newest->second;
}

Status status(const Tools& tools) {
  Status status;
  status.version = package_version(tools.engine_dir, "hyperframes");
  status.installed = status.version &&
                     is_file(tools.engine_dir / "node_modules/hyperframes/bin/hyperframes.mjs") &&
                     gsap_path(tools);
  status.browser = browser_path(tools).has_value();
  const auto resources = resources_dir();
  status.bundled = resources && inside(tools.engine_dir, *resources);
  return status;
}

}  // namespace ovr::engine
