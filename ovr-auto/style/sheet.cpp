#include "ovr-auto/style/sheet.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "ovr-auto/style/numbers.h"
#include "ovr-core/json.h"
#include "ovr-core/numbers.h"

namespace ovr::style {
namespace {

using style::two;
Json two(const std::optional<double>& value) { return value ? Json(two(*value)) : Json(); }

void add(Json& json, const char* key, const std::optional<std::string>& text) {
  if (text) json[key] = *text;
}

Json to_json(const Sheet::Cut& cut) {
  Json json{{"t", two(cut.t)}, {"kind", "cut"}, {"sure", two(cut.sure)}};
  add(json, "where", cut.where);
  if (cut.punch) {
    json["punch"] = two(*cut.punch);
    json["punchSure"] = two(cut.punch_sure);
  }
  return json;
}

Json to_json(const Sheet::Transition& one) {
  Json json{{"t", two(one.t)}, {"end", two(one.end)}, {"kind", one.kind}, {"sure", two(one.sure)}};
  add(json, "dir", one.dir);
  add(json, "where", one.where);
  return json;
}

Json to_json(const Sheet::Zoom& zoom) {
  return {{"start", two(zoom.start)},
          {"end", two(zoom.end)},
          {"scale", two(zoom.scale)},
          {"sure", two(zoom.sure)}};
}

Json to_json(const Sheet::Title& title) {
  return {{"start", two(title.start)},
          {"end", two(title.end)},
          {"flat", true},
          {"colour", hex(title.colour)},
          {"sure", two(title.sure)}};
}

template <class T>
Json list(const std::vector<T>& all) {
  Json json = Json::array();
  for (const T& one : all) json.push_back(to_json(one));
  return json;
}

Json to_json(const Sheet::Pace& pace) {
  const auto& shots = pace.shots;
  const auto [shortest, longest] = std::ranges::minmax(shots);
  const double all = std::accumulate(shots.begin(), shots.end(), 0.0);
  return {{"shots", shots.size()},
          {"meanShot", two(all / static_cast<double>(shots.size()))},
          {"medianShot", two(median(shots))},
          {"minShot", two(shortest)},
          {"maxShot", two(longest)},
          {"firstCut", two(pace.first_cut)},
          {"cutsPer5s", pace.cuts_per_5s},
          {"cuts", list(pace.cuts)},
          {"transitions", list(pace.transitions)}};
}

Json to_json(const Sheet::Captions& captions) {
  if (!captions.band) return {{"present", false}, {"sure", two(captions.sure)}};
  const auto& band = *captions.band;
  return {{"present", band.present},
          {"share", two(band.share)},
          {"y", two(band.y)},
          {"height", rounded(band.height, 3)},
          {"width", two(band.width)},
          {"lines", band.lines},
          {"medianOnScreen", two(band.median_on_screen)},
          {"changes", band.changes},
          {"wordsPerCaption", nullptr},
          {"sure", two(captions.sure)}};
}

Json to_json(const Sheet::Colour& colour) {
  Json json = colour.look.to_json();
  json["mono"] = colour.mono;
  json["blackShare"] = two(colour.black_share);
  json["stats"] = Json::array();
  for (const double value : colour.stats) json["stats"].push_back(rounded(value, 3));
  json["sure"] = two(colour.sure);
  return json;
}

Json to_json(const std::optional<Sheet::Sound>& sound) {
  if (!sound) return {{"present", false}};
  Json json{{"present", true},
            {"loudness", sound->loudness ? Json(rounded(*sound->loudness, 1)) : Json()},
            {"speech", sound->speech},
            {"music", sound->music.has_value()}};
  if (const auto& pauses = sound->pauses) {
    json["pauses"] = {{"count", pauses->count},
                      {"median", two(pauses->median)},
                      {"p75", two(pauses->p75)},
                      {"sure", two(pauses->sure)}};
  }
  if (const auto& music = sound->music) {
    json["bpm"] = two(music->bpm);
    json["beatPhase"] = two(music->phase);
    json["beatSure"] = two(music->sure);
    if (const auto& cuts = music->cuts) {
      json["cutsOnBeat"] = two(cuts->on_beat);
      json["cutBeatOffset"] = two(cuts->offset);
      json["cutsFollowBeat"] = two(cuts->follow);
      if (cuts->every_beats) json["cutEveryBeats"] = *cuts->every_beats;
    }
  }
  return json;
}

std::string aspect(double width, double height) {
  const double ratio = width / std::max(height, 1.0);
  for (const auto& [name, value] : {std::pair{"9:16", 9.0 / 16},
                                    {"16:9", 16.0 / 9},
                                    {"1:1", 1.0},
                                    {"4:5", 0.8},
                                    {"3:4", 0.75},
                                    {"4:3", 4.0 / 3}}) {
    if (std::abs(ratio - value) <= 0.03) return name;
  }
  return number_text(width) + ":" + number_text(height);
}

Json notes(const Sheet& sheet) {
  Json all = Json::array({"Cut detection can miss a jump cut where the framing barely changes."});
  if (sheet.captions.band) {
    all.push_back(
        "Captions: found from white text with edges; coloured or boxed caption text may be missed. "
        "Words per caption need the speech, which is not listened to in this version.");
  }
  all.push_back("Sound-effect hits and camera shake are not measured.");
  return all;
}

}  // namespace

Json to_json(const Sheet& sheet) {
  const VideoInfo& video = sheet.video;
  return {{"version", kSheetVersion},
          {"made", sheet.made},
          {"note", sheet.note},
          {"duration", two(video.duration)},
          {"analysedSeconds", two(sheet.analysed_seconds)},
          {"size", Json::array({video.width, video.height})},
          {"fps", two(video.fps)},
          {"analysedFps", two(sheet.analysed_fps)},
          {"aspect", aspect(video.width, video.height)},
          {"bars", nullptr},
          {"pace", to_json(sheet.pace)},
          {"motion", {{"zooms", list(sheet.zooms)}, {"punchInShare", two(sheet.punch_in_share)}}},
          {"captions", to_json(sheet.captions)},
          {"titles", list(sheet.titles)},
          {"layout", sheet.layout},
          {"colour", to_json(sheet.colour)},
          {"sound", to_json(sheet.sound)},
          {"notMeasured",
           {"sound-effect hits", "camera shake", "font and font style (serif, italic)",
            "text over footage other than captions",
            "graphics animation other than colour changes and text appearing"}},
          {"notes", notes(sheet)}};
}

}  // namespace ovr::style
