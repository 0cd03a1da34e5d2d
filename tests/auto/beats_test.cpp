// The beat of small pieces of music, made here from drums and noise.
#include "ovr-auto/beats.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstring>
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

// A pattern of sixteenths, over and over: what is struck at each ("x"), and its moments in `times`.
void play(std::vector<float>& song, const char* pattern, double sixteenth, const Sound& one,
          std::vector<double>* times = nullptr) {
  const std::size_t length = std::strlen(pattern);
  const auto duration = static_cast<double>(song.size()) / kRate;
  for (std::size_t i = 0; 0.2 + sixteenth * static_cast<double>(i) < duration; ++i) {
    if (pattern[i % length] != 'x') continue;
    const double start = 0.2 + sixteenth * static_cast<double>(i);
    if (times) times->push_back(start);
    const auto first = static_cast<std::size_t>(start * kRate);
    for (std::size_t k = 0; k < kRate / 4 && first + k < song.size(); ++k)
      song[first + k] += static_cast<float>(one(static_cast<double>(k) / kRate));
  }
}

TEST(Beats, AreThoseOfTheDrumsInAnySong) {
  const Sound clap = [](double s) {
    return (0.3 * std::sin(2 * std::numbers::pi * 190 * s) + 0.3 * noise(s)) * std::exp(-25 * s);
  };
  const Sound hat = [](double s) {  // high only
    return 0.15 * (noise(s) - noise(s - 1.0 / kRate)) * std::exp(-60 * s);
  };
  const Sound bass = [](double s) {
    return 0.12 * std::sin(2 * std::numbers::pi * 98 * s) * std::exp(-6 * s);
  };
  const char *quavers = "x.", *all = "x", *between = "..x.";
  const struct {
    const char* why;
    double bpm;
    const char *kick, *clap, *hat, *bass;
    double told;
  } cases[] = {
      {"house", 124, "x...", "....x...", between, "", 124},
      {"busy house", 118, "x...", "....x...", all, between, 118},
      {"house without claps", 128, "x...", "", between, quavers, 128},
      {"slow rock", 60, "x.......", "....x...", quavers, "", 60},
      {"rock of 85, not of 170", 85, "x.......x.x.....", "....x...", quavers, quavers, 85},
      {"slow rock with a bass line", 64, "x.......", "....x...", between, quavers, 64},
      {"slower", 60, "x.......x.x.....", "....x...", between, quavers, 60},
      {"and a bit faster", 70, "x.......x.x.....", "....x...", quavers, all, 70},
      {"fast rock", 168, "x.......", "....x...", quavers, "", 168},
      {"hip-hop", 74, "x......xx.......", "....x...", quavers, "x...", 74},
      {"more of it", 92, "x..x....x.x.....", "....x...", all, "", 92},
      {"a waltz", 96, "x...........", "....x...x...", quavers, "", 96},
      {"a fast one", 174, "x...........", "....x...x...", "x...", "", 174},
      {"drum and bass, which beats on its claps", 172, "x.........x.....", "....x...", quavers, "",
       86},
  };
  for (const auto& song : cases) {
    std::vector<float> samples(24 * kRate);
    std::vector<double> drums;
    const double sixteenth = 15 / song.bpm;
    play(samples, song.kick, sixteenth, drum, &drums);
    if (*song.clap) play(samples, song.clap, sixteenth, clap, &drums);
    play(samples, song.hat, sixteenth, hat);
    if (*song.bass) play(samples, song.bass, sixteenth, bass);
    const Map map = heard(samples);
    ASSERT_TRUE(map.bpm) << song.why;
    EXPECT_NEAR(*map.bpm, song.told, 0.5) << song.why;
    for (const double beat : map.beats) {
      const auto away = [&](double time) { return std::abs(time - beat); };
      EXPECT_LE(away(std::ranges::min(drums, {}, away)), 0.02) << song.why << " at " << beat;
    }
  }
}

TEST(Beats, OfABreakAreCountedWhereSomeHaveNoDrum) {
  const Sound snare = [](double s) { return 0.6 * noise(s) * std::exp(-25 * s); };
  std::vector<float> samples(28 * kRate);
  const double beat = 60.0 / 140;
  play(samples, "x.x.....x.x.....x.x.......x.....x.x.....x.x.....x.x.....x.x.....", beat / 4, drum);
  play(samples, "....x.......x.......x.......x.......x.......x.......x...........", beat / 4,
       snare);
  const Map map = heard(samples);
  ASSERT_TRUE(map.bpm);
  EXPECT_NEAR(*map.bpm, 140, 0.5);
  EXPECT_LT(off_grid(map, beat, 0.2), 0.03);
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
  // Somebody plays, but whenever they like, or at a pace that sways.
  for (const auto& [pace, sway] : {std::pair{0.8, 0.6}, {0.55, 0.11}}) {
    std::vector<float> notes(30 * kRate);
    std::vector<double> starts{0.3};
    while (starts.back() < 29) starts.push_back(starts.back() + pace + sway * noise(starts.back()));
    for (const double start : starts) {
      const double tone = 220 * std::pow(2, std::round(12 * noise(start + 1)) / 12);
      for (std::size_t i = static_cast<std::size_t>(start * kRate); i < notes.size(); ++i) {
        const double s = static_cast<double>(i) / kRate - start;
        notes[i] +=
            static_cast<float>(0.2 * std::sin(2 * std::numbers::pi * tone * s) * std::exp(-3 * s));
      }
    }
    EXPECT_EQ(heard(notes).bpm, std::nullopt) << "a note every " << pace << " s";
  }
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
