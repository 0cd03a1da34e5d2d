/*
 * Sorts the words behind a command into options with a value, flags and plain words, and turns
 * typed times and paths into values. read_args learns from its caller which names take a value,
 * and opt and has_flag look up what it stored. A word that it does not know is kept and not
 * refused, so judging it is left to the caller.
 */
#include "app/cli/args.h"

#include <algorithm>
#include <filesystem>

#include "ovr-core/numbers.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"

namespace ovr::cli {

std::optional<std::string> Args::opt(std::string_view name) const {
  std::optional<std::string> last;
  for (const auto& [key, value] : options) {
    if (key == name) last = value;
  }
  return last;
}

bool Args::has_flag(std::string_view name) const {
  return std::ranges::find(flags, name) != flags.end();
}

Result<Args> read_args(std::span<const std::string> given,
                       std::span<const std::string_view> with_value, bool verbatim) {
  const auto takes_value = [&](std::string_view name) {
    return std::ranges::find(with_value, name) != with_value.end();
  };
  Args args;
  bool only_words = false;
  for (std::size_t i = 0; i < given.size(); ++i) {
    const std::string& one = given[i];
    const auto equals = one.find('=');
    if (only_words) {
      args.words.push_back(one);
    } else if (one == "-h" || one == "--help") {
      args.help = true;
    } else if (one == "--json") {
      args.json = true;
    } else if (one == "--agent") {
      args.agent = true;
    } else if (verbatim) {
      // With `--json c-1 lint --json` the first --json sets the field, and the second stays a word
      // for the command.
      only_words = true;
      args.words.push_back(one);
    } else if (one == "--") {
      only_words = true;
    } else if (equals != std::string::npos && takes_value(one.substr(0, equals))) {
      // The first equals sign splits, so a value may hold others: "--out=a=b.mp4" gives "a=b.mp4".
      args.options.emplace_back(one.substr(0, equals), one.substr(equals + 1));
    } else if (takes_value(one)) {
      if (i + 1 == given.size()) return fail(one + " needs a value.");
      // The next word is taken whatever it looks like, and ++i keeps the loop from reading it
      // again.
      args.options.emplace_back(one, given[++i]);
    } else if (one.starts_with("--") && one.size() > 2) {
      args.flags.push_back(one);
    } else {
      args.words.push_back(one);
    }
  }
  return args;
}

std::optional<double> seconds_of(std::string_view text) {
  if (text.starts_with('+')) text.remove_prefix(1);
  return read_number(text);
}

std::optional<std::vector<double>> times_of(std::string_view text) {
  std::vector<double> times;
  for (const auto piece : split(text, ',')) {
    // Empty pieces are skipped: "1,,4," gives 1 and 4, while "," leaves no time at all and gives
    // nothing.
    if (trim(piece).empty()) continue;
    const auto time = seconds_of(trim(piece));
    if (!time) return std::nullopt;
    times.push_back(*time);
  }
  if (times.empty()) return std::nullopt;
  return times;
}

std::string absolute(const std::string& path) {
  std::error_code error;
  std::filesystem::path full = std::filesystem::absolute(path, error);
  if (error) full = path;
  // canonical fails for a path that does not exist, such as a film still to be rendered. The
  // absolute path then stands, with any ".." left in it.
  const auto real = std::filesystem::canonical(full, error);
  return (error ? full : real).string();
}

}  // namespace ovr::cli
