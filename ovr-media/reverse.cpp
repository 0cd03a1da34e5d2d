#include "ovr-media/reverse.h"

#include <algorithm>
#include <cmath>

#include "ovr-core/files.h"
#include "ovr-core/log.h"
#include "ovr-core/numbers.h"
#include "ovr-core/result.h"
#include "ovr-media/encode.h"
#include "ovr-media/master.h"

namespace ovr::reverse {
namespace fs = std::filesystem;
namespace {

constexpr const char* kFailed = "Could not play this part backwards.";
constexpr const char* kNotSaved = "Could not save the backwards copy.";
constexpr const char* kWorking = "Playing it backwards…";
constexpr double kMostMemory = 384.0 * 1024 * 1024;  // of frames that ffmpeg turns round at once

long long ms(double seconds) { return std::llround(std::max(seconds, 0.0) * 1000); }

std::string name_of(double in, double out) {
  return "rev-" + std::to_string(ms(in)) + "-" + std::to_string(ms(out));
}

// Everything that one reversed file is made from.
struct Recipe {
  fs::path source, target;
  double in = 0, out = 0;
  bool picture = true, sound = true;
  int video_stream = 0;
  double fps = 30;
  bool steady = true;  // false: the source leaves frames out
  std::uint32_t width = 0, height = 0;
  std::string preset = "veryfast";
  int crf = 23;
  double keyint = 0.5;  // seconds
  int audio_kbps = 128;

  double length() const { return out - in; }
  // A fast seek to a second before the part; the exact cut follows in the filter.
  double seek() const { return std::max(in - 1, 0.0); }
};

std::string six(double value) { return number_text(value, 6); }

Args sound_args(const Recipe& recipe, const fs::path& out) {
  // Silence stands in for sound that starts late or ends early, or it would move.
  const std::string chain =
      "aresample=48000:async=1:first_pts=0,atrim=start=" + six(recipe.in - recipe.seek()) +
      ":end=" + six(recipe.out - recipe.seek()) +
      ",asetpts=PTS-STARTPTS,apad=whole_dur=" + six(recipe.length()) + ",areverse," + kStereo;
  return Args{"-ss", six(recipe.seek())} + input(recipe.source) +
         Args{"-map",
              "0:a:0",
              "-vn",
              "-sn",
              "-dn",
              "-af",
              chain,
              "-c:a",
              "aac",
              "-b:a",
              std::to_string(recipe.audio_kbps) + "k",
              "-ar",
              "48000",
              "-map_metadata",
              "-1",
              "-movflags",
              "+faststart",
              "-f",
              "mp4",
              out.string()};
}

// The frames of a chunk, from the input to the filter that hands them on.
struct Frames {
  Args input;
  std::string filter;
};

Frames frames_of(const Recipe& recipe, const Span& chunk) {
  if (recipe.steady) {
    const double seek = std::max(chunk.start - 1, 0.0);
    return {Args{"-ss", six(seek)} + input(recipe.source),
            "trim=start=" + six(chunk.start - seek) + ":end=" + six(chunk.end - seek)};
  }
  // What is left out is filled in with the picture that stands then, which may be much older; so
  // reading begins at the keyframe before, and frames are counted.
  const auto count = [&](double t) { return std::ceil(t * recipe.fps - 0.01); };
  const double first = count(chunk.start), frames = count(chunk.end) - first;
  return {Args{"-copyts", "-start_at_zero", "-noaccurate_seek", "-ss", six(chunk.start)} +
              input(recipe.source),
          "fps=" + six(recipe.fps) + ":start_time=" + six(first / recipe.fps) +
              ",tpad=stop=-1:stop_mode=clone,trim=end_frame=" +
              std::to_string(std::max(1LL, std::llround(frames)))};
}

Args chunk_args(const Recipe& recipe, const Span& chunk, const fs::path& out) {
  const Frames frames = frames_of(recipe, chunk);
  return frames.input +
         Args{"-map",
              "0:" + std::to_string(recipe.video_stream),
              "-an",
              "-sn",
              "-dn",
              "-vf",
              frames.filter + ",setpts=PTS-STARTPTS,scale=" + std::to_string(recipe.width) + ":" +
                  std::to_string(recipe.height) + ":flags=bicubic,format=yuv420p,reverse"} +
         h264_args("libx264", recipe.preset, recipe.crf, std::max(recipe.fps, 1.0), recipe.keyint) +
         Args{"-fps_mode", "passthrough", "-map_metadata", "-1", "-f", "mp4", out.string()};
}

class Work {
 public:
  Work(const Tools& tools, const Recipe& recipe, const Report& report, const Cancel& cancel)
      : tools_(tools), recipe_(recipe), report_(report), cancel_(cancel) {}

  // True when the whole file stands at `out`.
  Result<bool> make(const fs::path& out) {
    const Unfinished folder{temporary_for(recipe_.target).replace_extension()};
    std::error_code error;
    fs::create_directory(folder.path, error);
    if (error) return fail(plain(kNotSaved, error));
    if (!recipe_.picture) {
      return step(sound_args(recipe_, out), recipe_.length(), 0, 0.97);
    }
    const fs::path sound = folder.path / "sound.m4a";
    if (recipe_.sound) {
      const auto done = step(sound_args(recipe_, sound), recipe_.length(), 0, 0.12);
      if (!done || !*done) return done;
    }
    const double frame = std::max(1.5 * recipe_.width * recipe_.height, 1.0);
    const auto frames =
        static_cast<std::uint32_t>(std::clamp(std::floor(kMostMemory / frame), 15.0, 300.0));
    auto chunks = chunk_plan(recipe_.in, recipe_.out, recipe_.fps, frames);
    std::ranges::reverse(chunks);
    std::string list;
    for (std::size_t i = 0; i < chunks.size(); ++i) {
      const std::string name = "seg-" + std::to_string(i) + ".mp4";
      const double share = 0.85 / static_cast<double>(chunks.size());
      const double from = 0.12 + share * static_cast<double>(i);
      const auto done = step(chunk_args(recipe_, chunks[i], folder.path / name),
                             chunks[i].end - chunks[i].start, from, from + share);
      if (!done || !*done) return done;
      list += "file '" + name + "'\n";
    }
    const fs::path names = folder.path / "list.txt";
    if (const auto failed = replace_file(names, temporary_for(names), list)) {
      return fail(plain(kNotSaved, failed));
    }
    Args join{"-f", "concat", "-safe", "0", "-i", names.string()};
    if (recipe_.sound) join = join + input(sound);
    join = join + Args{"-map", "0:v:0"};
    if (recipe_.sound) join = join + Args{"-map", "1:a:0"};
    return step(join + Args{"-c", "copy", "-movflags", "+faststart", "-f", "mp4", out.string()},
                recipe_.length(), 0.97, 0.99);
  }

  std::string last_error;

 private:
  Result<bool> step(const Args& args, double seconds, double from, double to) {
    return run_ffmpeg(tools_, args, seconds, {report_, from, to, kWorking}, cancel_, last_error);
  }

  const Tools& tools_;
  const Recipe& recipe_;
  const Report& report_;
  const Cancel& cancel_;
};

Result<void> make(const Tools& tools, const Recipe& recipe, const Report& report,
                  const Cancel& cancel, std::function<bool(const fs::path&)> is_fresh = {}) {
  Work work(tools, recipe, report, cancel);
  return make_file({.target = recipe.target,
                    .attempts = {[&](const fs::path& out) { return work.make(out); }},
                    .failed = kFailed,
                    .not_saved = kNotSaved,
                    .is_fresh = std::move(is_fresh),
                    .detail = [&] { return work.last_error; }},
                   cancel);
}

}  // namespace

Result<void> check_range(const Media& media, double in, double out) {
  if (media.kind != "video" && media.kind != "audio") {
    return fail("Only videos and sounds can be played backwards.");
  }
  if (!std::isfinite(in) || !std::isfinite(out) || in < 0 || in >= out) {
    return fail("The part to play backwards is not valid.");
  }
  if (out - in < 0.05) return fail("The part to play backwards is too short.");
  if (media.duration > 0 && out > media.duration + 0.05) {
    return fail("The part to play backwards goes past the end of the file.");
  }
  if (out - in > 300) {
    return fail("Only up to 5 minutes can be played backwards at once. Split the clip first.");
  }
  return {};
}

std::vector<Span> chunk_plan(double in, double out, double fps, std::uint32_t frames) {
  if (fps <= 0) fps = 30;
  const double first = std::floor(in * fps), limit = out - 0.5 / fps;
  std::vector<Span> chunks;
  double from = in;
  for (int k = 1;; ++k) {
    const double border = (first + static_cast<double>(k) * frames + 0.5) / fps;
    if (border >= limit) break;
    chunks.push_back({from, border});
    from = border;
  }
  chunks.push_back({from, out});
  return chunks;
}

Result<Reversed> ensure_preview(const Tools& tools, const Media& media, const fs::path& cache_dir,
                                double in, double out, const Report& report, const Cancel& cancel) {
  if (auto good = check_range(media, in, out); !good) return fail(good.error());
  const bool picture = media.kind == "video";
  const fs::path source = cache_dir / (picture ? "proxy.mp4" : "audio.m4a");
  if (!exists_nonempty(source)) {
    return fail("The preview copy of this file is not ready yet. Try again in a moment.");
  }
  const auto info = probe_info(tools, source);
  if (!info) return fail(info.error());
  const auto [width, height] = copy_size(info->media.width, info->media.height, 960);
  Recipe recipe{.source = source,
                .target = cache_dir / (name_of(in, out) + (picture ? ".mp4" : ".m4a")),
                .in = in,
                .out = out,
                .picture = picture,
                .sound = info->media.has_audio,
                .video_stream = info->video_stream,
                .fps = info->steady_fps > 0 ? info->steady_fps : info->media.fps,
                .steady = info->steady_fps == 0,
                .width = width,
                .height = height};
  if (report) report(0, kWorking);
  if (auto made = make(tools, recipe, report, cancel); !made) return fail(made.error());
  if (report) report(1, "Ready.");
  const auto result = probe(tools, recipe.target);
  return Reversed{recipe.target.filename().string(), result ? result->duration : 0};
}

Result<fs::path> ensure_master(const Tools& tools, const Media& media, const fs::path& cache_dir,
                               double in, double out, std::uint32_t long_side, const Report& report,
                               const Cancel& cancel) {
  if (auto good = check_range(media, in, out); !good) return fail(good.error());
  const auto info = probe_info(tools, media.path);
  if (!info) return fail(info.error());
  const bool picture = info->media.kind == "video";
  Recipe recipe{
      .source = media.path,
      .target = cache_dir / (name_of(in, out) + (picture ? ".master.mp4" : ".master.m4a")),
      .in = in,
      .out = out,
      .picture = picture,
      .sound = info->media.has_audio,
      .video_stream = info->video_stream,
      .fps = info->steady_fps > 0 ? info->steady_fps : info->media.fps,
      .steady = info->steady_fps == 0,
      .preset = "fast",
      .crf = 16,
      .keyint = 1,
      .audio_kbps = 256};
  std::tie(recipe.width, recipe.height) =
      copy_size(info->media.width, info->media.height, long_side);
  const std::uint32_t wanted = std::max(recipe.width, recipe.height);
  const auto large_enough = [&](const fs::path& copy) {
    if (!picture) return true;
    const auto made = probe(tools, copy);
    return made && std::max(made->width, made->height) >= wanted;
  };
  if (exists_nonempty(recipe.target) && large_enough(recipe.target)) return recipe.target;
  double from = 0;
  const Bar first{report, 0, 0.5,
                  media.hdr ? "Getting the colours ready…" : "Preparing the video…"};
  if (needs_master(tools, media)) {
    const auto master = ovr::ensure_master(tools, media, cache_dir, long_side, first, cancel);
    if (!master) return fail(master.error());
    if (*master) {
      recipe.source = **master;
      recipe.video_stream = 0;
      from = 0.5;
    }
  } else if (!picture && needs_sound_master(tools, media)) {
    if (auto made = ensure_sound_master(tools, media, cache_dir, first, cancel); !made) {
      return fail(made.error());
    }
    recipe.source = cache_dir / "master.m4a";
    from = 0.5;
  }
  const auto made = make(
      tools, recipe,
      [&](double fraction, std::string_view text) {
        if (report) report(from + fraction * (1 - from), text);
      },
      cancel, large_enough);
  if (!made) return fail(made.error());
  return recipe.target;
}

std::optional<std::pair<int, int>> span_in(std::string_view text) {
  const auto dash = text.find('-');
  if (dash == std::string_view::npos) return std::nullopt;
  const auto number = [](std::string_view digits) -> std::optional<int> {
    const bool plain = !digits.empty() && digits.size() <= 9 && digits.front() >= '0';
    return plain ? read_whole<int>(digits) : std::nullopt;
  };
  const auto in = number(text.substr(0, dash)), out = number(text.substr(dash + 1));
  if (!in || !out) return std::nullopt;
  return std::pair(*in, *out);
}

std::optional<Span> part_of(std::string_view file) {
  if (!file.starts_with("rev-")) return std::nullopt;
  const auto span = span_in(file.substr(4, file.rfind('.') - 4));
  if (!span) return std::nullopt;
  return Span{span->first / 1000.0, span->second / 1000.0};
}

}  // namespace ovr::reverse
