// What a film is told before it is handed over, from measured numbers.
#include <gtest/gtest.h>

#include "ovr-auto/delivery.h"
#include "ovr-auto/pace.h"

namespace ovr::checks {
namespace {

Facts good_film() {
  Facts facts{.nominal_fps = 30,
              .average_fps = 30,
              .loudness = -14,
              .true_peak = -1.5,
              .video_start = 0,
              .audio_start = 0,
              .video_duration = 10,
              .audio_duration = 10,
              .video_codec = "h264",
              .pixel_format = "yuv420p",
              .audio_codec = "aac",
              .sample_rate = 48000,
              .channels = 2,
              .size = 12'345'678,
              .duration = 10,
              .width = 1920,
              .height = 1080,
              .has_video = true,
              .has_audio = true};
  return facts;
}

TEST(Delivery, TellsWhatIsToBeMended) {
  const struct {
    const char* why;
    void (*spoil)(Facts&);
    std::vector<std::string> findings;  // all but the good ones
  } cases[] = {
      {"a good film", [](Facts&) {}, {}},
      {"odd sides",
       [](Facts& f) { f.width = 1919; },
       {"fix The picture size 1919×1080 is odd; many players need even sides."}},
      {"another codec is told, and its colours are its own",
       [](Facts& f) {
         f.video_codec = "prores";
         f.pixel_format = "yuv422p10le";
       },
       {"note The video is ProRes; most sites and phones expect H.264 (or HEVC)."}},
      {"colours that few players show",
       [](Facts& f) { f.pixel_format = "yuv444p"; },
       {"note The colour format is yuv444p; many players need yuv420p."}},
      {"an uneven rate",
       [](Facts& f) { f.average_fps = 27.5; },
       {"note The frame rate changes inside the file (about 27.5 fps on average, 30.0 at most); "
        "some sites play such files unevenly."}},
      {"film at 24000/1001 is usual", [](Facts& f) { f.average_fps = f.nominal_fps = 23.976; }, {}},
      {"an unusual rate",
       [](Facts& f) { f.average_fps = f.nominal_fps = 119.88; },
       {"note 119.88 fps is unusual; 24, 25, 30 or 60 play best."}},
      {"no sound", [](Facts& f) { f.has_audio = false; }, {"note The file has no sound."}},
      {"silence", [](Facts& f) { f.loudness.reset(); }, {"fix The sound track is silent."}},
      {"very quiet",
       [](Facts& f) { f.loudness = -20.1; },
       {"fix The sound is very quiet (-20 LUFS). Aim for about -14."}},
      {"a little quiet",
       [](Facts& f) { f.loudness = -20; },
       {"note The sound is a little quiet (-20.0 LUFS). Aim for about -14."}},
      {"just loud enough", [](Facts& f) { f.loudness = -12; }, {}},
      {"a little loud",
       [](Facts& f) { f.loudness = -9; },
       {"note The sound is a little loud (-9.0 LUFS). Aim for about -14."}},
      {"very loud, and crackling",
       [](Facts& f) {
         f.loudness = -8.9;
         f.true_peak = 0.1;
       },
       {"fix The sound is very loud (-8.9 LUFS). Aim for about -14.",
        "fix The loudest peaks go over the top (0.1 dB): the sound will crackle. Keep them under "
        "-1 dB."}},
      {"close to the top",
       [](Facts& f) { f.true_peak = 0; },
       {"note The loudest peaks reach 0.0 dB; keep them under -1 dB so they do not distort after "
        "upload."}},
      {"an unusual sample rate",
       [](Facts& f) { f.sample_rate = 22050; },
       {"note The sound is 22050 Hz; 48000 or 44100 Hz is usual."}},
      {"early sound",
       [](Facts& f) { f.video_start = 0.11; },
       {"fix The sound starts 0.11 s before the picture; they may be out of step."}},
      {"slightly late sound",
       [](Facts& f) { f.audio_start = 0.1; },
       {"note The sound starts 0.10 s after the picture."}},
      {"sound that ends too soon",
       [](Facts& f) { f.audio_duration = 9; },
       {"note The sound is 9.0 s and the picture 10.0 s long."}},
      {"one black frame at the start",
       [](Facts& f) {
         f.black = {{0, 0.03}};
       },
       {"fix The first frame is black."}},
      {"black at both ends, the last below longer sound",
       [](Facts& f) {
         f.black = {{0, 1.25}, {4, 5}, {9, 10}};
         f.duration = f.audio_duration.emplace(10.4);
       },
       {"fix The video starts with 1.3 s of black.", "note The video ends on black (1.0 s)."}},
      {"all black",
       [](Facts& f) {
         f.black = {{0, 10}};
       },
       {"fix The video starts with 10.0 s of black."}},
  };
  for (const auto& [why, spoil, findings] : cases) {
    Facts facts = good_film();
    spoil(facts);
    const Json told = delivery_json(facts);
    std::vector<std::string> bad;
    std::string verdict = "ok";
    for (const auto& finding : told["findings"]) {
      const std::string level = finding["level"];
      if (level == "ok") continue;
      bad.push_back(level + " " + finding["text"].get<std::string>());
      if (verdict != "fix") verdict = level;
    }
    EXPECT_EQ(bad, findings) << why;
    EXPECT_EQ(told["verdict"], verdict) << why;
  }
  EXPECT_EQ(delivery_json(good_film())["findings"][0]["text"],
            "H.264, 1920×1080, 30 fps, 10.0 s, 12.3 MB.");
  const Json sound = delivery_json(Facts{.has_audio = true});
  EXPECT_EQ(sound["findings"].size(), 1u);
  EXPECT_EQ(sound["findings"][0]["text"], "The file has no picture.");
}

// Changes of one size for so many samples, ten a second.
Changes changes(std::initializer_list<std::pair<int, double>> parts) {
  Changes all;
  for (const auto& [count, diff] : parts) {
    all.diffs.insert(all.diffs.end(), count, diff);
    all.same.insert(all.same.end(), count, diff == 0);
  }
  return all;
}

TEST(Pace, IsToldInAFewSentences) {
  const struct {
    const char* why;
    Changes changes;
    std::vector<std::string> sentences;
    std::vector<double> cuts;
  } cases[] = {
      {"a single frame", {}, {"The video is too short to judge its pace."}, {}},
      {"a still picture", changes({{79, 0}}), {"Nothing moves in the whole video (8.0 s)."}, {}},
      {"a late start, and the longest rest",
       changes({{29, 0}, {20, 5}, {15, 0.1}, {15, 5}}),
       {"The picture first changes at 3.0 s; show a visible change in the first second or two.",
        "Nothing moves from 0.0 s to 3.0 s."},
       {}},
      {"two rests, the longer one first",
       changes({{10, 5}, {13, 0}, {10, 5}, {20, 0}, {26, 5}}),
       {"Nothing moves from 3.3 s to 5.4 s.", "Nothing moves from 1.0 s to 2.4 s."},
       {}},
      {"no rest for the eye",
       changes({{30, 5}, {10, 25}, {39, 5}}),
       {"The picture changes very fast from 3.0 s to 4.0 s; give the eye a moment to rest."},
       {}},
      {"half a second is not too fast",
       changes({{30, 5}, {5, 25}, {44, 5}}),
       {"The picture keeps moving: no still stretch over 1.2 s."},
       {}},
      {"a frame that is held in the middle of motion",
       changes({{30, 5}, {1, 0}, {48, 5}}),
       {"The picture keeps moving: no still stretch over 1.2 s.",
        "1 frame(s) repeat exactly in the middle of motion; the picture may stutter there."},
       {}},
      {"cuts stand out from what is around them",
       changes({{19, 5}, {1, 80}, {20, 5}, {1, 80}, {1, 40}, {37, 5}}),
       {"The picture keeps moving: no still stretch over 1.2 s."},
       {2}},
  };
  for (const auto& [why, changes, sentences, cuts] : cases) {
    const Json told = pace(changes, 8);
    EXPECT_EQ(told["sentences"], Json(sentences)) << why;
    EXPECT_EQ(told["cuts"], Json(cuts)) << why;
  }
}

}  // namespace
}  // namespace ovr::checks
