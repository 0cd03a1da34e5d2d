#include "ovr-media/cutout/copies.h"

#include <algorithm>

#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/numbers.h"
#include "ovr-core/result.h"
#include "ovr-media/alpha.h"
#include "ovr-media/cutout/mattes.h"
#include "ovr-media/encode.h"
#include "ovr-media/make_file.h"
#include "ovr-media/master.h"
#include "ovr-media/probe.h"

namespace ovr::cutout {
namespace fs = std::filesystem;
namespace {

constexpr std::uint32_t kPreviewVideo = 960, kPreviewPicture = 1920;
constexpr const char* kFailed = "Could not make the see-through copy.";
constexpr const char* kNotSaved = "Could not save the see-through copy.";

// Containers with whole milliseconds round times; a matte that came a hair late would miss its
// frame.
constexpr double kEarly = 0.002;  // seconds

std::string seconds(double value) { return number_text(value, 6); }

struct VideoCopyOf {
  const ProbeInfo& info;
  const Need& need;
  Look look;
  fs::path mattes;
  std::vector<Piece> pieces;
  std::uint32_t width = 0, height = 0;
  For use = For::Preview;
};

Args video_args(const VideoCopyOf& copy, const fs::path& out) {
  const double from = static_cast<double>(copy.need.range.from) / 1000,
               to = static_cast<double>(copy.need.range.to) / 1000;
  // Frames keep the times of the file, which ffmpeg counts from the first stream in use.
  const double lead = finds_frames(copy.info) ? 2 : 10;
  Args args = Args{"-copyts", "-start_at_zero", "-ss", seconds(std::max(from - lead, 0.0))} +
              input(copy.info.media.path);
  std::string graph, joined;
  for (std::size_t i = 0; i < copy.pieces.size(); ++i) {
    const Piece& piece = copy.pieces[i];
    const double first =
        static_cast<double>(piece.first.value) / static_cast<double>(piece.first.timescale);
    const std::string name = "[p" + std::to_string(i) + "]";
    args = args + Args{"-ss", seconds(std::max(from - first - 1, 0.0))} +
           input(movie_of(copy.mattes, piece.range));
    graph += "[" + std::to_string(i + 1) + ":v]extractplanes=y,settb=AVTB,setpts=PTS+" +
             seconds(first - kEarly) + "/TB" + name + ";";
    joined += name;
  }
  joined += copy.pieces.size() > 1
                ? "interleave=nb_inputs=" + std::to_string(copy.pieces.size()) + ","
                : "";
  const std::string look = look_filter(copy.width, copy.height, copy.look);
  const std::string start = seconds(from), end = seconds(to);
  graph += joined + "trim=start=" + seconds(from - 2 * kEarly) + ":end=" + end +
           ",scale=" + std::to_string(copy.width) + ":" + std::to_string(copy.height) +
           ":flags=bicubic" + (look.empty() ? "" : "," + look) + "[mat];";
  graph += "[0:" + std::to_string(copy.info.video_stream) +
           "]settb=AVTB,trim=start=" + seconds(from - kEarly / 2) + ":end=" + end + "," +
           size_filter(copy.info, copy.width, copy.height) + "[pic];";
  // The times of the film come last, or pictures would miss their mattes.
  graph += "[pic][mat]alphamerge," + frame_times(copy.info) + "setpts='max(0,PTS-" + start +
           "/TB)',format=" + (copy.use == For::Film ? "yuva444p10le" : "yuva420p") + "[out]";
  args = args + Args{"-filter_complex", graph, "-map", "[out]"} + kOwnTimes;
  const bool film = copy.use == For::Film;
  args = args + (film ? Args{"-c:v", "prores_ks", "-profile:v", "4444", "-qscale:v", "6", "-vendor",
                             "apl0"}
                      : alpha::encoder());
  args = args + kStandardColour;
  if (copy.info.media.has_audio) {
    const std::string heard = std::string(kStereo) + ",atrim=start=" + start + ":end=" + end +
                              ",asetpts=PTS-" + start + "/TB";
    args = args + Args{"-map", "0:a:0?"} +
           (film ? Args{"-af", heard, "-ar", "48000", "-c:a", "aac", "-b:a", "256k"}
                 : alpha::sound(heard));
  }
  return args + Args{"-map_metadata", "-1", "-f", film ? "mov" : "webm", out.string()};
}

Args picture_args(const fs::path& mattes, std::uint32_t width, std::uint32_t height,
                  const Look& look, const fs::path& out) {
  const std::string size =
      "scale=" + std::to_string(width) + ":" + std::to_string(height) + ":flags=bicubic";
  const std::string filter = look_filter(width, height, look);
  return input(mattes / "upright.png") + input(mattes / "matte.png") +
         Args{"-filter_complex",
              "[0:v]" + size + ",format=rgb24[pic];[1:v]format=gray," + size +
                  (filter.empty() ? "" : "," + filter) +
                  "[mat];[pic][mat]alphamerge,format=rgba[out]",
              "-map",
              "[out]",
              "-frames:v",
              "1",
              "-update",
              "1",
              "-c:v",
              "png",
              "-f",
              "image2",
              out.string()};
}

// How large a copy for films may be is written beside it.
std::uint32_t known_side(const fs::path& copy) {
  const auto json = read_json(copy.string() + ".json");
  const Json* side = json ? member(*json, "long") : nullptr;
  return side && side->is_number_unsigned() ? side->get<std::uint32_t>() : 0;
}

Result<void> video_copy(const Tools& tools, const Media& media, const fs::path& cache_dir,
                        const Need& need, For use, std::uint32_t side, const Bar& bar,
                        const Cancel& cancel) {
  const std::uint32_t longest = std::max({media.width, media.height, 2u});
  const std::uint32_t limit = use == For::Film ? std::min(longest, side) : kPreviewVideo;
  const fs::path target = cache_dir / copy_name(need, use);
  const auto large_enough = [&](const fs::path& copy) {
    return use == For::Preview || known_side(copy) >= limit;
  };
  if (exists_nonempty(target) && large_enough(target)) return {};
  const fs::path mattes = matte_dir(cache_dir, need.kind);
  if (!is_covered(cache_dir, need)) return fail("The matte for this part is not made yet.");
  auto pieces = pieces_in(mattes);
  std::erase_if(pieces, [&](const Piece& piece) {
    return piece.frames == 0 || piece.range.to <= need.range.from ||
           piece.range.from >= need.range.to;
  });
  if (pieces.empty()) return fail("This part of the video has no pictures.");
  auto info = probe_info(tools, media.path);
  if (!info) return fail(info.error());
  info->media.has_audio = media.has_audio;
  const auto [width, height] = copy_size(media.width, media.height, limit);
  const VideoCopyOf recipe{*info, need, *parse_look(need.look), mattes, pieces, width, height, use};
  const auto made = make_copy(
      tools,
      {.target = target,
       .attempts = [&](const fs::path& out) { return std::vector<Args>{video_args(recipe, out)}; },
       .seconds = static_cast<double>(need.range.to - need.range.from) / 1000,
       .failed = kFailed,
       .not_saved = kNotSaved,
       .is_fresh = [&](const fs::path& copy) { return large_enough(copy); }},
      bar, cancel);
  if (!made || use == For::Preview) return made;
  return write_atomic(target.string() + ".json", to_text(Json{{"long", limit}}), kNotSaved);
}

Result<void> picture_copy(const Tools& tools, const fs::path& cache_dir, const Need& need, For use,
                          const Bar& bar, const Cancel& cancel) {
  const fs::path target = cache_dir / copy_name(need, use);
  if (exists_nonempty(target)) return {};
  if (!is_covered(cache_dir, need)) return fail("The matte for this picture is not made yet.");
  const fs::path mattes = matte_dir(cache_dir, need.kind);
  const auto upright = probe(tools, mattes / "upright.png");
  if (!upright) return fail(upright.error());
  const auto [width, height] =
      copy_size(upright->width, upright->height, use == For::Film ? UINT32_MAX : kPreviewPicture);
  return make_copy(tools,
                   {.target = target,
                    .attempts =
                        [&](const fs::path& out) {
                          return std::vector<Args>{
                              picture_args(mattes, width, height, *parse_look(need.look), out)};
                        },
                    .failed = kFailed,
                    .not_saved = kNotSaved},
                   bar, cancel);
}

}  // namespace

bool is_ready(const fs::path& cache_dir, const Need& need) {
  return exists_nonempty(cache_dir / copy_name(need));
}

Result<void> ensure_copy(const Tools& tools, const Media& media, const fs::path& cache_dir,
                         const Need& need, For use, std::uint32_t side, const Bar& bar,
                         const Cancel& cancel) {
  if (!parse_look(need.look)) return fail("The see-through settings are not valid.");
  if (need.picture) return picture_copy(tools, cache_dir, need, use, bar, cancel);
  return video_copy(tools, media, cache_dir, need, use, side, bar, cancel);
}

void prune(const fs::path& cache_dir, std::string_view media, std::string_view kind,
           const std::vector<Need>& needs, For use) {
  for (const auto& path : entries(cache_dir)) {
    // "….master.mov" and its record "….master.mov.json" belong to the copy "….mov".
    std::string name = path.filename().string();
    if (name.ends_with(".json")) name.resize(name.size() - 5);
    const auto mark = name.find(".master.");
    if ((mark != std::string::npos) != (use == For::Film)) continue;
    if (mark != std::string::npos) name.erase(mark, 7);
    const auto copy = parse_copy(name);
    if (!copy || copy->kind != kind) continue;
    const bool needed = std::ranges::any_of(needs, [&](const Need& need) {
      if (need.media != media || need.kind != kind || need.look != copy->look ||
          need.picture != copy->picture) {
        return false;
      }
      return need.range == copy->range ||
             (use == For::Film && need.range.from <= copy->range.from &&
              copy->range.to <= need.range.to);
    });
    std::error_code ignored;
    if (!needed) fs::remove(path, ignored);
  }
}

}  // namespace ovr::cutout
