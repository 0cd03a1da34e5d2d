#include "app/references/suggest.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "ovr-auto/autocut.h"
#include "ovr-core/json.h"
#include "ovr-core/numbers.h"

namespace ovr::references {
namespace {

using Numbers = std::vector<double>;

std::optional<double> number(const Json& object, std::string_view key) {
  const Json* found = member(object, key);
  if (!found || !found->is_number() || !std::isfinite(found->get<double>())) return std::nullopt;
  return found->get<double>();
}

std::optional<double> mean(const Numbers& values) {
  if (values.empty()) return std::nullopt;
  return std::accumulate(values.begin(), values.end(), 0.0) / static_cast<double>(values.size());
}

// One number of each part that has it.
Numbers numbers(const std::vector<Json>& parts, std::string_view key) {
  Numbers found;
  for (const auto& part : parts) {
    if (const auto value = number(part, key)) found.push_back(*value);
  }
  return found;
}

// What all sheets have under a name, such as the transitions of their "pace".
std::vector<Json> all_in(const std::vector<Json>& sheets, const char* part, const char* list) {
  std::vector<Json> all;
  for (const auto& sheet : sheets) {
    const Json& entries = list_in(object_in(sheet, part), list);
    all.insert(all.end(), entries.begin(), entries.end());
  }
  return all;
}

std::vector<Json> parts_of(const std::vector<Json>& sheets, const char* part) {
  std::vector<Json> parts;
  for (const auto& sheet : sheets) parts.push_back(object_in(sheet, part));
  return parts;
}

std::string percent(double share) { return number_text(std::round(share * 100), 0); }

Json or_null(const std::optional<double>& value) { return value ? Json(*value) : Json(); }

Json pause_settings(const std::vector<Json>& sheets, Json& why) {
  std::vector<Json> pauses;
  for (const auto& sheet : sheets) pauses.push_back(object_in(object_in(sheet, "sound"), "pauses"));
  const auto longest = mean(numbers(pauses, "p75"));
  if (!longest) return nullptr;
  const double least = rounded(std::clamp(*longest, 0.2, 2.0), 2);
  const bool tight = mean(numbers(pauses, "median")).value_or(1) < 0.25;
  why.push_back("Auto cut: pauses longer than " + number_text(least) +
                " s are removed, as in the reference" +
                (tight ? "; the cutting is tight, so little room is left around words." : "."));
  return {{"mode", "pauses"},
          {"minPause", least},
          {"padBefore", tight ? 0.05 : 0.12},
          {"padAfter", tight ? 0.08 : 0.18},
          {"minClip", 0.15},
          {"sensitivity", autocut::Options().sensitivity}};
}

// How large a caption style sets its text, from the table that the page uses: one style a line.
std::optional<double> caption_look_size(const std::string& text, const std::string& style) {
  const auto start = text.find("export const CAPTION_LOOK");
  if (start == std::string::npos) return std::nullopt;
  const std::string_view block =
      std::string_view(text).substr(start, text.find("\n};", start) - start);
  for (const std::string& name : {"\"" + style + "\"", "\n  " + style}) {
    const std::string before = name + ": { size: ";
    const auto found = block.find(before);
    if (found == std::string_view::npos) continue;
    const auto size = block.substr(found + before.size());
    return read_number(size.substr(0, size.find_first_not_of("0123456789.")));
  }
  return std::nullopt;
}

// The style's own size times this gives text of that height, a share of the frame's.
std::optional<double> caption_size(double height, const Json& project,
                                   const std::optional<std::string>& looks) {
  const std::string style = s(object_in(project, "captions"), "style");
  const auto base =
      looks ? caption_look_size(*looks, style.empty() ? "bold-pop" : style) : std::nullopt;
  const Json& canvas = object_in(project, "canvas");
  const double w = number(canvas, "width").value_or(1080),
               h = number(canvas, "height").value_or(1920);
  // What is measured is the height of capitals, about three quarters of the size of a font.
  const double own = base ? std::min(w, h) * 0.75 * *base : 0;
  if (!(own > 0)) return std::nullopt;
  return rounded(std::clamp(height * h / own, 0.5, 2.0), 2);
}

Json captions(const std::vector<Json>& sheets, const Json& project,
              const std::optional<std::string>& looks, Json& why) {
  std::vector<Json> found = parts_of(sheets, "captions");
  std::erase_if(found, [](const Json& one) { return !flag(one, "present"); });
  if (found.empty()) return nullptr;
  const double y = rounded(mean(numbers(found, "y")).value_or(0.66), 2);
  const auto height = mean(numbers(found, "height"));
  Numbers on_screen = numbers(found, "medianOnScreen");
  std::erase_if(on_screen, [](double seconds) { return seconds <= 0; });
  std::optional<double> words = mean(on_screen);
  constexpr double words_a_second = 3;
  if (words) words = std::clamp(std::round(*words * words_a_second), 1.0, 6.0);

  std::string sentence = "Captions: placed " + percent(y) + " % down the frame";
  if (words) {
    sentence += ", about " + number_text(*words, 0) + (*words == 1 ? " word" : " words") +
                " at a time (estimated from how long each caption stays)";
  }
  why.push_back(sentence + ".");
  return {{"y", y},
          {"maxWords", words ? Json(static_cast<int>(*words)) : Json()},
          {"size", height ? or_null(caption_size(*height, project, looks)) : Json()},
          {"height", height ? Json(rounded(*height, 3)) : Json()}};
}

// The app's transition that is nearest to a measured one.
std::string_view nearest(const std::string& kind, const std::string& direction) {
  if (kind == "fade") return "blur";
  if (direction == "right") return "whip-right";
  if (kind == "whip" || kind == "slide") return "whip-left";
  if (kind == "zoom") return "zoom-in";
  if (kind == "flash") return "flash";
  return "";
}

Json transitions(const std::vector<Json>& sheets, Json& why) {
  Json names = Json::array();
  std::string told;
  for (const auto& one : all_in(sheets, "pace", "transitions")) {
    const auto name = nearest(s(one, "kind"), s(one, "dir"));
    if (name.empty() || std::ranges::find(names, Json(name)) != names.end()) continue;
    names.push_back(name);
    told += (told.empty() ? "" : ", ") + std::string(name);
  }
  if (!names.empty()) {
    why.push_back("Transitions: " + told + " (the closest ones the app has; a fade becomes blur).");
  }
  return names;
}

// How much closer every other clip has to be, when the videos jump at enough of their cuts.
std::optional<double> punch(const std::vector<Json>& sheets, Json& why) {
  // A video without such cuts says nothing against those that have them.
  Numbers shares = numbers(parts_of(sheets, "motion"), "punchInShare");
  std::erase_if(shares, [](double one) { return one <= 0; });
  const double share = mean(shares).value_or(0);
  Numbers jumps = numbers(all_in(sheets, "pace", "cuts"), "punch");
  std::erase_if(jumps, [](double jump) { return jump <= 0; });
  if (share < 0.25 || jumps.empty()) return std::nullopt;
  for (double& jump : jumps) jump = std::max(jump, 1 / jump);
  std::ranges::sort(jumps);
  const double scale = rounded(std::clamp(jumps[jumps.size() / 2], 1.1, 1.5), 2);
  why.push_back("Zoom: about " + percent(share) +
                " % of the cuts jump closer or back; every other clip at " + number_text(scale) +
                "× copies that.");
  return scale;
}

}  // namespace

Json suggest(const std::vector<Json>& sheets, const Json& project,
             const std::optional<std::string>& looks) {
  Json why = Json::array(), effects = Json::array();
  Json answer = {{"autocut", pause_settings(sheets, why)},
                 {"captions", captions(sheets, project, looks, why)},
                 {"transitions", transitions(sheets, why)},
                 {"punch", nullptr}};
  const Numbers zooms = numbers(all_in(sheets, "motion", "zooms"), "scale");
  const auto any = [&](auto test) { return std::ranges::any_of(zooms, test); };
  if (any([](double scale) { return scale > 1; })) effects.push_back("slow-zoom-in");
  if (any([](double scale) { return scale < 1; })) effects.push_back("slow-zoom-out");
  if (const auto scale = punch(sheets, why)) {
    effects.push_back("punch-in");
    answer["punch"] = {{"scale", *scale}, {"every", 2}};
  }
  answer["effects"] = std::move(effects);
  answer["why"] = std::move(why);
  return answer;
}

}  // namespace ovr::references
