#include "ovr-auto/loudness.h"

#include "ovr-core/numbers.h"
#include "ovr-core/text.h"

namespace ovr {
namespace {

// The number behind `key` in the last part of the summary with that heading.
std::optional<double> summary(std::string_view text, std::string_view heading,
                              std::string_view key) {
  const auto at = text.rfind(heading);
  if (at == std::string_view::npos) return std::nullopt;
  for (std::string_view line : split(text.substr(at), '\n')) {
    line = trim(line);
    if (!line.starts_with(key)) continue;
    line = trim(line.substr(key.size()));
    return read_number(line.substr(0, line.find_first_of(" \t")));
  }
  return std::nullopt;
}

}  // namespace

std::optional<double> parse_lufs(std::string_view text) {
  const auto lufs = summary(text, "Integrated loudness:", "I:");
  return lufs && *lufs > -70 ? lufs : std::nullopt;  // -70 stands for silence
}

std::optional<double> parse_true_peak(std::string_view text) {
  return summary(text, "True peak:", "Peak:");
}

}  // namespace ovr
