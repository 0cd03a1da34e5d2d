#pragma once
#include "app/app.h"
#include "app/server/served.h"

namespace ovr {

Result<Json> fonts_list(App& app, const Json& args);  // the families with their faces

// font/<id>, or font/<id>/<PostScript name> for projects that may come from another computer.
std::optional<Served> font_route(App& app, std::string_view rest);

}  // namespace ovr
