#pragma once
#include <string>

#include "app/app.h"

namespace ovr {

// The guide to transitions, written by the scripts that draw them.
Result<std::string> transitions_text(const App& app);

// What assistants read before they work, by topic.
Result<Json> agent_guide(App& app, const Json& args);

}  // namespace ovr
