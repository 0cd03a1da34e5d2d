/*
 * Judges a film from facts gathered beforehand and returns facts and judgements as one JSON
 * object. delivery_json passes one Findings through the judges of picture, sound and black in
 * turn, and each adds sentences with a level. The verdict is drawn from that list at the end, so
 * all judging must come before it. Values that are not known become null in the JSON and mostly
 * raise no finding. A loudness that is missing from a file with sound is the exception: it is
 * taken as silence.
 */
#include "ovr-auto/delivery.h"

#include <algorithm>
#include <cmath>

#include "ovr-core/json.h"
#include "ovr-core/numbers.h"

namespace ovr::checks {
namespace {

// An empty value becomes null, so that a reader can tell "not known" from a real 0. The form
// without decimals passes the value on unrounded.
Json known(const std::optional<double>& value, int decimals) {
  return value ? Json(rounded(*value, decimals)) : Json();
}
template <class T>
Json known(const std::optional<T>& value) {
  return value ? Json(*value) : Json();
}

// One decimal, halves away from zero, as people round.
std::string tenths(double value) { return number_text(rounded(value, 1), 1); }
std::string hundredths(double value) { return number_text(rounded(value, 2), 2); }

std::string codec_name(const std::string& codec) {
  static constexpr std::pair<std::string_view, const char*> names[] = {{"h264", "H.264"},
                                                                       {"hevc", "HEVC (H.265)"},
                                                                       {"vp9", "VP9"},
                                                                       {"av1", "AV1"},
                                                                       {"prores", "ProRes"}};
  for (const auto& [name, readable] : names)
    if (codec == name) return readable;
  // A codec outside the table keeps its own name, and an empty one stays empty.
  return codec;
}

// Keeps the findings in the order of their adding, which is the order in which they are shown in
// the JSON.
class Findings {
 public:
  // The text is built before the call even when `holds` is false. Callers must therefore only use
  // values that can be read in either case, which is why optional numbers get a fallback or an
  // `if` around the call.
  void add(const char* level, bool holds, const std::string& text) {
    if (holds) list_.push_back({{"level", level}, {"text", text}});
  }
  const Json& list() const { return list_; }
  Json verdict() const {
    // The gravest level is asked for first: one "fix" outweighs any number of notes. With only
    // "ok" entries, or none, the verdict is "ok".
    for (const char* level : {"fix", "note"})
      if (std::ranges::any_of(list_, [&](const Json& one) { return one["level"] == level; }))
        return level;
    return "ok";
  }

 private:
  Json list_ = Json::array();
};

void judge_picture(const Facts& facts, double fps, Findings& findings) {
  const std::string size = std::to_string(facts.width) + "×" + std::to_string(facts.height);
  const std::string rate = number_text(rounded(fps, 2)), codec = codec_name(facts.video_codec);
  const double megabytes = static_cast<double>(facts.size) / 1e6;
  const bool usual = facts.video_codec == "h264" || facts.video_codec == "hevc";
  const auto& format = facts.pixel_format;
  // An unknown format counts as plain, so nothing is said about it.
  const bool plain =
      format.empty() || format == "yuv420p" || format == "yuvj420p" || format == "yuv420p10le";
  // The zeros only keep the text below buildable; its condition asks for both real values.
  const double nominal = facts.nominal_fps.value_or(0), average = facts.average_fps.value_or(0);

  findings.add("ok", true,
               codec + ", " + size + ", " + rate + " fps, " + tenths(facts.duration) + " s, " +
                   tenths(megabytes) + " MB.");
  findings.add("fix", facts.width % 2 != 0 || facts.height % 2 != 0,
               "The picture size " + size + " is odd; many players need even sides.");
  findings.add("note", !usual,
               "The video is " + codec + "; most sites and phones expect H.264 (or HEVC).");
  // Only for the usual codecs, so that a film in another codec gets one note about that and not a
  // second about its colours.
  findings.add("note", usual && !plain,
               "The colour format is " + format + "; many players need yuv420p.");
  // The rates may differ by a twentieth: 30 against 28 is 2 apart, more than 1.5, and gets the
  // note. 30 against 29.97 does not. Below a nominal rate of 1 the limit stays at 0.05.
  findings.add("note",
               facts.nominal_fps && facts.average_fps &&
                   std::abs(nominal - average) > 0.05 * std::max(nominal, 1.0),
               "The frame rate changes inside the file (about " + tenths(average) +
                   " fps on average, " + tenths(nominal) +
                   " at most); some sites play such files unevenly.");
  // An unknown rate arrives as 0 and is passed over. The limits leave room for 23.976 and 59.94.
  findings.add("note", fps > 0 && (fps < 23 || fps > 61),
               rate + " fps is unusual; 24, 25, 30 or 60 play best.");
}

void judge_loudness(const Facts& facts, Findings& findings) {
  // facts_from leaves the loudness empty and measure fills it in, so the facts must have been
  // through measure before they are judged here.
  if (!facts.loudness) {
    findings.add("fix", true, "The sound track is silent.");
    return;
  }
  const double lufs = *facts.loudness;
  const std::string told = " (" + tenths(lufs) + " LUFS).", aim = told + " Aim for about -14.";
  // The five ranges meet without gap or overlap, so a measured loudness gets exactly one of these
  // findings. -20 is "a little quiet", -16 and -12 are still good, and -9 is "a little loud".
  // Whoever moves a limit must move it in both neighbours.
  findings.add("fix", lufs < -20,
               "The sound is very quiet (" + number_text(std::round(lufs), 0) +
                   " LUFS). Aim for about -14.");
  findings.add("note", lufs >= -20 && lufs < -16, "The sound is a little quiet" + aim);
  findings.add("ok", lufs >= -16 && lufs <= -12, "The loudness is good" + told);
  findings.add("note", lufs > -12 && lufs <= -9, "The sound is a little loud" + aim);
  findings.add("fix", lufs > -9, "The sound is very loud" + aim);
}

void judge_sound(const Facts& facts, Findings& findings) {
  if (!facts.has_audio) {
    findings.add("note", true, "The file has no sound.");
    return;
  }
  judge_loudness(facts, findings);
  if (const auto peak = facts.true_peak) {
    // A peak of 0.4 dB is a "fix", -0.5 dB a note, and exactly -1 dB is fine. The two conditions
    // exclude each other, so a peak is never told twice.
    findings.add("fix", *peak > 0,
                 "The loudest peaks go over the top (" + tenths(*peak) +
                     " dB): the sound will crackle. Keep them under -1 dB.");
    // The loudness is asked for as well, so that a track already called silent gets no advice
    // about its peaks.
    findings.add("note", facts.loudness && *peak > -1 && *peak <= 0,
                 "The loudest peaks reach " + tenths(*peak) +
                     " dB; keep them under -1 dB so they do not distort after upload.");
  }
  if (const auto rate = facts.sample_rate) {
    findings.add("note", *rate != 44100 && *rate != 48000,
                 "The sound is " + std::to_string(*rate) + " Hz; 48000 or 44100 Hz is usual.");
  }
  if (facts.video_start && facts.audio_start) {
    // Positive when the sound comes later than the picture; the sign only chooses the word, and
    // the limits use the distance.
    const double late = *facts.audio_start - *facts.video_start, apart = std::abs(late);
    const std::string starts = "The sound starts " + hundredths(apart) + " s " +
                               (late > 0 ? "after" : "before") + " the picture";
    // With 0.12 s between the starts this is a "fix", with 0.06 s a note, and up to 0.04 s nothing
    // is said.
    findings.add("fix", apart > 0.1, starts + "; they may be out of step.");
    findings.add("note", apart > 0.04 && apart <= 0.1, starts + ".");
  }
  if (facts.video_duration && facts.audio_duration) {
    findings.add("note", std::abs(*facts.audio_duration - *facts.video_duration) > 0.5,
                 "The sound is " + tenths(*facts.audio_duration) + " s and the picture " +
                     tenths(*facts.video_duration) + " s long.");
  }
}

void judge_black(const Facts& facts, double fps, Findings& findings) {
  // The length of one frame sets the tolerance for both ends; with no known rate it is that of 30
  // frames a second.
  const double frame = 1 / (fps > 0 ? fps : 30);
  // A span that begins within half a frame of 0 covers the first frame, even when its time is not
  // exactly 0.
  const auto first =
      std::ranges::find_if(facts.black, [&](const Span& span) { return span.start <= frame / 2; });
  if (first != facts.black.end()) {
    const double length = first->end - first->start;
    // One of the two always holds: a span from 0 to 0.03 s is told as a black first frame, one
    // from 0 to 1.5 s with its length.
    findings.add("fix", length < 0.2, "The first frame is black.");
    findings.add("fix", length >= 0.2, "The video starts with " + tenths(length) + " s of black.");
  }
  // The sound is often a frame or two longer than the picture.
  const double end =
      facts.video_duration ? facts.video_start.value_or(0) + *facts.video_duration : facts.duration;
  const auto last = std::ranges::find_if(facts.black, [&](const Span& span) {
    // The span may stop up to one and a half frames early: at 30 fps and an end of 10 s, one that
    // ends at 9.96 s still counts. It must also begin after the first frame, so a film that is
    // black throughout is told only as a black start.
    return span.end >= end - 1.5 * frame && span.start > frame;
  });
  if (last != facts.black.end()) {
    findings.add(
        "note", true,
        "The video ends on black (" + tenths(std::max(last->end - last->start, frame)) + " s).");
  }
}

}  // namespace

Json delivery_json(const Facts& facts) {
  // The average says more about how the film plays than the nominal rate, which only stands in for
  // it. The optional is kept beside `fps`, so that the JSON shows null where the judges get 0.
  const auto known_fps = facts.average_fps ? facts.average_fps : facts.nominal_fps;
  const double fps = known_fps.value_or(0);
  Findings findings;
  if (facts.has_video) {
    judge_picture(facts, fps, findings);
    judge_sound(facts, findings);
    judge_black(facts, fps, findings);
  } else {
    // Without a picture this is the only finding. The sound is not judged, though its facts are
    // still listed below.
    findings.add("fix", true, "The file has no picture.");
  }

  // `audio` and `mismatch` stay null unless they are filled, while `black` is a list even when it
  // is empty.
  Json audio, black = Json::array(), mismatch;
  if (facts.has_audio) {
    audio = {{"codec", facts.audio_codec},
             {"sampleRate", known(facts.sample_rate)},
             {"channels", known(facts.channels)},
             {"start", known(facts.audio_start)},
             {"duration", known(facts.audio_duration, 2)},
             {"loudness", known(facts.loudness, 1)},
             {"truePeak", known(facts.true_peak, 1)}};
  }
  for (const Span& span : facts.black)
    black.push_back({{"from", rounded(span.start, 2)}, {"to", rounded(span.end, 2)}});
  // Keeps its sign: sound at 0.021 s with the picture at 0 gives 0.021, and a negative number
  // means that the sound comes first.
  if (facts.video_start && facts.audio_start)
    mismatch = rounded(*facts.audio_start - *facts.video_start, 3);
  return {{"size", facts.size},
          {"duration", rounded(facts.duration, 2)},
          {"width", facts.width},
          {"height", facts.height},
          {"fps", known(known_fps, 2)},
          {"video",
           {{"codec", facts.video_codec},
            {"pixelFormat", facts.pixel_format},
            {"start", known(facts.video_start)},
            {"duration", known(facts.video_duration, 2)}}},
          {"audio", audio},
          {"startMismatch", mismatch},
          {"black", black},
          {"findings", findings.list()},
          {"verdict", findings.verdict()}};
}

}  // namespace ovr::checks
