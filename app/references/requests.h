#pragma once
#include "app/app.h"
#include "app/server/served.h"

// The requests of the reference videos, which the Za-Rerezav tab and assistants' tools send.
namespace ovr {

Result<Json> reference_list(App& app, const Json& args);
Result<Json> reference_get(App& app, const Json& args);
Result<Json> reference_add(App& app, const Json& args);
Result<Json> reference_prepare(App& app, const Json& args);
Result<Json> reference_download(App& app, const Json& args);
Result<Json> reference_remove(App& app, const Json& args);
Result<Json> reference_analyse(App& app, const Json& args);
Result<Json> reference_suggest(App& app, const Json& args);
Result<Json> reference_match_look(App& app, const Json& args);
Result<Json> reference_frames(App& app, const Json& args);

// ref/<project>/<video>/<file>
std::optional<Served> reference_route(App& app, std::string_view rest);

}  // namespace ovr
