#include "app/references/copy.h"

#include <algorithm>
#include <cmath>

#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/numbers.h"
#include "ovr-core/result.h"
#include "ovr-media/ffmpeg.h"
#include "ovr-media/make_file.h"
#include "ovr-media/probe.h"

namespace ovr::references {
namespace fs = std::filesystem;
namespace {

constexpr const char* kNoRoom = "There is not enough room on this computer to keep this video.";
constexpr const char* kTrimmed =
    "This video is longer than 3 minutes; the first 3 minutes are used.";
constexpr std::uintmax_t kMegabyte = 1024 * 1024;

// Square pixels first, then a short side of at most 720, always even.
constexpr const char* kSize =
    "scale=trunc(iw*sar/2)*2:trunc(ih/2)*2,setsar=1,scale='if(lte(iw,ih),min(720,iw),-2)':"
    "'if(lte(iw,ih),-2,min(720,ih))',scale=trunc(iw/2)*2:trunc(ih/2)*2,format=yuv420p";

// Whether less than so many bytes are free; a disk that does not tell has room.
bool lacks_room(const fs::path& folder, double bytes) {
  std::error_code error;
  const auto space = fs::space(folder, error);
  return !error && static_cast<double>(space.available) < bytes;
}

Result<void> encode(const Tools& tools, const Folder& folder, const fs::path& source,
                    const Media& media, const Report& report, const Cancel& cancel) {
  const double length = std::max(std::min(media.duration, kLongest), 0.1);
  const double rate = media.fps > 0 && media.fps <= 60 ? rounded(media.fps, 3) : 30;
  Args args = input(source) + Args{"-map",      "0:v:0",
                                   "-map",      "0:a:0?",
                                   "-t",        number_text(kLongest),
                                   "-vf",       kSize,
                                   "-fps_mode", "cfr",
                                   "-r",        number_text(rate),
                                   "-c:v",      "libx264",
                                   "-preset",   "veryfast",
                                   "-crf",      "23",
                                   "-g",        number_text(std::round(rate * 2)),
                                   "-c:a",      "aac",
                                   "-b:a",      "128k",
                                   "-ac",       "2",
                                   "-movflags", "+faststart"};
  if (!media.has_audio) args.push_back("-an");
  args.push_back(folder.part().string());

  double reported = 0;
  const Report percent = [&](double done, std::string_view text) {
    if (done - reported < 0.01) return;
    reported = done;
    report(0.9 * done, std::string(text) + " " + number_text(std::round(done * 100)) + " %");
  };
  std::string last_error;
  const auto ran = run_ffmpeg(tools, args, length, {percent, 0, 1, "Making the analysis copy…"},
                              cancel, last_error);
  if (ran && *ran && is_file(folder.part())) return {};
  if (!ran && (ran.error() == kCancelled || !tools.ffmpeg)) return fail(ran.error());
  if (lacks_room(folder.path, 50 * kMegabyte)) return fail(plain(kNoRoom, last_error));
  return fail(ran ? plain(kNotAVideo, last_error) : ran.error());
}

// A copy without its picture is still a good copy.
void make_thumb(const Tools& tools, const Folder& folder, double duration, const Cancel& cancel) {
  const Unfinished made(temporary_for(folder.thumb()));
  std::string ignored;
  const auto drawn = run_ffmpeg(tools,
                                Args{"-ss", number_text(duration * 0.1)} + input(folder.video()) +
                                    Args{"-frames:v", "1", "-vf", "scale=360:-2", "-q:v", "4",
                                         "-update", "1", made.path.string()},
                                0, {}, cancel, ignored);
  std::error_code error;
  if (drawn && *drawn && exists_nonempty(made.path)) fs::rename(made.path, folder.thumb(), error);
}

}  // namespace

Result<Media> check_file(const Tools& tools, const fs::path& file) {
  if (!file.is_absolute()) return fail("A file path is not valid.");
  std::error_code error;
  const auto status = fs::status(file, error);
  if (!fs::exists(status)) return fail(file_name(file) + " was not found.");
  if (!fs::is_regular_file(status)) return fail(kNotAVideo);
  const auto size = fs::file_size(file, error);
  if (!error && size > 4096 * kMegabyte) {
    return fail("This file is bigger than 4 GB. Use a shorter or smaller copy.");
  }
  auto media = probe(tools, file);
  if (!media) return fail(kNotAVideo);
  if (media->kind == "audio" || !media->has_video) {
    return fail("Za-Rerezav learns from videos. This file has no picture.");
  }
  if (media->kind != "video") {
    return fail("Za-Rerezav learns from videos. This file is a still picture.");
  }
  return media;
}

Result<Json> make_copy(const Tools& tools, const Folder& folder, const fs::path& source,
                       const Report& report, const Cancel& cancel) {
  const auto media = check_file(tools, source);
  if (!media) return fail(media.error());
  constexpr double bytes_a_second = 400'000;
  if (lacks_room(folder.path,
                 std::min(media->duration, kLongest) * bytes_a_second + 200 * kMegabyte)) {
    return fail(kNoRoom);
  }
  report(0, "Making the analysis copy…");
  const Unfinished part(folder.part());
  const auto encoded = encode(tools, folder, source, *media, report, cancel);
  if (!encoded) return fail(encoded.error());
  const auto copy = probe(tools, part.path);
  if (!copy) return fail(kNotAVideo);
  std::error_code error;
  fs::rename(part.path, folder.video(), error);
  if (error) return fail(plain("Could not save the analysis copy.", error));

  report(0.92, "Making the card picture…");
  make_thumb(tools, folder, copy->duration, cancel);
  if (cancel.is_cancelled()) return fail(kCancelled);

  constexpr double spare = 0.5;
  const bool trimmed = media->duration > kLongest + spare;
  const auto record = folder.update_info({{"duration", rounded(copy->duration, 2)},
                                          {"width", copy->width},
                                          {"height", copy->height},
                                          {"fps", copy->fps},
                                          {"sourceDuration", rounded(media->duration, 2)},
                                          {"trimmed", trimmed},
                                          {"error", nullptr}});
  if (!record) return record;
  report(1, "Ready to analyse.");
  Json answer = {{"trimmed", trimmed}, {"state", "new"}};
  for (const char* key : {"id", "name", "duration", "width", "height", "fps"}) {
    const Json* value = member(*record, key);
    answer[key] = value ? *value : Json();
  }
  if (trimmed) answer["note"] = kTrimmed;
  return answer;
}

Result<Json> noted(const Folder& folder, Result<Json> outcome) {
  if (!outcome && outcome.error() != kCancelled) {
    (void)folder.update_info({{"error", outcome.error()}});
  }
  return outcome;
}

}  // namespace ovr::references
