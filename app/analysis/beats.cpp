#include "app/analysis/beats.h"

#include <algorithm>
#include <cmath>

#include "app/analysis/input.h"
#include "ovr-auto/beats.h"
#include "ovr-auto/sound.h"
#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/numbers.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-media/ffmpeg.h"
#include "ovr-media/make_file.h"

namespace ovr {
namespace fs = std::filesystem;
namespace {

constexpr double kLongest = 10'000'000;  // seconds; as milliseconds more would fit no number
constexpr std::size_t kMostTimes = 500;
constexpr int kVersion = 3;  // of what is kept: what was heard otherwise before is heard anew
constexpr const char* kWhichProject = "Say which project the sound belongs to (\"projectId\").";

double thousandths(double seconds) { return rounded(seconds, 3); }
double hundredths(double value) { return rounded(value, 2); }

// A part of a file, in seconds.
struct Range {
  double from = 0;
  std::optional<double> to;
};

Result<Range> range_of(const Json& args) {
  Range range;
  const auto given = [&](const char* key) {
    const Json* value = member(args, key);
    return value && !value->is_null() ? value : nullptr;
  };
  const auto good = [](const Json& value, double least) {
    return value.is_number() && value.get<double>() >= least && value.get<double>() <= kLongest;
  };
  if (const Json* from = given("from")) {
    if (!good(*from, 0)) return fail("\"from\" is seconds from the start, 0 or more.");
    range.from = *from;
  }
  if (const Json* to = given("to")) {
    if (!good(*to, range.from) || *to == range.from)
      return fail("\"to\" is seconds, after \"from\".");
    range.to = to->get<double>();
  }
  return range;
}

fs::path cache_file(const checks::Input& input, const Range& range) {
  const auto milliseconds = [](double t) { return std::to_string(std::llround(t * 1000)); };
  return input.project->cache_root() / "beats" /
         (input.key + "-" + milliseconds(range.from) + "-" +
          (range.to ? milliseconds(*range.to) : "end") + ".json");
}

// What was heard before, while the file is still the same.
std::optional<Json> known_beats(const fs::path& file, const Json& stamp) {
  auto known = read_json(file);
  if (!known || !known->is_object() || known->value("source", Json()) != stamp) return std::nullopt;
  return known;
}

// Times are those of the whole file from here on.
Json to_json(const beats::Map& map, double from) {
  const auto times = [&](const std::vector<double>& list) {
    Json shifted = Json::array();
    for (const double t : list) shifted.push_back(thousandths(t + from));
    return shifted;
  };
  const auto tempo = [](const std::optional<double>& bpm) {
    return bpm ? Json(hundredths(*bpm)) : Json();
  };
  Json hits = Json::array(), quiet = Json::array();
  for (const auto& hit : map.hits)
    hits.push_back({{"t", thousandths(hit.t + from)}, {"strength", hundredths(hit.strength)}});
  for (const Span& span : map.quiet) {
    quiet.push_back(
        {{"from", thousandths(span.start + from)}, {"to", thousandths(span.end + from)}});
  }
  return {{"bpm", tempo(map.bpm)},
          {"alt_bpm", tempo(map.alt_bpm)},
          {"confidence", map.confidence},
          {"first_beat", map.beats.empty() ? Json() : Json(thousandths(map.beats.front() + from))},
          {"beats", times(map.beats)},
          {"bars", times(map.bars)},
          {"barsNote",
           "Bars are a guess: 4 beats to a bar, starting on the strongest of the first four "
           "beats."},
          {"hits", hits},
          {"quiet", quiet},
          {"duration", thousandths(map.duration)}};
}

std::string sentence(const Json& beats) {
  if (!beats["bpm"].is_number()) {
    return "No steady beat was found (the sound is silent, too short or has no regular pulse).";
  }
  const auto text = [&](const char* key, int decimals) {
    return number_text(beats[key].is_number() ? beats[key].get<double>() : 0, decimals);
  };
  const auto count = [&](const char* key) { return std::to_string(beats[key].size()); };
  std::string told = "About " + text("bpm", 0) + " BPM";
  if (beats["alt_bpm"].is_number()) told += " (or " + text("alt_bpm", 0) + ")";
  told += ", sure " + text("confidence", 2) + ". " + count("beats") + " beats, the first at " +
          text("first_beat", 2) + " s; " + count("hits") + " strong hits; " + count("quiet") +
          " quiet stretch(es).";
  if (beats["confidence"] < 0.4)
    told += " The beat is not clear: check it by ear before cutting to it.";
  return told;
}

Result<Json> listen(const Tools& tools, const checks::Input& input, const Range& range,
                    const Ctx& job) {
  const fs::path file = cache_file(input, range);
  const Json stamp = input.stamp();
  if (auto known = known_beats(file, stamp); known && (*known)["version"] == kVersion) {
    (*known)["cached"] = true;
    return std::move(*known);
  }
  job.progress(0.1, "Listening to the music…");
  beats::Listener listener;
  bool any = false;
  SoundPart part{.rate = beats::kRate, .from = range.from};
  if (range.to) part.length = *range.to - range.from;
  const auto heard = samples(tools, input.path, part, job.cancel, [&](std::span<const float> some) {
    any |= !some.empty();
    listener.add(some);
  });
  if (!heard && (heard.error() == kNoSound || heard.error() == kUnreadableSound))
    return fail("This file has no sound we can read.");
  if (!heard) return fail(heard.error());
  if (!any) return fail("This file has no sound in that part.");

  job.progress(0.6, "Finding the beat…");
  const beats::Map map = listener.finish();
  Json found = to_json(map, range.from);
  found["from"] = thousandths(range.from);
  found["to"] = thousandths(range.from + map.duration);
  found["file"] = to_utf8(input.path.string());
  if (input.media) found["media"] = *input.media;
  found["version"] = kVersion;
  found["source"] = stamp;
  found["sentence"] = sentence(found);
  // Without the file the same question only takes longer.
  if (input.project->make(file.parent_path()))
    (void)replace_file(file, temporary_for(file), to_text(found));
  found["cached"] = false;
  return found;
}

// The numbers of a list, and the times of its objects when they have a `key` for them.
std::vector<double> times_in(const Json& list, const char* key = "") {
  std::vector<double> times;
  for (const auto& entry : list) {
    const Json* t = entry.is_object() ? member(entry, key) : &entry;
    if (t && t->is_number() && std::isfinite(t->get<double>())) times.push_back(*t);
  }
  return times;
}

Result<std::vector<double>> grid_times(const App& app, const Json& args, const std::string& grid) {
  if (const Json* given = member(args, "beats"); given && given->is_array())
    return times_in(*given, "t");
  const auto input = checks::input(app, args, false);
  if (!input) return fail(input.error());
  const auto range = range_of(args);
  if (!range) return fail(range.error());
  if (!input->project) return fail(kWhichProject);
  const auto known = known_beats(cache_file(*input, *range), input->stamp());
  if (!known) {
    return fail("Find the beats of this sound first (music_beats, with the same from and to).");
  }
  return times_in(list_in(*known, grid), "t");
}

}  // namespace

Result<Json> music_beats(App& app, const Json& args) {
  const auto input = checks::input(app, args, false);
  if (!input) return fail(input.error());
  if (!input->project) return fail(kWhichProject);
  const auto range = range_of(args);
  if (!range) return fail(range.error());
  const Tools tools = app.tools();
  if (!tools.ffmpeg) return fail(kNoVideoTools);
  return app.jobs.start("beats", input->project->id(),
                        [tools, input = *input, range = *range](const Ctx& job) {
                          return listen(tools, input, range, job);
                        });
}

Result<Json> music_snap(App& app, const Json& args) {
  const std::vector<double> times = times_in(list_in(args, "times"));
  if (times.empty()) return fail("Give the times to line up (\"times\": seconds).");
  if (times.size() > kMostTimes) return fail("Give 500 times at most.");
  double tolerance = 0.15;
  if (const Json* given = member(args, "tolerance"); given && !given->is_null()) {
    if (!given->is_number() || !(*given >= 0 && *given <= 2))
      return fail("\"tolerance\" is seconds, 0 to 2.");
    tolerance = *given;
  }
  std::string grid = "beats";
  if (const Json* given = member(args, "grid"); given && given->is_string()) grid = *given;
  if (grid != "beats" && grid != "bars" && grid != "hits")
    return fail("\"grid\" is beats, bars or hits.");
  const auto marks = grid_times(app, args, grid);
  if (!marks) return fail(marks.error());
  if (marks->empty()) return fail("There are no beats to line up with (no steady beat was found).");

  Json moved = Json::array();
  std::size_t snapped = 0;
  for (const double t : times) {
    const auto nearest =
        std::ranges::min_element(*marks, {}, [&](double mark) { return std::abs(mark - t); });
    const bool near = std::abs(*nearest - t) <= tolerance;
    Json one = {{"t", t},
                {"to", near ? *nearest : t},
                {"index", nearest - marks->begin()},
                {"moved", near ? thousandths(*nearest - t) : 0},
                {"snapped", near}};
    if (!near) one["nearest"] = *nearest;
    snapped += near;
    moved.push_back(std::move(one));
  }
  return Json{{"grid", grid},
              {"tolerance", tolerance},
              {"times", moved},
              {"snapped", snapped},
              {"sentence", std::to_string(snapped) + " of " + std::to_string(times.size()) +
                               " time(s) moved onto the " + grid + " (within " +
                               number_text(tolerance) + " s)."}};
}

}  // namespace ovr
