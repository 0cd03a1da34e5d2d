#pragma once
#include "app/app.h"

// What is said in a media file: its words, and the pauses between them.
namespace ovr {

// Both change the project themselves when asked with `apply: true`; nobody may be waiting any more
// when their work ends.
Result<Json> captions_transcribe(App& app, const Json& args);
Result<Json> autocut_run(App& app, const Json& args);

}  // namespace ovr
