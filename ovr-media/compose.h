#pragma once
#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "ovr-core/json.h"
#include "ovr-core/tools.h"

// The script that writes a project's page for the renderer.
namespace ovr::render {

struct Window {
  double in = 0, out = 0;  // seconds
};

struct Composed {
  std::filesystem::path dir;  // the page's folder
  double duration = 0;        // seconds
  std::uint32_t width = 0, height = 0, fps = 0;
  std::optional<Window> range;  // the marked part, when one is exported
  std::string html;             // the text of index.html
};

struct ComposeJob {
  std::filesystem::path stage_dir, project_file, out_dir;
  std::string sequence = {};  // empty: the main timeline
  bool sound_only = false, whole_video = false;
  std::vector<std::string> made = {};  // prepared copies that must be found, as "media/tag"
  std::string failed = "Could not prepare the video.";  // what a failure begins with
};
Result<Composed> compose_page(const Tools& tools, const ComposeJob& job, const Cancel& cancel);

// What an export needs before its page can be written.
struct Plan {
  std::map<std::string, std::uint32_t> sizes;  // media id: its largest long side on the page
  bool cutouts = false;                        // some drawn file is shown without background
  std::string missing;                         // the sentence for a drawn file that is gone
};
Result<Plan> compose_plan(const Tools& tools, const std::filesystem::path& stage_dir,
                          const std::filesystem::path& project_file, const std::string& sequence,
                          const Cancel& cancel);

bool page_has_sound(std::string_view html);

}  // namespace ovr::render
