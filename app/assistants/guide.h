#pragma once
#include <string>
#include <string_view>

#include "app/app.h"

namespace ovr {

// The fixed texts of the folder `guide`, by the name of their file; empty for any other.
std::string_view guide_text(std::string_view name);

// How clips come in: every kind of transition with its settings.
Result<std::string> transitions_text(const App& app);

// What an assistant has to know to work here: the main guide, or one topic.
Result<Json> agent_guide(App& app, const Json& args);

}  // namespace ovr
