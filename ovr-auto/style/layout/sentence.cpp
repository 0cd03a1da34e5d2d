#include <algorithm>
#include <cmath>

#include "ovr-auto/style/layout.h"
#include "ovr-auto/style/layout/regions.h"
#include "ovr-auto/style/numbers.h"
#include "ovr-core/json.h"
#include "ovr-core/numbers.h"

namespace ovr::layout {
namespace {

using style::number_in;

constexpr std::size_t kMostParts = 4;  // nobody builds more than these after a sentence

bool is_hex(const std::string& colour) {
  return colour.size() == 7 && colour[0] == '#' &&
         colour.find_first_not_of("0123456789ABCDEFabcdef", 1) == std::string::npos;
}

std::string phrase(const Json& region) {
  const std::string share =
      number_text(std::round(number_in(region, "share").value_or(0) * 100), 0) + " %";
  if (!is_flat(region)) {
    const bool round = flag(object_in(region, "corners"), "rounded");
    const char* const what = round                   ? "a rounded card"
                             : flag(region, "inset") ? "a card"
                                                     : "footage";
    return what + (" with footage on " + share);
  }
  std::string colours;
  for (const Json& colour : list_in(region, "colours")) {
    const std::string text = s(colour, "hex");
    if (is_hex(text)) colours += (colours.empty() ? "" : ", ") + text;
  }
  std::string text = "a flat panel on " + share + " of the frame (" + colours + ")";
  if (const auto every = number_in(object_in(region, "changes"), "every")) {
    text += " changing about every " + number_text(*every, 1) + " s";
  }
  return text;
}

}  // namespace

std::optional<std::string> sentence(const Json& layout) {
  const Json* longest = nullptr;
  double most = 0;
  for (const Json& segment : list_in(layout, "segments")) {
    const Json& regions = list_in(segment, "regions");
    const auto start = number_in(segment, "start"), end = number_in(segment, "end");
    if (!start || !end || regions.size() < 2 || regions.size() > kMostParts) continue;
    if (std::ranges::none_of(regions, is_flat)) continue;
    if (longest && *end - *start < most) continue;
    longest = &segment;
    most = *end - *start;
  }
  if (!longest) return {};
  std::string phrases;
  for (const Json& region : list_in(*longest, "regions")) {
    phrases += (phrases.empty() ? "" : ", ") + phrase(region);
  }
  return "Layout from " + to_text((*longest)["start"]) + " to " + to_text((*longest)["end"]) +
         " s: " + phrases + ".";
}

}  // namespace ovr::layout
