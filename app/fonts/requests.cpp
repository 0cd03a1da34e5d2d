#include "app/fonts/requests.h"

#include "app/fonts/collection.h"
#include "app/fonts/fonts.h"
#include "ovr-core/json.h"
#include "ovr-core/names.h"
#include "ovr-core/result.h"

namespace ovr {

Result<Json> fonts_list(App&, const Json&) { return Json(fonts::list().families); }

std::optional<Served> font_route(App&, std::string_view rest) {
  const auto slash = rest.find('/');
  const auto id = rest.substr(0, slash);
  const auto name = slash == std::string_view::npos ? std::string_view() : rest.substr(slash + 1);
  const fonts::FontRef* face = safe_name(id) ? fonts::list().find(id, name) : nullptr;
  if (!face) return std::nullopt;
  Served served{.body = std::filesystem::path(face->path),
                .cache = "public, max-age=31536000, immutable"};
  const std::string kind = extension_of(face->path);
  if (kind == "ttc" || kind == "otc") {
    if (auto bytes = fonts::collection_face(face->path, face->ps_name)) {
      served.body = std::move(*bytes);
      served.type = "font/otf";
    }
  }
  return served;
}

}  // namespace ovr
