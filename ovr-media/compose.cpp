#include "ovr-media/compose.h"

#include <algorithm>
#include <cmath>

#include "ovr-core/files.h"
#include "ovr-core/helpers.h"
#include "ovr-core/log.h"
#include "ovr-media/library.h"
#include "ovr-media/renderer.h"

namespace ovr::render {
namespace fs = std::filesystem;
namespace {

Result<Command> script(const Tools& tools, const fs::path& stage_dir) {
  if (!tools.node) return fail("The render engine is missing. Go to Home and press Download.");
  const fs::path file = stage_dir / "compose.mjs";
  std::error_code ignored;
  if (!fs::is_regular_file(file, ignored)) {
    return fail("A part of Ovrel is missing. Please restart Ovrel.");
  }
  Command command = tools.command(*tools.node);
  command.folder = stage_dir;
  command.arg(file.string());
  return command;
}

// The last line of the output that is an answer with the given member.
std::optional<Json> answer_in(const std::string& out, const char* key) {
  const auto lines = split_lines(out);
  for (auto line = lines.rbegin(); line != lines.rend(); ++line) {
    if (!trim(*line).starts_with('{')) continue;
    auto json = parse_json(*line);
    if (json && member(*json, key)) return json;
  }
  return std::nullopt;
}

double number_in(const Json& json, const char* key) {
  const Json* value = member(json, key);
  return value && value->is_number() ? value->get<double>() : 0;
}

}  // namespace

Result<Composed> compose_page(const Tools& tools, const ComposeJob& job, const Cancel& cancel) {
  auto command = script(tools, job.stage_dir);
  if (!command) return fail(command.error());
  command->add(
      {job.project_file.string(), job.out_dir.string(), "--engine", tools.engine_dir.string()});
  if (tools.ffmpeg) command->add({"--ffmpeg", tools.ffmpeg->string()});
  if (const auto library = library::dir()) command->add({"--library", library->string()});
  if (job.sound_only) command->arg("--sound-only");
  if (!job.sequence.empty()) command->add({"--sequence", job.sequence});
  if (job.whole_video) command->add({"--range", "all"});
  for (const auto& copy : job.made) command->add({"--made", copy});
  const auto output = run(*command, cancel);
  if (!output) return fail(output.error());

  const auto answer = answer_in(output->out, "ok");
  if (!answer || !flag(*answer, "ok") || output->code != 0) {
    const std::string reason = answer ? s(*answer, "error") : "";
    if (!reason.empty()) return fail(job.failed + " " + reason);
    return fail(plain(job.failed + " Please try again.",
                      last_useful_line(split_lines(output->err + output->out))));
  }
  Composed composed;
  composed.dir = s(*answer, "dir").empty() ? job.out_dir : fs::path(s(*answer, "dir"));
  composed.duration = number_in(*answer, "duration");
  composed.width = static_cast<std::uint32_t>(number_in(*answer, "width"));
  composed.height = static_cast<std::uint32_t>(number_in(*answer, "height"));
  composed.fps = static_cast<std::uint32_t>(number_in(*answer, "fps"));
  if (const Json* range = member(*answer, "range"); range && range->is_object()) {
    composed.range = Window{number_in(*range, "in"), number_in(*range, "out")};
  }
  auto html = read_file(composed.dir / "index.html").text;
  if (!html) return fail(plain(job.failed + " Please try again.", "compose wrote no index.html"));
  composed.html = std::move(*html);
  return composed;
}

Result<Plan> compose_plan(const Tools& tools, const fs::path& stage_dir,
                          const fs::path& project_file, const std::string& sequence,
                          const Cancel& cancel) {
  auto command = script(tools, stage_dir);
  if (!command) return fail(command.error());
  command->add({project_file.string(), "--plan"});
  if (!sequence.empty()) command->add({"--sequence", sequence});
  const auto output = run(*command, cancel);
  if (!output) return fail(output.error());
  Plan plan;  // empty when the script failed: the page's own run then tells why
  const auto answer = answer_in(output->out, "plan");
  if (!answer) return plan;
  for (const auto& [id, size] : (*answer)["plan"].items()) {
    if (size.is_number() && size.get<double>() > 0) {
      plan.sizes[id] = static_cast<std::uint32_t>(std::min(std::ceil(size.get<double>()), 65536.0));
    }
  }
  const Json* cutouts = member(*answer, "cutouts");
  plan.cutouts =
      cutouts && cutouts->is_array() && std::ranges::any_of(*cutouts, [&](const Json& need) {
        return plan.sizes.contains(s(need, "media"));
      });
  plan.missing = s(*answer, "missing");
  return plan;
}

bool page_has_sound(std::string_view html) {
  for (auto at = html.find('<'); at != std::string_view::npos; at = html.find('<', at + 1)) {
    const std::string_view tag = html.substr(at, html.find('>', at) - at);
    if (tag.starts_with("<audio ") ||
        (tag.starts_with("<video ") &&
         tag.find("data-has-audio=\"true\"") != std::string_view::npos)) {
      return true;
    }
  }
  return false;
}

}  // namespace ovr::render
