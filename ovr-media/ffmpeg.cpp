#include "ovr-media/ffmpeg.h"

#include <algorithm>
#include <array>
#include <memory>
#include <mutex>

#include "ovr-core/names.h"
#include "ovr-core/numbers.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"

namespace ovr {
namespace {

constexpr double kStep = 0.005;  // the smallest step of a bar that is reported

std::optional<double> clock(std::string_view text) {
  text = trim(text);
  text = text.substr(0, text.find_first_of(" \t"));
  double seconds = 0;
  int parts = 0;
  for (;;) {
    const auto colon = text.find(':');
    const auto part = read_number(text.substr(0, colon));
    if (!part || *part < 0 || text.starts_with('-') || ++parts > 3) return std::nullopt;
    seconds = seconds * 60 + *part;
    if (colon == std::string_view::npos) return seconds;
    text.remove_prefix(colon + 1);
  }
}

// Whether ffmpeg would take a name for those of many pictures, as "a%03d.png" and "a%*.png".
bool names_many(std::string_view path) {
  for (auto at = path.find('%'); at != std::string_view::npos; at = path.find('%', at + 1)) {
    const auto sign = path.find_first_not_of("0123456789", at + 1);
    if (sign != std::string_view::npos && std::string_view("d*?[]{}").contains(path[sign])) {
      return true;
    }
  }
  return false;
}

}  // namespace

const char* const kStereo = "aformat=channel_layouts=mono|stereo,pan=stereo|FL=FL+FC|FR=FR+FC";
const char* const kNoVideoTools =
    "Video tools are not installed on this computer. Install the package ffmpeg.";

Args operator+(Args a, const Args& b) {
  a.insert(a.end(), b.begin(), b.end());
  return a;
}

Args input(const std::filesystem::path& file) {
  static constexpr std::array<std::string_view, 7> pictures = {"jpg", "jpeg", "png", "webp",
                                                               "bmp", "tif",  "tiff"};
  Args args{"-protocol_whitelist", "file,crypto,data"};
  const std::string path = file.string();
  // Then the ending has to tell the kind of the picture, which some do not.
  if (names_many(path) && std::ranges::find(pictures, extension_of(file)) != pictures.end()) {
    args = args + Args{"-f", "image2", "-pattern_type", "none"};
  }
  return args + Args{"-i", path};
}

std::optional<double> parse_ffmpeg_time(std::string_view line) {
  line = trim(line);
  for (const std::string_view key : {"out_time_us=", "out_time_ms="}) {  // both in microseconds
    if (!line.starts_with(key)) continue;
    const auto value = read_number(trim(line.substr(key.size())));
    if (!value || *value < 0) return std::nullopt;
    return *value / 1e6;
  }
  if (line.starts_with("out_time=")) return clock(line.substr(9));
  const auto at = line.find("time=");
  if (at == std::string_view::npos || (at > 0 && line[at - 1] != ' ')) return std::nullopt;
  return clock(line.substr(at + 5));
}

Result<bool> run_ffmpeg(const Tools& tools, const Args& args, double seconds, const Bar& bar,
                        const Cancel& cancel, std::string& last_error) {
  if (!tools.ffmpeg) return fail(kNoVideoTools);
  Command command = tools.command(*tools.ffmpeg);
  command.args = Args{"-hide_banner", "-nostdin", "-y",        "-loglevel",
                      "error",        "-nostats", "-progress", "pipe:1"} +
                 args;
  double reported = 0;
  const auto output = run(command, cancel, [&](Stream stream, std::string_view line) {
    if (stream != Stream::Out || seconds <= 0) return;
    const auto time = parse_ffmpeg_time(line);
    if (!time) return;
    const double fraction = std::clamp(*time / seconds, 0.0, 1.0);
    if ((fraction - reported) * (bar.to - bar.from) < kStep) return;
    reported = fraction;
    bar.at(fraction);
  });
  if (!output) return fail(output.error());
  if (output->code == 0) return true;
  const std::string_view text = trim(output->err);
  const auto line = text.rfind('\n');
  last_error = trim(line == std::string_view::npos ? text : text.substr(line + 1));
  return false;
}

}  // namespace ovr
