#pragma once
#include <string>
#include <vector>

#include "app/jobs/jobs.h"
#include "app/references/store.h"
#include "ovr-core/tools.h"

namespace ovr::references {

struct Wish {
  std::string id;
  std::string note;  // what the person wants to learn from this video
};

// Measures several videos one after the other; one that fails does not stop the others. Answers
// {sheets} with what became of each.
Result<Json> analyse(const Tools& tools, const ProjectDir& project, const std::vector<Wish>& wishes,
                     const Ctx& job);

}  // namespace ovr::references
