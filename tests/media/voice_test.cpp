// Who speaks is told from music and noises.
#include "ovr-media/voice.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numbers>
#include <random>

namespace ovr {
namespace {

// 20 s of a sound: `tone` is its pitch in Hz at a moment, `level` how loud it is; `noise` and the
// `hum` of an engine go on below all.
struct Sound {
  const char* what;
  bool speaks;
  // A tone of 0 Hz stands for noise in place of a pitch.
  std::function<double(double)> tone, level;
  double noise = 0, hum = 0;
};

bool speaks(const Sound& sound) {
  // The default seed gives the same noise on each run, so a result near the limit does not change
  // by chance.
  std::minstd_rand random;
  std::uniform_real_distribution<double> some(-1, 1);
  Voice voice;
  std::vector<float> moment(Voice::kMoment);
  double turns = 0;
  for (int i = 0; i < 20 * Voice::kRate; ++i) {
    const double t = static_cast<double>(i) / Voice::kRate;
    const double pitch = sound.tone(t);
    // The phase is summed up sample by sample. With a gliding pitch, sin(2 * pi * pitch * t) would
    // swing far beyond the pitch that is meant.
    turns += pitch / Voice::kRate;
    const double wave = pitch > 0 ? std::sin(2 * std::numbers::pi * turns) : some(random);
    const double below = sound.noise * some(random) + sound.hum * std::sin(300 * t);
    // The sound peaks at 0.5, so a hum of 0.5 is just as loud and a noise of 0.1 is a fifth of it.
    moment[i % moment.size()] = static_cast<float>(0.5 * sound.level(t) * wave + below);
    // Voice gets full moments; samples left over at the end would not be added.
    if ((i + 1) % moment.size() == 0) voice.add(moment);
  }
  return voice.is_heard();
}

TEST(Voice, IsToldFromMusicAndNoises) {
  const auto always = [](double) { return 1.0; };
  // Sound for 0.35 s, then a pause of 0.15 s, twice a second.
  const auto words = [](double t) { return std::fmod(t, 0.5) < 0.35 ? 1.0 : 0.0; };
  const auto now_and_then = [&](double t) { return t > 14 ? words(t) : 0.0; };
  const auto clicks = [](double t) { return std::fmod(t, 0.2) < 0.02 ? 1.0 : 0.0; };
  // Glides between 110 and 190 Hz, about once a second.
  const auto said = [](double t) { return 150 + 40 * std::sin(7 * t); };
  // Three notes a second, climbing by semitones from 110 to 110 * 2^(7/12) = 165 Hz. That lies
  // within the range of the voice, so the height of the pitch cannot tell them apart, but the
  // steps can.
  const auto notes = [](double t) { return 110 * std::exp2(std::floor(std::fmod(3 * t, 8)) / 12); };
  // As a tone this 0 means noise; as a level, in "silence", it means nothing is heard.
  const auto hiss = [](double) { return 0.0; };
  // The same rhythm of words appears with speech, melody and noise, so pauses alone must not
  // decide.
  const Sound sounds[] = {
      {"words", true, said, words},
      {"words without a breath", true, said, always},
      {"words in noise", true, said, words, 0.1},
      {"words beside an engine that is as loud", true, said, words, 0.01, 0.5},
      {"a few words at the end of a long recording", true, said, now_and_then, 0.01},
      {"a melody", false, notes, always},
      {"a melody of short notes", false, notes, words, 0.01},
      {"typing", false, hiss, clicks, 0.01},
      {"rain", false, hiss, always},
      {"noises with pauses", false, hiss, words},
      {"silence", false, said, hiss},
  };
  for (const Sound& sound : sounds) EXPECT_EQ(speaks(sound), sound.speaks) << sound.what;
  // With no moment added the answer is no.
  EXPECT_FALSE(Voice().is_heard());
}

}  // namespace
}  // namespace ovr
