#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "ovr-core/json.h"
#include "ovr-core/result.h"
#include "ovr-hf/clock.h"

// Changes of a composition's page, item by item. Every other byte stays as it is.
namespace ovr::hf::edit {

struct Edit {
  std::string target;  // the id of an item, or of a word's time block
  Json set;            // keys of `model::fields()` and their new values
};

// Of a list like [{"target": "w3", "set": {"fontSize": 96}}].
Result<std::vector<Edit>> parse_edits(const Json& edits);

// Whether an edit names an element by its place ("@12"), which is known for one version only: such
// edits must say which version of the page they are for.
bool needs_version(const std::vector<Edit>& edits);

struct Applied {
  std::string text;
  std::vector<std::string> touched;  // ids of the items that changed
};

// All of the edits, or none and the reason.
Result<Applied> apply_all(const std::string& text, const std::vector<Edit>& edits,
                          const model::Files& files = {});

bool valid_color(std::string_view text);

}  // namespace ovr::hf::edit
