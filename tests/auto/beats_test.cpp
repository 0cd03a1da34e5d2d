// The beat of small pieces of music, made here from drums and noise.
#include "ovr-auto/beats.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <numbers>

namespace ovr::beats {
namespace {

using Sound = std::function<double(double t)>;

std::vector<float> played(const Sound& sound, double seconds) {
  std::vector<float> samples(static_cast<std::size_t>(seconds * kRate));
  for (std::size_t i = 0; i < samples.size(); ++i)
    samples[i] = static_cast<float>(sound(static_cast<double>(i) / kRate));
  return samples;
}

// As the sound of a file arrives: in pieces.
Map heard(const std::vector<float>& samples, std::size_t piece = 16384) {
  Listener listener;
  for (std::size_t i = 0; i < samples.size(); i += piece)
    listener.add(std::span(samples).subspan(i, std::min(piece, samples.size() - i)));
  return listener.finish();
}

double noise(double t) {
  const double x = std::sin(std::floor(t * kRate) * 12.9898) * 43758.5453;
  return 2 * (x - std::floor(x)) - 1;
}
// Seconds since the last beat of a grid.
double since(double t, double period, double first) {
  const double s = std::fmod(t - first, period);
  return s < 0 ? s + period : s;
}
double drum(double s) { return 0.7 * std::sin(2 * std::numbers::pi * 70 * s) * std::exp(-14 * s); }
double click(double s) { return s < 0.01 ? std::sin(2 * std::numbers::pi * 1500 * s) : 0; }

// How far the beats from `begin` on are from a grid, at most.
double off_grid(const Map& map, double period, double first, double begin = 0) {
  double most = 0;
  for (const double beat : map.beats) {
    const double s = since(beat, period, first);
    if (beat >= begin) most = std::max(most, std::min(s, period - s));
  }
  return most;
}

TEST(Beats, StandOnTheMusic) {
  const struct {
    const char* why;
    Sound sound;
    double period, first, begin;
  } cases[] = {
      {"clicks", [](double t) { return click(since(t, 0.5, 0.25)); }, 0.5, 0.25, 0},
      {"a drum, and a hi-hat between its beats, after ten quiet seconds",
       [](double t) {
         return t < 10
                    ? 0
                    : drum(since(t, 0.6, 0.3)) + 0.2 * noise(t) * std::exp(-40 * since(t, 0.6, 0));
       },
       0.6, 0.3, 10.4},
      {"a melody over a slow drum",
       [](double t) {
         const double tone = 220 * std::pow(2, std::floor(since(t, 3.2, 0.1) / 0.8) / 12);
         return drum(since(t, 0.8, 0.1)) + 0.1 * std::sin(2 * std::numbers::pi * tone * t);
       },
       0.8, 0.1, 0},
  };
  for (const auto& [why, sound, period, first, begin] : cases) {
    const Map map = heard(played(sound, 30));
    ASSERT_TRUE(map.bpm) << why;
    EXPECT_NEAR(*map.bpm, 60 / period, 0.5) << why;
    EXPECT_LT(off_grid(map, period, first, begin), 0.03) << why;
    EXPECT_NEAR(map.beats.size(), 30 / period, 2) << why;
    EXPECT_NEAR(map.bars.size(), 30 / period / 4, 1) << why;
    EXPECT_NEAR(map.duration, 30, 1e-9) << why;
    EXPECT_LE(map.hits.size(), 48u) << why;
  }
}

TEST(Beats, AreTheSameHoweverTheSoundArrives) {
  const auto samples = played([](double t) { return click(since(t, 0.5, 0.25)); }, 5.003);
  const Map one = heard(samples, samples.size()), other = heard(samples, 777);
  EXPECT_EQ(one.beats, other.beats);
  EXPECT_EQ(one.confidence, other.confidence);
  EXPECT_GT(one.confidence, 0.7);
  EXPECT_NEAR(*one.alt_bpm, 60, 0.5);
}

TEST(Beats, AreNotFoundWhereThereAreNone) {
  const Map silence = heard(std::vector<float>(10 * kRate));
  EXPECT_FALSE(silence.bpm);
  ASSERT_EQ(silence.quiet.size(), 1u);
  EXPECT_NEAR(silence.quiet[0].end, 10, 1e-9);
  EXPECT_FALSE(heard({}).bpm);
  const Map brief = heard(played([](double t) { return click(since(t, 0.5, 0)); }, 1.9));
  EXPECT_FALSE(brief.bpm || !brief.hits.empty());
  // A rest in the middle, and a steady tone around it.
  const Map tone = heard(played(
      [](double t) { return t > 3 && t < 6 ? 0 : 0.5 * std::sin(2 * std::numbers::pi * 440 * t); },
      10));
  ASSERT_EQ(tone.quiet.size(), 1u);
  EXPECT_NEAR(tone.quiet[0].start, 3, 0.3);
  EXPECT_NEAR(tone.quiet[0].end, 6, 0.3);
}

}  // namespace
}  // namespace ovr::beats
