#pragma once
#include <optional>
#include <string>
#include <vector>

#include "ovr-core/json.h"
#include "ovr-core/project_dir.h"
#include "ovr-media/cutout/names.h"
#include "ovr-media/ffmpeg.h"

// The copies that a film reads in place of the person's files. They stay for the next film.
namespace ovr::render {

// One entry of the list that the plan of a film's page gives.
struct FilmCopy {
  // "file": the file, as the renderer can show it. "reversed": a part that plays backwards, by its
  // file name. "prepared": with a look or less noise, by its tag. "cutout": without background.
  std::string kind;
  std::string media;
  std::string name = {};
  std::uint32_t side = 0;  // the longest that the film shows; 0 when it is only heard
  std::optional<cutout::Need> need = {};  // of a copy without background
};
std::vector<FilmCopy> read_copies(const Json& list);

// Makes what is missing of the list; files are found in the media list of `project`. Nothing is
// reported when the film reads the files themselves. Answers the prepared copies that are there
// now, as "media/tag".
Result<std::vector<std::string>> make_copies(const Tools& tools, const ProjectDir& dir,
                                             const Json& project,
                                             const std::vector<FilmCopy>& copies,
                                             const Report& report, const Cancel& cancel);

// The videos of the list that the renderer does not read exactly and that have no master yet. Still
// pictures are wanted at once: they show the preview copies of these.
std::vector<std::string> without_master(const Tools& tools, const ProjectDir& dir,
                                        const Json& project, const std::vector<FilmCopy>& copies);

}  // namespace ovr::render
