#pragma once
#include "app/app.h"
#include "app/projects/store.h"

// Sequences of other projects, brought into this one as copies.
namespace ovr {

// What the other projects and the compositions offer.
Result<Json> sequence_sources(App& app, const Json& args);
// Starts the job that copies a sequence with all it uses; its answer is a payload to add.
Result<Json> sequence_import(App& app, const Json& args);
// Adds such a payload to the project on disk.
Result<Json> sequence_add(App& app, const Json& args, const Patience& patience);
Result<Json> sequence_add(App& app, const Json& args);

}  // namespace ovr
