#include "ovr-media/compose.h"

#include <algorithm>
#include <cmath>

#include "ovr-core/files.h"
#include "ovr-core/helpers.h"
#include "ovr-core/log.h"
#include "ovr-media/library.h"
#include "ovr-media/run_stage.h"

namespace ovr::render {
namespace fs = std::filesystem;
namespace {

double number_in(const Json& json, const char* key) {
  const Json* value = member(json, key);
  return value && value->is_number() ? value->get<double>() : 0;
}

}  // namespace

Result<Composed> compose_page(const Tools& tools, const ComposeJob& job, const Cancel& cancel) {
  Args args = {job.project_file.string(), job.out_dir.string(), "--engine",
               tools.engine_dir.string()};
  const auto add = [&args](std::initializer_list<std::string> more) {
    args.insert(args.end(), more);
  };
  if (tools.ffmpeg) add({"--ffmpeg", tools.ffmpeg->string()});
  if (const auto library = library::dir()) add({"--library", library->string()});
  if (job.sound_only) add({"--sound-only"});
  if (!job.sequence.empty()) add({"--sequence", job.sequence});
  if (job.whole_video) add({"--range", "all"});
  for (const auto& copy : job.made) add({"--made", copy});
  const auto answer = run_stage(tools, job.stage_dir, "compose.mjs", args, cancel);
  if (!answer) return fail(answer.error());
  if (!flag(*answer, "ok")) {
    const std::string reason = s(*answer, "error");
    return fail(job.failed + " " + (reason.empty() ? "Please try again." : reason));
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
  Args args = {project_file.string(), "--plan"};
  if (!sequence.empty()) args = args + Args{"--sequence", sequence};
  const auto answer = run_stage(tools, stage_dir, "compose.mjs", args, cancel);
  if (!answer) return fail(answer.error());
  Plan plan;  // empty when the script failed: the page's own run then tells why
  if (!flag(*answer, "ok")) return plan;
  for (const auto& [id, size] : object_in(*answer, "plan").items()) {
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
