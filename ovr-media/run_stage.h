#pragma once
#include <filesystem>
#include <string_view>

#include "ovr-core/json.h"
#include "ovr-core/tools.h"
#include "ovr-media/ffmpeg.h"

namespace ovr {

// Runs a script of the stage under Node.js and answers the object that it printed:
// {"ok": true, …} or {"ok": false, "error": a sentence}. The error is empty when the script broke
// off; the log then tells why. Fails when it could not run at all, or was stopped, also after
// `limit` seconds.
Result<Json> run_stage(const Tools& tools, const std::filesystem::path& stage_dir,
                       std::string_view script, const Args& args, const Cancel& cancel,
                       double limit = 0);

}  // namespace ovr
