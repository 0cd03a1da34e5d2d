#pragma once
#include "app/app.h"

// Further copies of an imported file that the editor asks for while a person edits.
namespace ovr {

Result<Json> media_lacking(App& app,
                           const Json& args);  // which of a list the player has to wait for
Result<Json> media_prepare(App& app, const Json& args);  // with a look file, less noise, or both
Result<Json> media_clean(App& app, const Json& args);
Result<Json> media_reverse(App& app, const Json& args);
Result<Json> media_sharp_preview(App& app, const Json& args);
Result<Json> media_sound(App& app, const Json& args);
Result<Json> media_freeze_frame(App& app, const Json& args);

}  // namespace ovr
