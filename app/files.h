#pragma once
#include <optional>
#include <string_view>

#include "app/app.h"
#include "app/server/served.h"

// GET routes that no larger concern owns.
namespace ovr {

std::optional<Served> media_route(App& app, std::string_view rest);
std::optional<Served> gsap_route(App& app, std::string_view rest);

}  // namespace ovr
