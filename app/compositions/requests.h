#pragma once
#include "app/app.h"

// HTML compositions: the list of them, new ones, and every change of a page.
namespace ovr {

Result<Json> hf_list(App& app, const Json& args);
Result<Json> hf_add(App& app, const Json& args);
Result<Json> hf_new(App& app, const Json& args);
Result<Json> hf_remove(App& app, const Json& args);

Result<Json> hf_open(App& app, const Json& args);  // the page as things that can be changed
Result<Json> hf_edit(App& app, const Json& args);
Result<Json> hf_undo(App& app, const Json& args);
Result<Json> hf_redo(App& app, const Json& args);
Result<Json> hf_write(App& app, const Json& args);

Result<Json> hf_mark(App& app, const Json& args);
Result<Json> hf_changes(App& app, const Json& args);

}  // namespace ovr
