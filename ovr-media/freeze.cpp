#include "ovr-media/freeze.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "ovr-core/numbers.h"
#include "ovr-core/result.h"
#include "ovr-media/alpha.h"
#include "ovr-media/encode.h"
#include "ovr-media/master.h"

namespace ovr::freeze {
namespace fs = std::filesystem;

std::string file_name(std::string_view media_id, double at) {
  return "freeze-" + std::string(media_id) + "-" +
         std::to_string(std::llround(std::max(at, 0.0) * 1000)) + ".jpg";
}

std::string label(double at) {
  const long long tenths = std::llround(std::max(at, 0.0) * 10);
  const long long hours = tenths / 36000, minutes = tenths / 600 % 60;
  char text[64];
  const int seconds = static_cast<int>(tenths % 600);
  if (hours > 0) {
    std::snprintf(text, sizeof text, "Freeze %lld:%02lld:%02d.%d", hours, minutes, seconds / 10,
                  seconds % 10);
  } else {
    std::snprintf(text, sizeof text, "Freeze %02lld:%02d.%d", minutes, seconds / 10, seconds % 10);
  }
  return text;
}

Result<void> make(const Tools& tools, const Media& media, const fs::path& output, double at,
                  const Cancel& cancel) {
  if (exists_nonempty(output)) return {};
  if (media.kind != "video") return fail("A freeze frame can only be made from a video.");
  const auto info = probe_info(tools, media.path);
  if (!info) return fail(info.error());
  const double length = media.duration;
  if (!std::isfinite(at) || at < 0 || at > length + 0.05) {
    return fail("This moment is outside the video.");
  }
  // The picture that stands at that moment, as the player and the film hold it, and never one of
  // the last two. Where frames are not found by their times, reading begins well before.
  const double fps = media.fps > 0 ? media.fps : 30;
  const double stands = std::min(at, std::max(length - 2 / fps, 0.0));
  const double lead = finds_frames(*info) ? 0 : std::min(stands, 10.0);
  const std::string moment = frame_times(*info, stands - lead) +
                             "tpad=stop=-1:stop_mode=clone,fps=" + number_text(fps, 3) +
                             ":round=up:start_time=" + number_text(lead + 0.0006, 4) + ",";
  const auto args = [&](const fs::path& out) {
    return std::vector<Args>{
        (info->alpha ? alpha::decoder(*info) : Args()) +
        Args{"-noaccurate_seek", "-ss", number_text(stands - lead, 3)} + input(media.path) +
        Args{"-map", "0:" + std::to_string(info->video_stream), "-an", "-sn", "-dn", "-frames:v",
             "1", "-vf", moment + size_filter(*info, info->media.width, info->media.height, true),
             "-q:v", "2", "-map_metadata", "-1", "-update", "1", "-f", "image2", out.string()}};
  };
  return make_copy(tools,
                   {.target = output,
                    .attempts = args,
                    .failed = "Could not make a still picture of this moment.",
                    .not_saved = "Could not save the picture."},
                   {}, cancel);
}

}  // namespace ovr::freeze
