#include "ovr-auto/style/sounds.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>
#include <numeric>

#include "ovr-auto/sound.h"
#include "ovr-auto/style/numbers.h"

namespace ovr::style {
namespace {

constexpr double kStep = 0.01;  // seconds that one value of a curve stands for
constexpr int kWindow = Sound::kRate / 100;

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

struct Tempo {
  double period = 0, phase = 0, sure = 0;  // beats come at phase + k * period, in seconds
};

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

// The beats that hit most of the onsets, near a first guess of their period.
Tempo best_beats(const Curve& onsets, double guess) {
  Tempo best;
  double most = -1;
  const int steps = static_cast<int>(guess * 0.03 / 0.0002 + 1e-6);
  for (int i = 0; i <= steps; ++i) {
    const double period = guess * 0.985 + i * 0.0002;
    for (int j = 0; j * kStep < period; ++j) {
      double score = 0;
      for (double t = j * kStep;; t += period) {
        const auto at = static_cast<std::size_t>(std::llround(t / kStep));
        if (at >= onsets.size()) break;
        score += onsets[at];
      }
      if (score <= most) continue;
      most = score;
      best = {period, j * kStep, 0};
    }
  }
  return best;
}

std::optional<Tempo> tempo_from_env(const Curve& envelope) {
  constexpr int kShortest = 30, kLongest = 100;  // from 200 to 60 beats a minute
  if (envelope.size() < 400) return {};
  const Curve smooth = onsets(envelope);
  Curve centred = smooth;
  const double mean =
      std::accumulate(smooth.begin(), smooth.end(), 0.0) / static_cast<double>(smooth.size());
  for (double& value : centred) value -= mean;
  const double energy = std::inner_product(centred.begin(), centred.end(), centred.begin(), 0.0);
  if (energy <= 0) return {};

  // How alike the sound is to itself a while later.
  Curve alike(kLongest + 1);
  for (int lag = kShortest; lag <= kLongest; ++lag) {
    alike[static_cast<std::size_t>(lag)] =
        std::inner_product(centred.begin(), centred.end() - lag, centred.begin() + lag, 0.0);
  }
  const auto at = [&](int lag) { return alike[static_cast<std::size_t>(lag)]; };
  int lag = kShortest;
  for (int i = kShortest; i <= kLongest; ++i) {
    if (at(i) >= at(lag)) lag = i;
  }
  if (at(lag) <= 0) return {};
  for (int i = kShortest; i <= kLongest; ++i) {
    const bool peak =
        (i == kShortest || at(i) >= at(i - 1)) && (i == kLongest || at(i) >= at(i + 1));
    if (!peak || at(i) < 0.75 * at(lag)) continue;
    lag = i;  // the shortest of equally good ones is the beat; the others are bars
    break;
  }
  double finer = 0;
  if (lag > kShortest && lag < kLongest) {
    const double bend = at(lag + 1) + at(lag - 1) - 2 * at(lag);
    if (bend < 0) finer = (at(lag - 1) - at(lag + 1)) * 0.5 / bend;
  }
  Tempo tempo = best_beats(smooth, (lag + finer) * kStep);
  tempo.sure = std::clamp(at(lag) / energy, 0.0, 1.0);
  return tempo;
}

std::optional<Sheet::CutsOnBeat> cuts_on_beat(std::span<const double> cuts, const Tempo& tempo) {
  if (cuts.size() < 4) return {};
  const auto all = static_cast<double>(cuts.size());
  std::vector<double> offsets;
  std::vector<int> bins;  // of 20 ms
  for (const double t : cuts) {
    const double beats = std::round((t - tempo.phase) / tempo.period);
    offsets.push_back(t - (tempo.phase + tempo.period * beats));
    bins.push_back(static_cast<int>(std::lround((offsets.back() + tempo.period) / 0.02)));
  }
  // The offset that most cuts share.
  const auto near = [&](int bin) {
    return std::ranges::count_if(bins, [&](int other) { return std::abs(other - bin) <= 1; });
  };
  const int usual = *std::ranges::max_element(bins, {}, near);
  const auto follows = [&](std::size_t i) { return std::abs(bins[i] - usual) <= 1; };

  Sheet::CutsOnBeat found;
  std::vector<double> followers;
  std::vector<int> beats;  // between two cuts
  // Cuts lie on frames, whose seconds are hardly ever exact.
  const auto hits =
      std::ranges::count_if(offsets, [](double offset) { return std::abs(offset) <= 0.05 + 1e-9; });
  found.on_beat = static_cast<double>(hits) / all;
  for (std::size_t i = 0; i < cuts.size(); ++i) {
    if (!follows(i)) continue;
    followers.push_back(offsets[i]);
    if (i == 0 || !follows(i - 1)) continue;
    const auto between = static_cast<int>(std::lround((cuts[i] - cuts[i - 1]) / tempo.period));
    if (between >= 1 && between <= 16) beats.push_back(between);
  }
  found.offset = median(followers);
  found.follow = static_cast<double>(followers.size()) / all;
  if (followers.size() > 3 && !beats.empty()) {
    const auto [fewest, most] = std::ranges::minmax(beats);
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
  const auto tempo = tempo_from_env(envelope(bass));
  if (tempo && tempo->sure >= 0.25) {
    found.music = {60 / tempo->period, tempo->phase, std::min(tempo->sure + 0.3, 0.95),
                   cuts_on_beat(cuts, *tempo)};
  }
  return found;
}

}  // namespace ovr::style
