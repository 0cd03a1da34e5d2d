/*
 * Makes WAV files for the preview out of copies in the project's cache, and tells which of them
 * are there or can still be made. One function picks the source for a level, and the checks and
 * the making all ask it, so they agree on what a sound comes from. Making a sound for a project
 * goes through ensure, which settles whether there is anything to do before it calls make.
 */
#include "ovr-media/sound.h"

#include <algorithm>

#include "ovr-media/denoise.h"
#include "ovr-media/encode.h"
#include "ovr-media/prepared.h"

namespace ovr::sound {
namespace fs = std::filesystem;

std::string file_name(const Level& level) {
  return level ? "sound-" + *level + ".wav" : "sound.wav";
}

std::optional<fs::path> source_of(const ProjectDir& project, const Media& media,
                                  const Level& level) {
  // A level has just one source, its prepared file. There is no way back to the plain sound, which
  // would otherwise end up under the level's name.
  if (level) {
    const fs::path clean = prepared_path(project, media, Tag{.level = level});
    if (exists_nonempty(clean)) return clean;
    return std::nullopt;
  }
  // The order matters: the copy with sound alone is preferred, and the preview film serves when
  // that is absent or empty.
  for (const char* name : {"audio.m4a", "proxy.mp4"}) {
    const fs::path copy = project.in_cache(media.id, name);
    if (exists_nonempty(copy)) return copy;
  }
  return std::nullopt;
}

bool ready(const ProjectDir& project, const Media& media, const Level& level) {
  const fs::path file = project.in_cache(media.id, file_name(level));
  const auto source = source_of(project, media, level);
  // Without a source there is nothing to compare with or to make the sound from again, so a file
  // with content is enough.
  return source ? is_fresh(file, *source) : exists_nonempty(file);
}

Result<bool> ensure(const Tools& tools, const ProjectDir& project, const Media& media,
                    const Level& level, const Bar& bar, const Cancel& cancel) {
  // False is no failure: it stands for media of another kind, media without sound, or a source
  // that is not there yet. Errors come only from make.
  if ((media.kind != "video" && media.kind != "audio") || !media.has_audio) return false;
  const auto source = source_of(project, media, level);
  if (!source) return false;
  const fs::path output = project.in_cache(media.id, file_name(level));
  if (auto made = make(tools, media, *source, output, bar, cancel); !made)
    return fail(made.error());
  return true;
}

std::vector<Level> missing(const ProjectDir& project, const Media& media) {
  std::vector<Level> levels = {std::nullopt};
  for (auto& name : denoise::levels()) levels.emplace_back(std::move(name));
  // Levels without a source are dropped along with the finished ones, so the list can grow once a
  // level has been prepared. For media without sound it ends up empty.
  std::erase_if(levels, [&](const Level& level) {
    return !media.has_audio || !source_of(project, media, level) || ready(project, media, level);
  });
  return levels;
}

Result<void> make(const Tools& tools, const Media& media, const fs::path& source,
                  const fs::path& output, const Bar& bar, const Cancel& cancel) {
  // With -copyts the sound keeps the start time it has in the source, and first_pts=0 makes the
  // resampler begin at zero and fill the gap: sound that starts at 0.5 s gets 0.5 * 48000 = 24000
  // samples of silence in front. Without -copyts, the start time of the file would be taken off
  // first and the delay could be lost. The bitexact flags keep ffmpeg's version out of the file.
  return make_copy(tools,
                   {.target = output,
                    .attempts =
                        [&](const fs::path& out) {
                          // Kept in time with the picture: silence stands in for sound that starts
                          // late.
                          return std::vector<Args>{
                              Args{"-copyts",
                                   "-i",
                                   source.string(),
                                   "-map",
                                   "0:a:0",
                                   "-vn",
                                   "-sn",
                                   "-dn",
                                   "-af",
                                   std::string("aresample=48000:async=1:first_pts=0,") + kStereo,
                                   "-ar",
                                   "48000",
                                   "-c:a",
                                   "pcm_s16le",
                                   "-map_metadata",
                                   "-1",
                                   "-fflags",
                                   "+bitexact",
                                   "-flags:a",
                                   "+bitexact",
                                   "-f",
                                   "wav",
                                   out.string()}};
                        },
                    .seconds = media.duration,
                    .failed = "Could not get the sound of \"" + media.name + "\" ready.",
                    .not_saved = "Could not save the sound for the preview.",
                    .made_from = {source}},
                   bar, cancel);
}

}  // namespace ovr::sound
