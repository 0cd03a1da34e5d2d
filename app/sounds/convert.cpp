/*
 * Makes an MP3 of the first sound stream in a file with ffmpeg and measures what came out. The
 * source is probed twice, once for its general facts and once for its sample rate, and the answers
 * decide which settings are added to a fixed base. The conversion itself runs inside make_file,
 * which gets it as a callback and is given the log text through a second one.
 */
#include "app/sounds/convert.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "ovr-core/numbers.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-media/ffmpeg.h"
#include "ovr-media/make_file.h"
#include "ovr-media/probe.h"

namespace fs = std::filesystem;

namespace ovr::sounds {
namespace {

// A source with one of these rates keeps it; for the others convert_sound asks ffmpeg to resample.
constexpr std::array kRates = {8000, 11025, 12000, 16000, 22050, 24000, 32000, 44100, 48000};

// Samples a second of the first sound stream; 0 when nobody tells.
int rate_of(const Tools& tools, const fs::path& file) {
  // Needs tools.ffprobe to be set, which convert_sound checks before it calls this.
  Command command = tools.command(*tools.ffprobe);
  command.add({"-v", "error"});
  for (const auto& word : input(file)) command.arg(word);
  command.add({"-select_streams", "a:0", "-show_entries", "stream=sample_rate", "-of", "csv=p=0"});
  const auto told = quick(command);
  return told ? read_whole<int>(trim(*told)).value_or(0) : 0;
}

}  // namespace

Result<double> convert_sound(const Tools& tools, const fs::path& source, const fs::path& target,
                             const Cancel& cancel) {
  if (!tools.ffmpeg || !tools.ffprobe) return fail(kNoVideoTools);
  const auto info = probe_info(tools, source);
  if (!info) return fail(info.error());
  if (!info->media.has_audio) return fail("no sound in this file");
  const int rate = rate_of(tools, source);
  // Takes the same stream that rate_of asks about, without pictures or the source's tags.
  Args settings = {"-vn",  "-map",       "0:a:0", "-map_metadata", "-1",
                   "-c:a", "libmp3lame", "-b:a",  "128k"};
  if (info->channels > 2) settings = settings + Args{"-ac", "2"};
  if (std::ranges::find(kRates, rate) == kRates.end()) {
    // A source at 96000 becomes 48000, while one at 37800 or with an unknown rate of 0 becomes
    // 44100.
    settings = settings + Args{"-ar", rate > 48000 ? "48000" : "44100"};
  }
  std::string detail;
  // Each run leaves its messages in `detail`, which has to outlive make_file because both
  // callbacks hold it by reference.
  const auto attempt = [&](const fs::path& temporary) {
    return run_ffmpeg(tools, input(source) + settings + Args{temporary.string()}, 0, {}, cancel,
                      detail);
  };
  constexpr const char* failed = "This file could not be read as a sound.";
  const auto made = make_file({.target = target,
                               .attempts = {attempt},
                               .failed = failed,
                               .not_saved = failed,
                               // A changed source always makes it anew.
                               .is_fresh = [](const fs::path&) { return false; },
                               .detail = [&] { return detail; }},
                              cancel);
  if (!made) return fail(made.error());
  // The length is that of the finished MP3, not of the source, rounded to milliseconds: 1.23456
  // becomes 1.235.
  const auto finished = probe_info(tools, target);
  if (!finished) return fail(finished.error());
  return std::round(finished->media.duration * 1000) / 1000;
}

}  // namespace ovr::sounds
