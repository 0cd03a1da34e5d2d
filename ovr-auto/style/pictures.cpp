#include "ovr-auto/style/pictures.h"

#include <algorithm>
#include <cstdio>
#include <map>
#include <system_error>

#include "ovr-auto/stream.h"
#include "ovr-core/files.h"
#include "ovr-core/helpers.h"
#include "ovr-core/log.h"

namespace fs = std::filesystem;

namespace ovr::style {
namespace {

constexpr std::size_t kOnASheet = 12;

bool is_upright(const VideoInfo& info) { return info.height >= info.width; }

// Lets only these frames pass. ffmpeg takes sums of at most 100 terms, and of so many sums.
std::string select(std::span<const int> frames) {
  constexpr std::size_t kTerms = 50;
  std::string sums;
  for (std::size_t i = 0; i < frames.size(); ++i) {
    if (i % kTerms == 0) sums += i == 0 ? "(" : ")+(";
    if (i % kTerms != 0) sums += "+";
    sums += "eq(n\\," + std::to_string(frames[i]) + ")";
  }
  return "select=" + sums + "),";
}

// Writes pictures of a video whose names are counted: "%d" in `name` stands for the number.
Result<void> write_pictures(const Tools& tools, const fs::path& video, const std::string& filter,
                            const fs::path& folder, const std::string& name, const Cancel& cancel) {
  std::string pattern;  // in a folder's name a "%" stands for itself
  for (const char c : folder.string()) pattern += c == '%' ? "%%" : std::string(1, c);
  const Args args = Args{"-loglevel", "error"} + input(video) +
                    Args{"-an",  "-vf", filter, "-fps_mode",         "passthrough",
                         "-q:v", "4",   "-y",   pattern + "/" + name};
  const auto written = stream(tools, args, 65536, cancel, [](std::string_view) {});
  if (!written) return fail(written.error());
  return {};
}

}  // namespace

Result<void> write_frames(const Tools& tools, const fs::path& video, const VideoInfo& info,
                          std::span<const KeyFrame> frames, const fs::path& folder,
                          const Cancel& cancel) {
  if (frames.empty()) return {};
  std::map<int, std::vector<std::string>> names;  // by frame; several may want the same
  for (const KeyFrame& one : frames) names[one.frame].push_back(one.name);
  std::vector<int> numbers;
  for (const auto& [number, _] : names) numbers.push_back(number);

  std::error_code error;
  const Unfinished work{folder / ".k"};
  if (!fs::create_directory(work.path, error)) {
    return fail(plain("Could not save the key frames.", error));
  }
  const std::string filter = rate_filter(info.fps) + select(numbers) +
                             (is_upright(info) ? "scale=-2:720" : "scale=720:-2");
  const auto written = write_pictures(tools, video, filter, work.path, "k-%04d.jpg", cancel);
  if (!written) return written;
  int count = 0;
  for (const auto& [_, same] : names) {
    char picture[24];
    std::snprintf(picture, sizeof picture, "k-%04d.jpg", ++count);
    for (const std::string& name : same) {
      fs::copy_file(work.path / picture, folder / (name + ".jpg"), error);
    }
  }
  return {};
}

Result<std::vector<ContactSheet>> write_contact(const Tools& tools, const fs::path& video,
                                                const VideoInfo& info, int count,
                                                const fs::path& folder, const Cancel& cancel) {
  const double fps = analysed_fps(info.fps);
  const int pictures = count / fps > 90 ? 2 * kOnASheet : kOnASheet;
  std::vector<int> numbers;
  std::vector<ContactSheet> sheets;
  for (int i = 0; i < pictures; ++i) {
    const int number = std::min(static_cast<int>((i + 0.5) * count / pictures), count - 1);
    numbers.push_back(number);
    if (i % kOnASheet == 0) sheets.push_back({"sheet-" + std::to_string(sheets.size() + 1), {}});
    sheets.back().times.push_back(rounded(number / fps, 2));
  }
  const std::string filter = rate_filter(info.fps) + select(numbers) +
                             (is_upright(info) ? "scale=180:-2,tile=4x3" : "scale=-2:180,tile=3x4");
  const auto written = write_pictures(tools, video, filter, folder, "sheet-%d.jpg", cancel);
  if (!written) return fail(written.error());
  std::erase_if(sheets,
                [&](const auto& sheet) { return !is_file(folder / (sheet.name + ".jpg")); });
  return sheets;
}

}  // namespace ovr::style
