// Speech, music, checks of finished videos, cut-outs and sound packs.
#include <algorithm>

#include "app/mcp/tools.h"
#include "ovr-auto/autocut.h"
#include "ovr-core/json.h"
#include "ovr-core/numbers.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"

namespace ovr::mcp {
namespace {

struct Chosen {
  std::string media;
  Json project;
};

// Films begin with a title picture or a silent shot, which has nothing to listen to.
bool is_silent(const Json& project, const Json& id) {
  for (const auto& media : list(project, "media")) {
    if (value(media, "id") != id) continue;
    return s(media, "kind") == "image" || is_false(media, "hasAudio");
  }
  return false;
}

const Json& timeline_of(const Json& project, const std::string& sequence) {
  return sequence.empty() || sequence == "main" ? project
                                                : value(value(project, "nests"), sequence);
}

// The file to work on: the named one, else that of the first clip with sound in the sequence, else
// the first that can sound.
Result<Chosen> pick_media(const Call& call) {
  const auto id = call.need({"projectId"});
  if (!id) return fail(id.error());
  const auto project = call.ask("project.open", Json{{"id", (*id)["projectId"]}});
  if (!project) return fail(project.error());
  const std::string sequence = s(call.args, "sequence");
  const Json& timeline = timeline_of(*project, sequence);
  if (timeline.is_null()) return fail(fill_in("There is no sequence \"{}\".", sequence));
  if (const auto media = s(call.args, "mediaId"); !media.empty()) return Chosen{media, *project};
  const Json& clips = list(timeline, "clips");
  for (const auto& clip : clips) {
    const Json& media = value(clip, "media");
    if (media.is_string() && !is_silent(*project, media)) return Chosen{media, *project};
  }
  if (!clips.empty() && value(clips[0], "media").is_string()) {
    return Chosen{clips[0]["media"], *project};
  }
  for (const auto& media : list(*project, "media")) {
    if (s(media, "kind") == "image") continue;
    if (!value(media, "id").is_string()) break;
    return Chosen{media["id"], *project};
  }
  return fail("This project has no video or sound yet. Import one first.");
}

// What both tools ask for: the job itself saves its outcome, since the work can go on for longer
// than the assistant waits.
Json speech_args(const Call& call, const Chosen& chosen) {
  Json body = {{"projectId", s(call.args, "projectId")}, {"mediaId", chosen.media}};
  if (!is_false(call.args, "apply")) body["apply"] = true;
  return body;
}

Result<ToolOut> captions_transcribe(const Call& call) {
  const auto chosen = pick_media(call);
  if (!chosen) return fail(chosen.error());
  Json body = speech_args(call, *chosen);
  const std::string language = s(call.args, "language");
  body["language"] = language.empty() ? "auto" : language;
  auto result = call.run("captions.transcribe", body);
  if (!result) return fail(result.error());
  const bool applied = is_true(*result, "applied");
  (*result)["applied"] = applied;
  std::string text = fill_in("Found {} word(s){}.", list(*result, "words").size(),
                             applied ? " and saved them as captions" : "");
  if (applied) result->erase("words");  // project_get lists them
  return ToolOut{std::move(text), std::move(*result)};
}

std::string tenths(const Json& plan, const char* key) {
  const Json& seconds = value(plan, key);
  return number_text(seconds.is_number() ? seconds.get<double>() : 0, 1);
}

// What to add when filler words were to be cut out, and there were none.
std::string fillers_note(const Json& options, const Json& words) {
  const auto is_filler = [](const Json& word) { return autocut::is_filler(s(word, "text")); };
  if (s(options, "mode") != "fillers" || std::ranges::any_of(words, is_filler)) return "";
  if (!words.empty()) return " No filler words were found.";
  return " No filler words were found: they are looked for in captions made from speech "
         "(captions_transcribe), not in typed ones.";
}

// What the film lost. The plan is for the whole recording, of which the film may play less.
std::string film_note(const Json& removed, const Json& plan, const Json& project) {
  if (!removed.is_object()) return "";
  const bool texts = is_true(removed, "texts");
  if (value(removed, "cuts") == 0) {
    if (texts) return " Nothing was cut: texts or typed captions stand over these pauses.";
    const std::string voice = s(removed, "voice");
    for (const Json& media : list(project, "media")) {
      if (!voice.empty() && s(media, "id") == voice)
        return fill_in(" Nothing was cut: \"{}\" is heard in these pauses.", s(media, "name"));
    }
    return " Nothing was cut: the film has none of these pauses.";
  }
  std::string note;
  if (const std::string lost = tenths(removed, "seconds"); lost != tenths(plan, "removedSeconds"))
    note = fill_in(" The film got {} s shorter.", lost);
  if (texts) note += " Pauses that texts or typed captions stand over stayed in the film.";
  return note;
}

Result<ToolOut> autocut(const Call& call) {
  const auto chosen = pick_media(call);
  if (!chosen) return fail(chosen.error());
  const Json& clips = list(timeline_of(chosen->project, s(call.args, "sequence")), "clips");
  const auto is_played = [&](const Json& clip) { return value(clip, "media") == chosen->media; };
  // What only the sequences play would be added behind them.
  if (s(call.args, "mediaId").empty() && !clips.empty() && std::ranges::none_of(clips, is_played))
    return fail("The clips here are sequences. Cut the pauses inside those.");
  Json body = speech_args(call, *chosen);
  body["words"] = Json::array();
  for (const auto& word : list(value(chosen->project, "captions"), "words"))
    if (value(word, "media") == chosen->media) body["words"].push_back(word);
  const Json* options = member(call.args, "options");
  body["options"] = options ? *options : Json::object();
  if (const Json* sequence = member(call.args, "sequence")) body["sequence"] = *sequence;
  auto plan = call.run("autocut.run", body);
  if (!plan) return fail(plan.error());
  const bool applied = is_true(*plan, "applied");
  (*plan)["applied"] = applied;
  const std::string fillers = fillers_note(body["options"], body["words"]);
  if (value(*plan, "cuts") == 0) {
    return ToolOut{"No pauses of this length were found, so nothing is cut." + fillers,
                   std::move(*plan)};
  }
  const Json& removed = value(*plan, "removed");
  const bool updated = applied && value(removed, "cuts") != 0;
  std::string text =
      fill_in("Keeps {} s, removes {} s in {} cut{}{}.", tenths(*plan, "keptSeconds"),
              tenths(*plan, "removedSeconds"), value(*plan, "cuts"),
              value(*plan, "cuts") == 1 ? "" : "s", updated ? "; the clips were updated" : "");
  text += film_note(removed, *plan, chosen->project) + fillers;
  return ToolOut{std::move(text), std::move(*plan)};
}

// Which file to look at, and which part of it.
Json file_args(const Call& call) {
  return *call.with(Json::object(), {"projectId", "compositionId", "media", "path", "from", "to"});
}

std::string own_sentence(const Json& answer) { return s(answer, "sentence"); }

Result<ToolOut> music_beats(const Call& call) {
  return call.run("music.beats", file_args(call), own_sentence);
}

Result<ToolOut> snap_to_beats(const Call& call) {
  Json body = file_args(call);
  const auto map = call.run("music.beats", body);
  if (!map) return fail(map.error());
  std::string grid = s(call.args, "grid");
  if (grid.empty()) grid = "beats";
  body["grid"] = grid;
  body["beats"] = value(*map, grid == "hits" || grid == "bars" ? grid : "beats");
  return call.ask("music.snap", call.with(body, {"times", "tolerance"}), own_sentence);
}

Result<ToolOut> pace_review(const Call& call) {
  return call.run("review.pace", file_args(call), [](const Json& answer) {
    std::vector<std::string> sentences;
    for (const auto& sentence : list(answer, "sentences")) {
      if (sentence.is_string()) sentences.push_back(sentence);
    }
    return joined(sentences, " ");
  });
}

// The summary, then what is to be mended.
std::string delivery_text(const Json& answer) {
  const Json& findings = list(answer, "findings");
  std::string text = findings.empty() ? "" : s(findings[0], "text");
  bool any = false;
  for (const auto& finding : findings) {
    const std::string level = s(finding, "level");
    if (level == "ok") continue;
    text += (level == "fix" ? "\nFix: " : "\nNote: ") + s(finding, "text");
    any = true;
  }
  return any ? text : text + "\nNothing to fix.";
}

Result<ToolOut> delivery_check(const Call& call) {
  return call.run("review.delivery", file_args(call), delivery_text);
}

Result<ToolOut> cutout_prepare(const Call& call) {
  return call.ask("cutout.prepare", call.need({"projectId", "mediaId", "kind"}),
                  [](const Json& answer) -> std::string {
                    if (is_true(answer, "ready")) return "The see-through copies are ready.";
                    return fill_in(
                        "Started. Wait with job_wait {\"job\": \"{}\"}, stop with job_stop.",
                        s(answer, "job"));
                  });
}

Json members(const Json& from, std::initializer_list<const char*> names) {
  Json some = Json::object();
  for (const char* name : names) some[name] = value(from, name);
  return some;
}

Result<ToolOut> sound_packs(const Call& call) {
  const auto answer = call.ask("sounds.packs", Json::object());
  if (!answer) return fail(answer.error());
  const std::string only = s(call.args, "pack"), query = lower_text(s(call.args, "query"));
  Json packs = Json::array();
  std::size_t sounds = 0;
  for (const auto& pack : list(*answer, "packs")) {
    if (!only.empty() && value(pack, "id") != only) continue;
    Json items = Json::array();
    for (const auto& item : list(pack, "items")) {
      const std::string words = lower_text(s(item, "label") + " " + s(item, "category"));
      if (words.find(query) == std::string::npos) continue;
      items.push_back(members(item, {"id", "label", "category", "duration"}));
    }
    sounds += items.size();
    packs.push_back(members(pack, {"id", "name", "count", "license"}));
    packs.back()["items"] = std::move(items);
  }
  std::string text = fill_in("{} sound pack(s), {} sound(s) listed.", packs.size(), sounds);
  return ToolOut{std::move(text), Json{{"packs", std::move(packs)}}};
}

Result<ToolOut> sound_pack_use(const Call& call) {
  return call.ask(
      "sounds.useInProject", call.need({"projectId", "pack", "id"}), [](const Json& answer) {
        const Json& media = value(answer, "media");
        const Json& duration = value(media, "duration");
        const std::string id = s(media, "id");
        return fill_in(
            "\"{}\" is in the project as media {}. Place it with project_update add-sound "
            "{\"media\": \"{}\", \"start\": …, \"duration\": {}, \"volume\": 0.8}.",
            s(media, "name"), id, id,
            number_text(duration.is_number() ? duration.get<double>() : 1));
      });
}

constexpr ToolRow kRows[] = {{"captions_transcribe", captions_transcribe},
                             {"autocut", autocut},
                             {"music_beats", music_beats},
                             {"snap_to_beats", snap_to_beats},
                             {"pace_review", pace_review},
                             {"delivery_check", delivery_check},
                             {"cutout_prepare", cutout_prepare},
                             {"sound_packs", sound_packs},
                             {"sound_pack_use", sound_pack_use}};

}  // namespace

std::span<const ToolRow> analysis_tools() { return kRows; }

}  // namespace ovr::mcp
