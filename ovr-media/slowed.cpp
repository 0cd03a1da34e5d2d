/*
 * Reads a list of slow-motion parts from JSON and makes a file for each with ffmpeg, one after
 * another. Each source is probed first, as the commands need its video stream and frame rate.
 * Three commands are offered for a part: two that copy the packets and only stretch their times,
 * and one that encodes anew. The first part that fails ends the work.
 */
#include "ovr-media/slowed.h"

#include "ovr-core/numbers.h"
#include "ovr-media/encode.h"
#include "ovr-media/probe.h"

namespace ovr::render {
namespace fs = std::filesystem;
namespace {

// Only the times of the frames change, not the frames, where the container takes them as they are.
std::vector<Args> attempts(const SlowedCopy& copy, const fs::path& source, const ProbeInfo& info,
                           const fs::path& out) {
  // Dividing by a speed below 1 moves times further apart: at 0.5, a frame at 2 s comes at 2 / 0.5
  // = 4 s.
  const std::string slower = "/" + number_text(copy.speed, 6);
  // Both limits stand before the input, so they count in seconds of the source, not of the slowed
  // copy.
  const Args part =
      Args{"-ss", number_text(copy.from, 6), "-t", number_text(copy.to - copy.from, 6)} +
      input(source) + Args{"-map", "0:" + std::to_string(info.video_stream), "-map_metadata", "-1"};
  // Decode times and durations are divided along with the display times; otherwise they would no
  // longer fit together in the copied stream.
  const auto kept = [&](const char* format) {
    return part +
           Args{"-c:v",
                "copy",
                "-bsf:v",
                "setts=pts=PTS" + slower + ":dts=DTS" + slower + ":duration=DURATION" + slower,
                "-f",
                format,
                out.string()};
  };
  // For video that cannot be copied this way: setpts does to decoded frames what setts does to
  // packets.
  const Args drawn = part + Args{"-vf", "setpts=PTS" + slower} +
                     h264_args("libx264", "fast", 14, info.media.fps, 1) + kOwnTimes +
                     Args{"-f", "mov", out.string()};
  return {kept("mov"), kept("mp4"), drawn};
}

}  // namespace

std::vector<SlowedCopy> read_slowed(const Json& list) {
  const auto number = [](const Json& one, const char* name) {
    const Json* value = member(one, name);
    return value && value->is_number() ? value->get<double>() : 0;
  };
  std::vector<SlowedCopy> copies;
  for (const Json& one : list) {
    copies.push_back({.file = s(one, "file"),
                      .source = s(one, "source"),
                      .from = number(one, "from"),
                      .to = number(one, "to"),
                      .speed = number(one, "speed")});
  }
  return copies;
}

Result<void> make_slowed(const Tools& tools, const fs::path& dir,
                         const std::vector<SlowedCopy>& copies, const Cancel& cancel) {
  for (const SlowedCopy& copy : copies) {
    const fs::path source = dir / copy.source;
    const auto info = probe_info(tools, source);
    if (!info) return fail(info.error());
    // The length given is that of the slowed file: seconds 3 to 5 at speed 0.5 last (5 - 3) / 0.5
    // = 4.
    const auto made = make_copy(
        tools,
        {.target = dir / copy.file,
         .attempts = [&](const fs::path& out) { return attempts(copy, source, *info, out); },
         .seconds = (copy.to - copy.from) / copy.speed,
         .failed = "Could not get the slow motion ready.",
         .not_saved = "Could not save the slow motion."},
        {}, cancel);
    if (!made) return made;
  }
  return {};
}

}  // namespace ovr::render
