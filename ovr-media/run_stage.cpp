/*
 * Runs one script of the stage folder under Node.js and turns the last line it prints that starts
 * like a JSON object into the answer. A missing engine, a missing script or a run that fails comes
 * back as an error. A script that ends without a usable answer gives an object with an empty error
 * instead, and the end of its output goes to the log.
 */
#include "ovr-media/run_stage.h"

#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-media/renderer.h"

namespace ovr {
namespace fs = std::filesystem;

Result<Json> run_stage(const Tools& tools, const fs::path& stage_dir, std::string_view script,
                       const Args& args, const Cancel& cancel, double limit) {
  if (!tools.node) return fail("The render engine is missing. Go to Home and press Download.");
  const fs::path file = stage_dir / script;
  if (!is_file(file)) return fail("A part of Ovrel is missing. Please restart Ovrel.");
  Command command = tools.command(*tools.node);
  command.folder = stage_dir;
  command.limit = limit;
  command.args = Args{file.string()} + args;
  command.env.emplace_back("NODE_COMPILE_CACHE", tools.node_cache().string());

  std::string last;  // the last line that may be the answer
  const auto output = run(command, cancel, [&](Stream stream, std::string_view line) {
    if (stream == Stream::Out && trim(line).starts_with('{')) last = line;
  });
  if (!output) return fail(output.error());
  auto answer = parse_json(last);
  const bool told = answer && member(*answer, "ok");
  // A success counts only with exit code 0, while an answer that is not ok is passed on whatever
  // the code, so its own sentence is kept.
  if (told && (output->code == 0 || !flag(*answer, "ok"))) return std::move(*answer);
  log(std::string(script) +
      " broke off: " + render::last_useful_line(render::split_lines(output->err + output->out)));
  return Json{{"ok", false}, {"error", ""}};
}

}  // namespace ovr
