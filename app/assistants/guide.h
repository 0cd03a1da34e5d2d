#pragma once
#include <string>
#include <string_view>

#include "app/app.h"

namespace ovr {

// The fixed texts of the folder `guide`, by the name of their file; empty for any other.
std::string_view guide_text(std::string_view name);

// What the stage tells: "transitions", every kind with its settings, or "fields", those of items.
Result<std::string> stage_text(const App& app, const std::string& topic);

// What an assistant has to know to work here: the main guide, or one topic.
Result<Json> agent_guide(App& app, const Json& args);

}  // namespace ovr
