#include "ovr-hf/edit.h"

namespace ovr::hf::edit {

Result<std::vector<Edit>> parse_edits(const Json&) { return fail(not_yet("Compositions are")); }
Result<Applied> apply_all(const std::string&, const std::vector<Edit>&) {
  return fail(not_yet("Compositions are"));
}

}  // namespace ovr::hf::edit
