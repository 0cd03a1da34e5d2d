#include "ovr-media/sound.h"

#include "ovr-media/encode.h"

namespace ovr::sound {
namespace fs = std::filesystem;

Result<void> make(const Tools& tools, const Media& media, const fs::path& source,
                  const fs::path& output, const Bar& bar, const Cancel& cancel) {
  return make_copy(tools,
                   {.target = output,
                    .attempts =
                        [&](const fs::path& out) {
                          // Kept in time with the picture: silence stands in for sound that starts
                          // late.
                          return std::vector<Args>{Args{"-copyts",
                                                        "-i",
                                                        source.string(),
                                                        "-map",
                                                        "0:a:0",
                                                        "-vn",
                                                        "-sn",
                                                        "-dn",
                                                        "-af",
                                                        "aresample=48000:async=1:first_pts=0",
                                                        "-ac",
                                                        "2",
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
                    .is_fresh = [&](const fs::path& target) { return is_fresh(target, source); }},
                   bar, cancel);
}

}  // namespace ovr::sound
