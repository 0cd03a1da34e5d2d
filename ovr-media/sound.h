#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "ovr-core/project_dir.h"
#include "ovr-core/types.h"
#include "ovr-media/ffmpeg.h"

// Uncompressed preview sound, which the page decodes and seeks exactly: one file for each media
// file with sound, and one for each level of noise reduction that a project uses on it.
namespace ovr::sound {

using Level = std::optional<std::string>;  // none: the sound as it is

std::string file_name(const Level& level);  // sound.wav, sound-strong.wav

std::optional<std::filesystem::path> source_of(const ProjectDir& project, const Media& media,
                                               const Level& level);
bool ready(const ProjectDir& project, const Media& media, const Level& level);

// Makes `output` from `source` unless it is there and not older than the source.
Result<void> make(const Tools& tools, const Media& media, const std::filesystem::path& source,
                  const std::filesystem::path& output, const Bar& bar, const Cancel& cancel);

// Whether the sound now exists; false when there is nothing to make it from.
Result<bool> ensure(const Tools& tools, const ProjectDir& project, const Media& media,
                    const Level& level, const Bar& bar, const Cancel& cancel);

// Which preview sounds of a file could be made and are not there.
std::vector<Level> missing(const ProjectDir& project, const Media& media);

}  // namespace ovr::sound
