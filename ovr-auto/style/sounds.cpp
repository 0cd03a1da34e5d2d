#include "ovr-auto/style/sounds.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>
#include <numeric>

#include "ovr-auto/beats.h"
#include "ovr-auto/sound.h"
#include "ovr-auto/style/numbers.h"

namespace ovr::style {
namespace {

constexpr int kWindow = Sound::kRate / 100;
// Seconds that one value of a curve stands for.
constexpr double kStep = static_cast<double>(kWindow) / Sound::kRate;

using Curve = std::vector<double>;

enum class Pass { Low, High };

// A filter of the second order without a peak.
std::vector<float> passed(std::span<const float> samples, Pass pass, double cutoff) {
  const double w = 2 * std::numbers::pi * cutoff / Sound::kRate;
  const double c = std::cos(w), alpha = std::sin(w) / std::numbers::sqrt2, a0 = 1 + alpha;
  const double b0 = (pass == Pass::Low ? 1 - c : 1 + c) / 2 / a0;
  const double b1 = pass == Pass::Low ? 2 * b0 : -2 * b0;
  const double a1 = -2 * c / a0, a2 = (1 - alpha) / a0;
  std::vector<float> out;
  out.reserve(samples.size());
  double x1 = 0, x2 = 0, y1 = 0, y2 = 0;
  for (const float x : samples) {
    const double y = b0 * (x + x2) + b1 * x1 - a1 * y1 - a2 * y2;
    x2 = x1;
    x1 = x;
    y2 = y1;
    y1 = y;
    out.push_back(static_cast<float>(y));
  }
  return out;
}

// How strong a sound is over time.
Curve envelope(std::span<const float> samples) {
  Curve curve;
  while (!samples.empty()) {
    const auto some = samples.first(std::min<std::size_t>(samples.size(), kWindow));
    double squares = 0;
    for (const double sample : some) squares += sample * sample;
    curve.push_back(std::sqrt(squares / static_cast<double>(some.size())));
    samples = samples.subspan(some.size());
  }
  return curve;
}

struct Speech {
  bool found = false;
  std::vector<double> gaps;  // seconds between phrases
};

Speech speech_pauses(std::span<const float> samples) {
  Curve levels = envelope(passed(passed(samples, Pass::High, 300), Pass::Low, 3400));
  for (double& level : levels) level = 20 * std::log10(std::max(level, 1e-6));
  const double low = quantile(levels, 0.1), high = quantile(levels, 0.95);
  if (high < -50 || high - low < 12) return {};  // nearly silent, or the same all the time

  const double threshold = low + 0.35 * (high - low);
  Speech speech;
  int voiced = 0, quiet = 0;
  for (const double level : levels) {
    if (level < threshold) {
      ++quiet;
      continue;
    }
    if (voiced > 0 && quiet >= 10 && quiet <= 200) speech.gaps.push_back(quiet * kStep);
    quiet = 0;
    ++voiced;
  }
  const auto count = static_cast<double>(levels.size());
  const double share = voiced / count;
  const double gaps_a_minute = static_cast<double>(speech.gaps.size()) / (count * kStep / 60);
  speech.found = share >= 0.3 && share < 0.97 && gaps_a_minute >= 4;
  return speech;
}

// Where the sound grows.
Curve onsets(const Curve& envelope) {
  const std::size_t n = envelope.size();
  Curve rises(n), smooth(n);
  for (std::size_t i = 1; i < n; ++i) rises[i] = std::max(envelope[i] - envelope[i - 1], 0.0);
  for (std::size_t i = 0; i < n; ++i) {
    smooth[i] = rises[i] + 0.5 * (rises[i > 0 ? i - 1 : 0] + rises[std::min(i + 1, n - 1)]);
  }
  return smooth;
}

// How steady the bass of music is, from 0 to 1; speech and noise have hardly any.
double steadiness(const Curve& envelope) {
  constexpr int kShortest = 30, kLongest = 100;  // from 200 to 60 beats a minute
  if (envelope.size() < 400) return 0;
  Curve centred = onsets(envelope);
  const double mean =
      std::accumulate(centred.begin(), centred.end(), 0.0) / static_cast<double>(centred.size());
  for (double& value : centred) value -= mean;
  const double energy = std::inner_product(centred.begin(), centred.end(), centred.begin(), 0.0);
  if (energy <= 0) return 0;

  // How alike the sound is to itself a while later.
  double most = 0;
  for (int lag = kShortest; lag <= kLongest; ++lag) {
    most = std::max(
        most, std::inner_product(centred.begin(), centred.end() - lag, centred.begin() + lag, 0.0));
  }
  return std::min(most / energy, 1.0);
}

beats::Map beats_of(std::span<const float> samples) {
  beats::Listener listener;
  listener.add(samples);
  return listener.finish();
}

std::optional<Sheet::CutsOnBeat> cuts_on_beat(std::span<const double> cuts,
                                              const std::vector<double>& beats, double period) {
  if (cuts.size() < 4) return {};
  const auto all = static_cast<double>(cuts.size());
  std::vector<double> offsets;
  std::vector<int> numbers;  // of the beats that the cuts are nearest to
  std::vector<int> bins;     // of 20 ms
  for (const double t : cuts) {
    const auto next = std::ranges::lower_bound(beats, t);
    const bool earlier = next == beats.end() || (next != beats.begin() && t - next[-1] < *next - t);
    const auto nearest = earlier ? next - 1 : next;
    offsets.push_back(t - *nearest);
    numbers.push_back(static_cast<int>(nearest - beats.begin()));
    bins.push_back(static_cast<int>(std::lround((offsets.back() + period) / 0.02)));
  }
  // The offset that most cuts share.
  const auto near = [&](int bin) {
    return std::ranges::count_if(bins, [&](int other) { return std::abs(other - bin) <= 1; });
  };
  const int usual = *std::ranges::max_element(bins, {}, near);
  const auto follows = [&](std::size_t i) { return std::abs(bins[i] - usual) <= 1; };

  Sheet::CutsOnBeat found;
  std::vector<double> followers;
  std::vector<int> between;  // beats, of two cuts
  // Cuts lie on frames, whose seconds are hardly ever exact.
  const auto hits =
      std::ranges::count_if(offsets, [](double offset) { return std::abs(offset) <= 0.05 + 1e-9; });
  found.on_beat = static_cast<double>(hits) / all;
  for (std::size_t i = 0; i < cuts.size(); ++i) {
    if (!follows(i)) continue;
    followers.push_back(offsets[i]);
    if (i == 0 || !follows(i - 1)) continue;
    const int count = numbers[i] - numbers[i - 1];
    if (count >= 1 && count <= 16) between.push_back(count);
  }
  found.offset = median(followers);
  found.follow = static_cast<double>(followers.size()) / all;
  if (followers.size() > 3 && !between.empty()) {
    const auto [fewest, most] = std::ranges::minmax(between);
    found.every_beats = {fewest, most};
  }
  return found;
}

}  // namespace

Result<Sound> read_sound(const Tools& tools, const std::filesystem::path& video,
                         const Cancel& cancel) {
  Sound sound;
  const auto loudness =
      samples_and_loudness(tools, video, {Sound::kRate}, cancel, [&](std::span<const float> some) {
        sound.samples.insert(sound.samples.end(), some.begin(), some.end());
      });
  if (!loudness) return fail(loudness.error());
  sound.lufs = *loudness;
  return sound;
}

std::optional<Sheet::Sound> measure_sound(const Sound& sound, std::span<const double> cuts) {
  if (sound.samples.size() <= Sound::kRate) return {};
  Sheet::Sound found;
  found.loudness = sound.lufs;

  const Speech speech = speech_pauses(sound.samples);
  found.speech = speech.found;
  if (speech.found && speech.gaps.size() > 2) {
    found.pauses = {static_cast<int>(speech.gaps.size()), median(speech.gaps),
                    quantile(speech.gaps, 0.75), 0.5};
  }

  const auto bass = passed(passed(sound.samples, Pass::Low, 120), Pass::Low, 120);
  const double steady = steadiness(envelope(bass));
  if (steady < 0.25) return found;
  const auto music = beats_of(sound.samples);
  if (music.bpm && !music.beats.empty()) {
    found.music = {*music.bpm, music.beats.front(), std::min(steady + 0.3, 0.95),
                   cuts_on_beat(cuts, music.beats, 60 / *music.bpm)};
  }
  return found;
}

}  // namespace ovr::style
