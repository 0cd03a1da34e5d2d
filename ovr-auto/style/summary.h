#pragma once
#include <string>

#include "ovr-core/json.h"

namespace ovr::style {

// What a sheet says, in a few plain sentences. Takes stored sheets too, whatever they hold.
std::string summary(const Json& sheet);

}  // namespace ovr::style
