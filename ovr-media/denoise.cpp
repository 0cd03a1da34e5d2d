#include "ovr-media/denoise.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "ovr-core/log.h"
#include "ovr-core/numbers.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"

namespace ovr::denoise {
namespace {

struct Level {
  std::string_view name;
  int highpass;        // Hz
  int reduction;       // dB
  double offset;       // dB above the quiet passages
  const char* smooth;  // between neighbouring bands
};
constexpr std::array<Level, 3> kLevels = {
    {{"light", 70, 10, 0, ""}, {"medium", 70, 18, 2, ":gs=5"}, {"strong", 90, 28, 4, ":gs=5"}}};

const Level& settings_of(std::string_view name) {
  const auto level = std::ranges::find(kLevels, name, &Level::name);
  return level == kLevels.end() ? kLevels[0] : *level;
}

constexpr std::string_view kPrinted = "lavfi.astats.Overall.RMS_level=";

}  // namespace

std::vector<std::string> levels() {
  std::vector<std::string> names;
  for (const auto& level : kLevels) names.emplace_back(level.name);
  return names;
}

bool is_level(std::string_view text) {
  return std::ranges::find(kLevels, text, &Level::name) != kLevels.end();
}

Result<std::string> check_level(std::string_view text) {
  if (!is_level(text)) return fail("Choose light, medium or strong.");
  return std::string(text);
}

std::optional<double> quiet_level(std::vector<double> levels) {
  std::erase_if(levels, [](double level) { return !std::isfinite(level) || level <= -120; });
  if (levels.size() <= 3) return std::nullopt;
  std::ranges::sort(levels);
  return levels[levels.size() / 10];
}

Result<std::optional<double>> measure(const Tools& tools, const std::filesystem::path& media,
                                      std::string_view level, double seconds, const Bar& bar,
                                      const Cancel& cancel) {
  if (!tools.ffmpeg) return fail(kNoVideoTools);
  Command command = tools.command(*tools.ffmpeg);
  const std::string graph =
      "aresample=48000,highpass=f=" + std::to_string(settings_of(level).highpass) +
      ",asetnsamples=n=2400:p=0,astats=metadata=1:reset=1:measure_overall=RMS_level:"
      "measure_perchannel=none,ametadata=mode=print:key=lavfi.astats.Overall.RMS_level:file=-";
  command.args = Args{"-hide_banner", "-nostdin", "-loglevel", "error", "-nostats"} + input(media) +
                 Args{"-map", "0:a:0", "-vn", "-sn", "-dn", "-af", graph, "-f", "null", "-"};
  std::vector<double> levels;
  double reported = 0;
  const auto output = run(command, cancel, [&](Stream stream, std::string_view line) {
    if (stream != Stream::Out) return;
    line = trim(line);
    if (line.starts_with(kPrinted)) {
      levels.push_back(read_number(trim(line.substr(kPrinted.size())))
                           .value_or(-std::numeric_limits<double>::infinity()));
    }
    const auto at = line.find("pts_time:");
    if (at == std::string_view::npos || seconds <= 0) return;
    const double fraction =
        std::clamp(read_number(trim(line.substr(at + 9))).value_or(0) / seconds, 0.0, 1.0);
    if (fraction < reported + 0.04) return;
    reported = fraction;
    bar.at(fraction);
  });
  if (!output) return fail(output.error());
  if (output->code != 0) {
    const std::string_view text = trim(output->err);
    note("clean: measuring failed: " + std::string(text.substr(text.rfind('\n') + 1)));
    return std::nullopt;
  }
  return quiet_level(std::move(levels));
}

std::string filter_for(std::string_view name, std::optional<double> quiet) {
  const Level& level = settings_of(name);
  const double floor = std::clamp(quiet.value_or(-50) + level.offset, -80.0, -25.0);
  return "highpass=f=" + std::to_string(level.highpass) +
         ",afftdn=nr=" + std::to_string(level.reduction) +
         ":nf=" + std::to_string(std::lround(floor)) + level.smooth;
}

std::string chain_for(std::string_view level, std::optional<double> quiet) {
  // The filter is 1200 samples late.
  return "aresample=48000,apad=pad_len=1200," + filter_for(level, quiet) +
         ",atrim=start_sample=1200,asetpts=PTS-1200/48000/TB";
}

}  // namespace ovr::denoise
