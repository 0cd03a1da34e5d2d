#include "ovr-auto/style/summary.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <set>
#include <string_view>
#include <vector>

#include "ovr-auto/style/layout.h"
#include "ovr-auto/style/numbers.h"
#include "ovr-core/json.h"
#include "ovr-core/numbers.h"

namespace ovr::style {
namespace {

std::string whole(double value) { return number_text(std::round(value), 0); }
std::string percent(double share) { return whole(share * 100) + " %"; }

std::string counted(std::size_t count, const std::string& thing) {
  return std::to_string(count) + " " + thing + (count == 1 ? "" : "s");
}

std::string joined(const auto& texts, std::string_view between) {
  std::string all;
  for (const std::string& text : texts) {
    if (!all.empty()) all += between;
    all += text;
  }
  return all;
}

std::string shots(const Json& pace) {
  const Json* count = member(pace, "shots");
  if (!count || !count->is_number_integer() || *count <= 0) return "";
  const std::string mean = number_text(number_in(pace, "meanShot").value_or(0), 1) + " s";
  if (*count == 1) return "one shot of " + mean + ", no cuts found";
  return to_text(*count) + " shots, " + mean + " each on average";
}

std::string trend(const Json& pace) {
  const Json& cuts = list_in(pace, "cutsPer5s");
  if (cuts.size() < 4) return "";
  const std::size_t half = cuts.size() / 2;
  const auto mean = [&](std::size_t from, std::size_t to) {
    double sum = 0;
    for (std::size_t i = from; i < to; ++i) sum += cuts[i].is_number() ? cuts[i].get<double>() : 0;
    return sum / static_cast<double>(to - from);
  };
  const double before = mean(0, half), after = mean(half, cuts.size());
  if (after > 1.4 * before + 0.3) return "cuts get faster later on";
  if (before > 1.4 * after + 0.3) return "cuts get slower later on";
  return "";
}

std::string transitions(const Json& pace) {
  const Json& all = list_in(pace, "transitions");
  if (all.empty()) return "";
  std::set<std::string> kinds;
  for (const Json& one : all) {
    const Json* kind = member(one, "kind");
    if (kind && kind->is_string()) kinds.insert(kind->get<std::string>());
  }
  return counted(all.size(), "transition") + " (" + joined(kinds, ", ") + ")";
}

std::string punches(const Json& motion) {
  const double share = number_in(motion, "punchInShare").value_or(0);
  return share < 0.15 ? "" : "zooms in or out on about " + percent(share) + " of cuts";
}

std::string slow_zooms(const Json& motion) {
  const Json& zooms = list_in(motion, "zooms");
  return zooms.empty() ? "" : counted(zooms.size(), "slow zoom");
}

std::string captions(const Json& found) {
  if (!flag(found, "present")) return "no burned-in captions found";
  const double y = number_in(found, "y").value_or(0);
  const std::string place = y < 0.35 ? "high" : y < 0.6 ? "in the middle" : "low";
  std::string text = "captions " + place + " (about " + percent(y) + " down)";
  const double seconds = number_in(found, "medianOnScreen").value_or(0);
  if (seconds > 0) text += ", a new caption about every " + number_text(seconds, 1) + " s";
  return text;
}

std::string colours(const Json& colour) {
  if (flag(colour, "mono")) return "black and white";
  if (!member(colour, "chroma")) return "";
  std::vector<std::string> words;
  const double warmth = number_in(colour, "warmth").value_or(0);
  const double contrast = number_in(colour, "contrast").value_or(0);
  const double chroma = number_in(colour, "chroma").value_or(0);
  if (warmth > 0.08) words.push_back("warm");
  if (warmth < -0.03) words.push_back("cool");
  if (contrast > 0.7) words.push_back("contrasty");
  if (contrast < 0.45) words.push_back("soft");
  if (chroma > 0.2) words.push_back("saturated");
  if (chroma < 0.1) words.push_back("muted");
  return words.empty() ? "" : joined(words, ", ") + " colours";
}

std::string beat(const Json& sound) {
  if (!flag(sound, "music")) return "";
  std::string text = "steady beat at about " + whole(number_in(sound, "bpm").value_or(0)) + " BPM";
  if (number_in(sound, "cutsFollowBeat").value_or(0) < 0.3) return text;
  const double offset = number_in(sound, "cutBeatOffset").value_or(0);
  if (std::abs(offset) <= 0.05) return text + ", many cuts land on the beat";
  return text + ", many cuts land " + number_text(std::abs(offset), 2) +
         (offset < 0 ? " s before the beat" : " s after the beat");
}

std::string titles(const Json& all) {
  if (all.empty()) return "";
  if (all.size() == 1 && number_in(all[0], "start").value_or(1) < 0.5) {
    return "a title card at the start";
  }
  return counted(all.size(), "title card");
}

}  // namespace

std::string summary(const Json& sheet) {
  const Json& pace = object_in(sheet, "pace");
  const Json& motion = object_in(sheet, "motion");
  std::vector<std::string> phrases{
      shots(pace),
      trend(pace),
      transitions(pace),
      punches(motion),
      slow_zooms(motion),
      captions(object_in(sheet, "captions")),
      colours(object_in(sheet, "colour")),
      beat(object_in(sheet, "sound")),
      titles(list_in(sheet, "titles")),
  };
  std::erase(phrases, "");
  std::string text = joined(phrases, " · ") + ".";
  if (text[0] >= 'a' && text[0] <= 'z') text[0] = static_cast<char>(text[0] - 'a' + 'A');
  const Json* layout = member(sheet, "layout");
  const auto sentence = layout ? layout::sentence(*layout) : std::nullopt;
  return sentence ? text + " " + *sentence : text;
}

}  // namespace ovr::style
