/*
 * Saves a JSON value as indented text through `replace_file` and turns its error into a failure
 * with a readable sentence.
 */
#include "ovr-auto/write_json.h"

#include "ovr-core/files.h"
#include "ovr-core/log.h"
#include "ovr-media/make_file.h"

namespace ovr {

Result<void> write_json(const std::filesystem::path& path, const Json& value) {
  if (const auto error = replace_file(path, temporary_for(path), to_text(value, 2))) {
    return fail(plain("Could not save the analysis on this computer.", error));
  }
  return {};
}

}  // namespace ovr
