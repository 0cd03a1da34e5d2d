#pragma once
#include "app/app.h"
#include "app/server/served.h"

// The person's sound packs, for the page and for assistants.
namespace ovr {

Result<Json> sounds_packs(App& app, const Json& args);
Result<Json> sounds_add_pack(App& app, const Json& args);
Result<Json> sounds_licence(App& app, const Json& args);
Result<Json> sounds_reveal(App& app, const Json& args);
Result<Json> sounds_remove_pack(App& app, const Json& args);
Result<Json> sounds_use_in_project(App& app, const Json& args);

std::optional<Served> sounds_route(App& app, std::string_view rest);

// The packs in short, for the assistants' catalogue.
Json sound_pack_catalogue();

}  // namespace ovr
