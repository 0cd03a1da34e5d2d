/*
 * Chooses where a MOV file goes and has the renderer draw a page into it. The place is worked out
 * first and then handed to the making step, which draws into a work folder beside the target. The
 * result is put in place only after the renderer has ended well and left a file with content, so a
 * failed render leaves an earlier film as it was.
 */
#include "ovr-media/see_through_film.h"

#include <algorithm>
#include <array>

#include "ovr-core/files.h"
#include "ovr-core/log.h"
#include "ovr-core/names.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-media/film.h"
#include "ovr-media/film_place.h"
#include "ovr-media/make_file.h"

namespace ovr::render {
namespace fs = std::filesystem;

SeeThroughPlace see_through_place(const Options& options, const fs::path& folder,
                                  std::string_view name) {
  static constexpr std::array<std::string_view, 4> others = {"mp4", "m4v", "mkv", "webm"};
  const std::string given(trim(options.out_path));
  if (given.empty()) return {default_out_path(folder, name, "mov")};
  fs::path path = given;
  const std::string extension = extension_of(path);
  if (extension == "mov") return {options.replace ? path : free_path(path), options.replace};
  // The end of a name like "Warm v1.3" is no extension.
  if (std::ranges::find(others, extension) != others.end()) path.replace_extension();
  // Appended, not set as the extension: "Warm v1.3" becomes "Warm v1.3.mov", while "Warm.mp4" lost
  // its ending above and becomes "Warm.mov".
  path += ".mov";
  // This is no longer exactly the name given, so replace stays false even when the options ask for
  // it.
  return {free_path(path)};
}

Result<Saved> make_see_through(const Tools& tools, const Composed& page,
                               const SeeThroughPlace& place, const Options& options,
                               const Report& report, const Cancel& cancel) {
  const Unfinished work(work_beside(place.path));
  if (auto made = make_work(tools, work.path, "Could not make the folder for the video."); !made) {
    return fail(made.error());
  }
  auto command = renderer(tools);
  if (!command) return fail(command.error());
  const fs::path drawn = work.path / "drawn.mov";
  // A quality that is neither of these, also an empty one, is drawn as "looks".
  const bool draft = options.quality == "draft", high = options.quality == "high";
  command->folder = page.dir;
  command->add({"render", page.dir.string(), "-o", drawn.string(), "--format", "mov", "--quality",
                draft  ? "draft"
                : high ? "delivery"
                       : "looks"});
  if (options.fps > 0) command->add({"--fps", std::to_string(options.fps)});
  LastLines last;
  const auto ended =
      run_renderer({.command = *command, .from = 0.03, .to = 0.98}, report, cancel, last);
  if (!ended) return fail(ended.error());
  // An error of the run itself was passed on above; here the reason is sought in the renderer's
  // last lines.
  if (!*ended || !exists_nonempty(drawn)) {
    return fail(why_failed(tools, page, last, "The video could not be made. Please try again."));
  }
  return put_in_place(tools, drawn, place.path, place.replace, 0, "Could not save the video.",
                      report, cancel);
}

}  // namespace ovr::render
