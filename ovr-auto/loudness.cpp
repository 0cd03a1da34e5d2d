#include "ovr-auto/loudness.h"

#include "ovr-core/helpers.h"

namespace ovr {

std::optional<double> parse_lufs(std::string_view text) {
  const auto at = text.rfind("Integrated loudness:");
  if (at == std::string_view::npos) return std::nullopt;
  for (std::string_view line : split(text.substr(at), '\n')) {
    line = trim(line);
    if (!line.starts_with("I:")) continue;
    line = trim(line.substr(2));
    const auto lufs = read_number(line.substr(0, line.find_first_of(" \t")));
    return lufs && *lufs > -70 ? lufs : std::nullopt;  // -70 stands for silence
  }
  return std::nullopt;
}

}  // namespace ovr
