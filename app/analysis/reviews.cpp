#include "app/analysis/reviews.h"

#include "app/analysis/input.h"
#include "ovr-auto/delivery.h"
#include "ovr-auto/pace.h"
#include "ovr-core/json.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-media/ffmpeg.h"

namespace ovr {
namespace {

using Review = Result<Json> (*)(const Tools& tools, const std::filesystem::path& file,
                                const Ctx& job);

// Starts a job that looks at the file that the request names.
Result<Json> start(App& app, const Json& args, Review review) {
  const auto input = checks::input(app, args, true);
  if (!input) return fail(input.error());
  const Tools tools = app.tools();
  if (!tools.ffmpeg || !tools.ffprobe) return fail(kNoVideoTools);
  return app.jobs.start("review", input->project ? input->project->id() : "",
                        [tools, review, path = input->path](const Ctx& job) -> Result<Json> {
                          auto found = review(tools, path, job);
                          if (found) (*found)["file"] = to_utf8(path.string());
                          return found;
                        });
}

Result<Json> look_at_delivery(const Tools& tools, const std::filesystem::path& file,
                              const Ctx& job) {
  job.progress(0.05, "Reading the file…");
  const auto probed = checks::probe(tools, file);
  if (!probed) return fail(probed.error());
  std::error_code error;
  const auto size = std::filesystem::file_size(file, error);
  checks::Facts facts = checks::facts_from(*probed, error ? 0 : size);
  job.progress(0.2, "Measuring loudness and black frames…");
  if (auto done = checks::measure(tools, file, facts, job.cancel); !done) return fail(done.error());
  return checks::delivery_json(facts);
}

Result<Json> look_at_pace(const Tools& tools, const std::filesystem::path& file, const Ctx& job) {
  job.progress(0.05, "Looking at the picture…");
  const auto probed = checks::probe(tools, file);
  if (!probed) return fail(probed.error());
  const Json* video = checks::stream(*probed, "video");
  if (!video) return fail("This file has no picture.");
  const double duration = checks::duration_of(*probed);
  const auto changes = checks::read_changes(tools, file, *video, job.cancel, [&](double seconds) {
    if (duration <= 0) return;
    job.progress(0.05 + 0.9 * seconds / duration, "Measuring how much the picture changes…");
  });
  if (!changes) return fail(changes.error());
  return checks::pace(*changes, duration);
}

}  // namespace

Result<Json> review_delivery(App& app, const Json& args) {
  return start(app, args, look_at_delivery);
}
Result<Json> review_pace(App& app, const Json& args) { return start(app, args, look_at_pace); }

}  // namespace ovr
