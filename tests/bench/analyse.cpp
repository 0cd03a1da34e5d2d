// How long the analysis of a video takes, beside ffmpeg alone on the same pictures, and how long it
// takes to match its colours:
//   bench-analyse VIDEO
// It leaves the sheet and the pictures in a folder beside the video, and prints both.
#include <sys/resource.h>

#include <chrono>
#include <cstdio>
#include <filesystem>

#include "ovr-auto/style/analyse.h"
#include "ovr-auto/style/look.h"
#include "ovr-auto/style/summary.h"
#include "ovr-core/supervisor.h"
#include "ovr-media/ffmpeg.h"
#include "ovr-media/probe.h"

using namespace ovr;
namespace fs = std::filesystem;

namespace {

double now() {
  const auto time = std::chrono::steady_clock::now().time_since_epoch();
  return std::chrono::duration<double>(time).count();
}

double grown() {  // the most memory so far, in MB
  rusage use{};
  ::getrusage(RUSAGE_SELF, &use);
  return static_cast<double>(use.ru_maxrss) / 1024;
}

}  // namespace

int main(int count, char** args) {
  if (is_supervisor(count, args)) return supervise(count, args);
  if (count != 2) return std::puts("bench-analyse VIDEO"), 2;
  const fs::path video = fs::absolute(args[1]), folder = video.string() + ".analysis";
  const Tools tools = discover();
  const auto media = probe(tools, video);
  if (!media) return std::puts(media.error().c_str()), 1;
  const style::VideoInfo info{media->fps, media->duration, media->width, media->height};
  fs::create_directories(folder);
  fs::copy_file(video, folder / style::kVideo, fs::copy_options::overwrite_existing);

  double started = now();
  Command alone = tools.command(*tools.ffmpeg);
  alone.args = Args{"-v",
                    "error",
                    "-y",
                    "-i",
                    video,
                    "-an",
                    "-filter_complex",
                    style::pics_filter(info),
                    "-f",
                    "rawvideo",
                    "-pix_fmt",
                    "gbrp",
                    "/dev/null"};
  if (const auto ran = run(alone, {}); !ran || ran->code != 0) return std::puts("ffmpeg failed"), 1;
  const double ffmpeg = now() - started, before = grown();

  started = now();
  std::string last;
  const auto report = [&](double fraction, std::string_view text) {
    if (text != last)
      std::printf("%6.2f s  %3.0f %%  %s\n", now() - started, fraction * 100,
                  std::string(text).c_str());
    last = text;
  };
  const auto sheet = style::analyse(tools, folder, info, "bench", "now", report, {});
  if (!sheet) return std::puts(sheet.error().c_str()), 1;
  const double all = now() - started;
  std::printf("%s\n%s\n", to_text(*sheet, 2).c_str(), style::summary(*sheet).c_str());
  std::printf("ffmpeg alone %.2f s, analysis %.2f s: %.2f times; grew by %.0f MB\n", ffmpeg, all,
              all / ffmpeg, grown() - before);

  std::vector<double> moments;
  for (int i = 0; i < 12; ++i) moments.push_back(info.duration * (i + 0.5) / 12);
  started = now();
  const auto grabs = style::grab_rgb(tools, video, moments, 16, 28, {});
  const double grabbed = now() - started;
  if (!grabs) return std::puts(grabs.error().c_str()), 1;
  const auto pixels = style::rgb_pixels(*grabs);
  const auto grey = style::colour_stats(pixels, {.exposure = 0.4, .saturation = -1});
  started = now();
  const auto grade = style::fit_grade(pixels, grey);
  std::printf("%zu pictures grabbed in %.3f s, a grade fitted in %.3f s: %s\n", grabs->size(),
              grabbed, now() - started, to_text(grade.to_json()).c_str());
}
