/*
 * Gathers what can be known about a film file in three depths. probe asks ffprobe for its JSON,
 * and facts_from turns that into Facts without touching the file. measure then decodes the file
 * once to add loudness, peak and black spans; it relies on the streams that facts_from found, so
 * it must come second. read_changes stands apart: it decodes a small grey copy and compares each
 * frame with the one before.
 */
#include "ovr-auto/film_facts.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "ovr-auto/loudness.h"
#include "ovr-auto/stream.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/numbers.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-media/ffprobe.h"

namespace ovr::checks {
namespace fs = std::filesystem;
namespace {

constexpr int kWidth = 160;  // of the small grey copy

// The number that follows a word of a line, as in "black_start:1.5".
std::optional<double> after(std::string_view line, std::string_view key) {
  // The number must follow the key without a space, as only the rest of the same word is read.
  for (const std::string_view word : split(line, ' '))
    if (word.starts_with(key)) return read_number(trim(word.substr(key.size())));
  return std::nullopt;
}

std::vector<Span> parse_black(std::string_view text) {
  std::vector<Span> black;
  for (const std::string_view line : split(text, '\n')) {
    const auto start = after(line, "black_start:"), end = after(line, "black_end:");
    // A line counts only when both ends can be read, so other log lines fall away by themselves.
    if (start && end) black.push_back({*start, *end});
  }
  return black;
}

int index_of(const Json& stream) {
  const Json* index = member(stream, "index");
  return index && index->is_number_integer() ? index->get<int>() : 0;
}

// Takes only whole numbers that are not negative; a text, a fraction or a missing member gives
// none.
std::optional<std::uint32_t> whole(const Json* value) {
  if (!value || !value->is_number_unsigned()) return std::nullopt;
  return value->get<std::uint32_t>();
}

}  // namespace

Result<Json> probe(const Tools& tools, const fs::path& file) {
  auto json = ffprobe(tools, file, {"-show_format", "-show_streams"});
  // Missing tools keep their own error, since the user can do something about that; all other
  // failures are told as a file that is no video.
  if (!json && json.error() != kNoVideoTools) return fail(kNotAVideo);
  return json;
}

// Gives the first stream of this type, passing over cover pictures that are stored as video. The
// pointer leads into `probed`, which must live as long as it is used.
const Json* stream(const Json& probed, std::string_view type) {
  for (const auto& one : list_in(probed, "streams"))
    if (s(one, "codec_type") == type && !probed::is_cover(one)) return &one;
  return nullptr;
}

std::pair<std::uint32_t, std::uint32_t> shown_size(const Json& stream) {
  std::pair size{whole(member(stream, "width")).value_or(0),
                 whole(member(stream, "height")).value_or(0)};
  // Quarter turns swap the sides: 1920 by 1080 at 90, -90 or 270 degrees is shown as 1080 by 1920.
  // At 180 degrees it stays as it is.
  if (static_cast<long>(std::abs(probed::stream_rotation(stream))) % 180 == 90)
    std::swap(size.first, size.second);
  return size;
}

// The length of the whole file comes first, then that of the picture, and 0 when neither is known.
double duration_of(const Json& probed) {
  if (const auto seconds = probed::number(member(object_in(probed, "format"), "duration")))
    return *seconds;
  const Json* video = stream(probed, "video");
  return video ? probed::number(member(*video, "duration")).value_or(0) : 0;
}

Facts facts_from(const Json& probed, std::uint64_t size) {
  Facts facts{.size = size, .duration = duration_of(probed)};
  if (const Json* video = stream(probed, "video")) {
    facts.has_video = true;
    facts.video_stream = index_of(*video);
    std::tie(facts.width, facts.height) = shown_size(*video);
    facts.nominal_fps = probed::rate(member(*video, "r_frame_rate"));
    facts.average_fps = probed::rate(member(*video, "avg_frame_rate"));
    facts.video_codec = s(*video, "codec_name");
    facts.pixel_format = s(*video, "pix_fmt");
    facts.video_start = probed::number(member(*video, "start_time"));
    facts.video_duration = probed::number(member(*video, "duration"));
  }
  if (const Json* audio = stream(probed, "audio")) {
    facts.has_audio = true;
    facts.audio_codec = s(*audio, "codec_name");
    if (const auto rate = probed::number(member(*audio, "sample_rate")))
      facts.sample_rate = static_cast<std::uint32_t>(std::clamp(*rate, 0.0, 4294967295.0));
    facts.channels = whole(member(*audio, "channels"));
    facts.audio_start = probed::number(member(*audio, "start_time"));
    facts.audio_duration = probed::number(member(*audio, "duration"));
  }
  return facts;
}

Result<void> measure(const Tools& tools, const fs::path& file, Facts& facts, const Cancel& cancel) {
  // The filters report through the log, so it must stay at `info`; with less, there would be
  // nothing to parse below.
  Args args = Args{"-loglevel", "info"} + input(file);
  if (facts.has_video) {
    // A smaller picture makes the search for black cheaper. The shortest span of 0.01 s is less
    // than one frame at 60 fps (0.017 s), so a single black frame is found.
    args = args + Args{"-map", "0:" + std::to_string(facts.video_stream), "-vf",
                       "scale=320:-2,blackdetect=d=0.01:pix_th=0.10"};
  }
  // `verbose` keeps its lines for each moment away from this log level.
  if (facts.has_audio)
    args = args + Args{"-map", "0:a:0", "-af", "ebur128=peak=true:framelog=verbose"};
  // The null output writes no file; only the log is wanted.
  const auto ran = run_stream(tools, args + Args{"-f", "null", "-"}, 1, cancel, {});
  if (!ran) return fail(ran.error());
  if (ran->code != 0) {
    return fail(
        plain("This file could not be read to the end; it may be damaged.", last_lines(ran->err)));
  }
  // Reached only after a complete run, so a failure leaves the facts as they were.
  facts.loudness = parse_lufs(ran->err);
  facts.true_peak = parse_true_peak(ran->err);
  facts.black = parse_black(ran->err);
  return {};
}

Result<Changes> read_changes(const Tools& tools, const fs::path& file, const Json& video_stream,
                             const Cancel& cancel,
                             const std::function<void(double seconds)>& progress) {
  Changes changes;
  auto fps = probed::rate(member(video_stream, "avg_frame_rate"));
  if (!fps) fps = probed::rate(member(video_stream, "r_frame_rate"));
  // Sampling faster than the film would repeat its frames, and each repeat would look like a
  // moment without change.
  if (fps && *fps < changes.sample_fps) changes.sample_fps = *fps;
  const auto [width, height] = shown_size(video_stream);
  // The height follows the shape as shown, after any rotation: 1920 by 1080 gives 90, and 1080 by
  // 1920 gives 284. Unknown sides count as 1, so nothing is divided by zero.
  const double shown = static_cast<double>(std::max(height, 1u)) * kWidth / std::max(width, 1u);
  const long small = std::max(2L, 2 * std::lround(shown / 2));
  // One byte for each grey pixel, 160 × 90 = 14400. It must match the scale filter exactly, or
  // each piece read would drift across the frames.
  const std::size_t frame = static_cast<std::size_t>(kWidth * small);

  std::string before;
  const auto read = ovr::stream(
      tools,
      Args{"-loglevel", "error"} + input(file) +
          Args{"-map", "0:" + std::to_string(index_of(video_stream)), "-an", "-sn", "-vf",
               "fps=" + number_text(changes.sample_fps) + ",scale=" + std::to_string(kWidth) + ":" +
                   std::to_string(small) + ":flags=area,format=gray",
               "-f", "rawvideo", "pipe:1"},
      frame, cancel, [&](std::string_view now) {
        // A piece shorter than a frame cannot be compared and is left out.
        if (now.size() < frame) return;
        if (!before.empty()) {
          std::uint64_t sum = 0;
          // `char` may be signed, so without the casts a bright pixel of 200 would count as -56.
          for (std::size_t i = 0; i < frame; ++i)
            sum += std::abs(static_cast<unsigned char>(now[i]) -
                            static_cast<unsigned char>(before[i]));
          // The mean difference of a pixel, from 0 to 255. The first frame has nothing before it,
          // so 100 frames give 99 entries, and `same` gets one beside each.
          changes.diffs.push_back(static_cast<double>(sum) / static_cast<double>(frame));
          changes.same.push_back(sum == 0);
          // Told once in 50 comparisons, in seconds of film: at 10 samples a second that is every
          // 5 s. `progress` must hold a function, as it is called without a test.
          if (changes.diffs.size() % 50 == 0)
            progress(static_cast<double>(changes.diffs.size()) / changes.sample_fps);
        }
        before = now;
      });
  if (!read) return fail(read.error());
  return changes;
}

}  // namespace ovr::checks
