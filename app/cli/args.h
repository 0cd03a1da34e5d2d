#pragma once
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "ovr-core/result.h"

namespace ovr::cli {

// What stands behind the command's name.
struct Args {
  std::vector<std::string> words;                            // neither options nor flags
  std::vector<std::pair<std::string, std::string>> options;  // name and value, as they came
  std::vector<std::string> flags;                            // other words that begin with --
  bool json = false, agent = false, help = false;

  // The value of the last option with one of these names.
  std::optional<std::string> opt(std::string_view name) const;
  bool has_flag(std::string_view name) const;
};

// With `verbatim`, everything from the first word on belongs to the command that it names.
// Fails for an option without its value.
Result<Args> read_args(std::span<const std::string> given,
                       std::span<const std::string_view> with_value, bool verbatim);

// Seconds as people type them.
std::optional<double> seconds_of(std::string_view text);
// "1, 2.5,4"; nothing when a piece is no number or there is none.
std::optional<std::vector<double>> times_of(std::string_view text);

// A path as typed, made absolute; links and ".." are resolved when it exists.
std::string absolute(const std::string& path);

}  // namespace ovr::cli
