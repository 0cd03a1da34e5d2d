#pragma once
#include <string>
#include <vector>

#include "ovr-core/json.h"
#include "ovr-core/tools.h"

namespace ovr::setup {

// An outside tool that was not found, in plain words.
struct Missing {
  std::string id;     // engine, tools, captions or links
  std::string label;  // its name inside sentences
  bool installable = false;
  std::string message;
};
void to_json(Json& json, const Missing& missing);

std::vector<Missing> missing(const Tools& tools);

}  // namespace ovr::setup
