#include "ovr-auto/style/pictures.h"

#include <algorithm>
#include <cstdio>
#include <map>
#include <system_error>

#include "ovr-auto/stream.h"
#include "ovr-core/files.h"
#include "ovr-core/log.h"
#include "ovr-core/numbers.h"
#include "ovr-core/result.h"

namespace fs = std::filesystem;

namespace ovr::style {
namespace {

constexpr int kOnASheet = 12;

// Lets only these frames pass. ffmpeg takes sums of at most 100 terms, and sums of such sums.
std::string select(std::span<const int> frames) {
  constexpr std::size_t kTerms = 50;
  std::string text = "select=(";
  for (std::size_t i = 0; i < frames.size(); ++i) {
    if (i > 0) text += i % kTerms == 0 ? ")+(" : "+";
    text += "eq(n\\," + std::to_string(frames[i]) + ")";
  }
  return text + ")";
}

// Where ffmpeg writes counted pictures: in a folder's name a "%" stands for itself.
std::string pattern(const fs::path& folder, std::string_view name) {
  std::string text;
  for (const char c : folder.string()) text += c == '%' ? "%%" : std::string(1, c);
  return text + "/" + std::string(name);
}

std::string counted(int number, const char* extension) {
  char name[24];
  std::snprintf(name, sizeof name, "%04d.%s", number, extension);
  return name;
}

Result<void> run_silently(const Tools& tools, const Args& args, const Cancel& cancel) {
  const auto ran =
      stream(tools, Args{"-loglevel", "error", "-y"} + args, 65536, cancel, [](auto) {});
  if (!ran) return fail(ran.error());
  return {};
}

}  // namespace

Result<std::vector<ContactSheet>> write_pictures(const Tools& tools, const fs::path& video,
                                                 const VideoInfo& info, int frames,
                                                 std::span<const KeyFrame> key_frames,
                                                 const fs::path& folder, const Report& report,
                                                 const Cancel& cancel) {
  const bool upright = info.height >= info.width;
  const double fps = analysed_fps(info.fps);

  std::vector<int> moments;
  std::vector<ContactSheet> sheets;
  const int count = frames / fps > 90 ? 2 * kOnASheet : kOnASheet;
  for (int i = 0; i < count; ++i) {
    moments.push_back(std::min(static_cast<int>((i + 0.5) * frames / count), frames - 1));
    if (i % kOnASheet == 0) sheets.push_back({"sheet-" + std::to_string(sheets.size() + 1), {}});
    sheets.back().times.push_back(rounded(moments.back() / fps, 2));
  }
  std::map<int, std::vector<std::string>> names;  // several may want the same frame
  for (const KeyFrame& one : key_frames) names[one.frame].push_back(one.name);
  std::vector<int> numbers;
  for (const auto& [number, _] : names) numbers.push_back(number);

  // All frames come from one run, since reading the video is what takes time.
  report(0.82, "Saving key frames…");
  std::error_code error;
  const Unfinished work{folder / ".k"};
  if (!fs::create_directory(work.path, error)) {
    return fail(plain("Could not save the key frames.", error));
  }
  const std::string filter =
      "[0:v]" + rate_filter(info.fps) + "split=2[a][b];[a]" + select(numbers) +
      (upright ? ",scale=-2:720[key];[b]" : ",scale=720:-2[key];[b]") + select(moments) +
      (upright ? ",scale=180:-2[small]" : ",scale=-2:180[small]");
  const auto read =
      run_silently(tools,
                   input(video) + Args{"-an", "-filter_complex", filter,  //
                                       "-map", "[key]", "-fps_mode", "passthrough", "-q:v", "4",
                                       pattern(work.path, "%04d.jpg"),  //
                                       "-map", "[small]", "-fps_mode", "passthrough",
                                       pattern(work.path, "%04d.bmp")},
                   cancel);
  if (!read) return fail(read.error());
  int number = 0;
  for (const auto& [_, same] : names) {
    const fs::path picture = work.path / counted(++number, "jpg");
    for (const std::string& name : same) fs::copy_file(picture, folder / (name + ".jpg"), error);
  }

  report(0.93, "Making the contact sheets…");
  const auto tiled =
      run_silently(tools,
                   Args{"-i", pattern(work.path, "%04d.bmp"), "-vf",
                        upright ? "tile=4x3" : "tile=3x4", "-fps_mode", "passthrough", "-pix_fmt",
                        "yuvj420p", "-q:v", "4", pattern(folder, "sheet-%d.jpg")},
                   cancel);
  if (!tiled) return fail(tiled.error());
  std::erase_if(sheets,
                [&](const auto& sheet) { return !is_file(folder / (sheet.name + ".jpg")); });
  return sheets;
}

}  // namespace ovr::style
