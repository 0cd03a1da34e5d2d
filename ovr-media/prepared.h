#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "ovr-core/json.h"
#include "ovr-core/project_dir.h"
#include "ovr-core/types.h"
#include "ovr-media/ffmpeg.h"

// Copies of a media file with a look file applied, less noise, or both. A short tag says what was
// applied; the page builds the same tags.
namespace ovr {

struct Tag {
  std::optional<std::string> level;  // of noise reduction
  std::optional<std::string> look;   // a look file's id
  int percent = 100;                 // its strength: 10, 20 … 100

  std::string text() const;  // "medium.lut-abc-70"
};

// None when nothing is asked for. `strength` from 0 to 1; missing means full.
std::optional<Tag> prepared_tag(std::string_view level, std::string_view look,
                                std::optional<double> strength);
std::optional<Tag> parse_tag(std::string_view text);

bool prepared_possible(const Media& media, const Tag& tag);

// Where a copy lies: for exports in media/.clean, for the preview in the cache folder.
std::filesystem::path prepared_path(const ProjectDir& project, const Media& media, const Tag& tag);
std::filesystem::path prepared_preview_path(const ProjectDir& project, const Media& media,
                                            const Tag& tag);
// Whether a file name of media/.clean is a copy of that media file.
bool served_name(std::string_view media_id, std::string_view file);

bool prepared_ready(const ProjectDir& project, const Media& media, const Tag& tag);
// The same for the preview alone, which has its copy long before a film.
bool prepared_preview_ready(const ProjectDir& project, const Media& media, const Tag& tag);

// What the preview's own copy of a video is made from.
std::vector<std::filesystem::path> preview_made_from(const ProjectDir& project, const Media& media,
                                                     const Tag& tag);

// Makes the copies of a tag, for the preview and for exports; answers the export copy.
Result<std::filesystem::path> ensure_prepared(const Tools& tools, const ProjectDir& project,
                                              const Media& media, const Tag& tag,
                                              const Report& report, const Cancel& cancel);

// Only the copy for the preview.
Result<void> ensure_prepared_preview(const Tools& tools, const ProjectDir& project,
                                     const Media& media, const Tag& tag, const Report& report,
                                     const Cancel& cancel);

// The same beside the master that a film reads in place of the file.
Result<std::filesystem::path> ensure_master_prepared(const Tools& tools, const ProjectDir& project,
                                                     const Media& media, const Tag& tag,
                                                     const std::filesystem::path& master,
                                                     const Cancel& cancel);

}  // namespace ovr
