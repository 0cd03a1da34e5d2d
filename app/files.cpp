#include "app/files.h"

#include "app/projects/media_files.h"
#include "ovr-core/helpers.h"
#include "ovr-media/engine.h"

namespace ovr {

std::optional<Served> media_route(App& app, std::string_view rest) {
  const auto parts = split(rest, '/');
  std::optional<std::filesystem::path> file;
  if (parts.size() == 3) file = media_file(app.tools(), parts[0], parts[1], parts[2]);
  if (parts.size() == 4 && parts[2] == ".clean") {
    file = clean_file(app.tools(), parts[0], parts[1], parts[3]);
  }
  if (!file) return std::nullopt;
  return Served{.body = *file, .headers = {{"X-Content-Type-Options", "nosniff"}}};
}

std::optional<Served> gsap_route(App& app, std::string_view) {
  const auto path = engine::gsap_path(app.tools());
  if (!path) return std::nullopt;
  return Served{.body = *path};
}

}  // namespace ovr
