#include "ovr-auto/beats.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <complex>
#include <kissfft/kissfft.hh>
#include <numbers>
#include <numeric>

#include "ovr-core/numbers.h"

namespace ovr::beats {
namespace {

constexpr int kHop = 220, kFrame = 1024;
constexpr std::size_t kPair = kFrame + kHop;  // samples of two frames
constexpr int kBefore = 768;                  // samples of a frame that lie before its time
constexpr double kStep = static_cast<double>(kHop) / kRate;  // seconds between frames
constexpr std::size_t kBassBins = 6, kBodyBins = 250;        // below 120 Hz and 5.4 kHz
// Drums begin in all of these at once: below a bass line, above it, and between the tones of
// melodies and hi-hats (up to 60 Hz, from 130 to 260 Hz, and two octaves from 1 kHz on).
constexpr std::pair<std::size_t, std::size_t> kDrumBins[] = {{1, 3}, {6, 12}, {48, 96}, {96, 192}};
constexpr double kShortest = 1.0 / 3, kLongest = 1;  // seconds between beats
constexpr double kBroken = 60.0 / 155;  // and between those of which some have no drum, at least
// How alike music is to itself a beat later, at least. Less of it is alike by chance more easily.
constexpr double kSteady = 0.14, kSteadyFor = 30;  // seconds
constexpr double kLeastSure = 0.1;                 // of a beat: below, somebody plays freely
constexpr double kNearly = 0.93;                   // as many drums as the best has
constexpr double kAlike = 0.6;                     // as strong as most of a drum's strokes
constexpr double kMost = 0.85;                     // of the beats of a break have one
constexpr std::size_t kMostHits = 48;
constexpr std::size_t kBarBeats = 4;

using Curve = std::vector<double>;  // a value for each frame

std::size_t frame_at(double t) {
  return t <= 0 ? 0 : static_cast<std::size_t>(std::llround(t / kStep));
}
double mean(const Curve& curve) {
  return std::accumulate(curve.begin(), curve.end(), 0.0) / static_cast<double>(curve.size());
}
double at(const Curve& curve, std::size_t frame) { return frame < curve.size() ? curve[frame] : 0; }

// The mean of the values up to `reach` frames away.
Curve local_means(const Curve& curve, std::size_t reach) {
  Curve means(curve.size());
  double sum = 0;
  std::size_t from = 0, to = 0;  // what the sum holds
  for (std::size_t t = 0; t < curve.size(); ++t) {
    for (; to < std::min(t + reach + 1, curve.size()); ++to) sum += curve[to];
    for (; from + reach < t; ++from) sum -= curve[from];
    means[t] = sum / static_cast<double>(to - from);
  }
  return means;
}

Curve smooth(const Curve& curve) {
  Curve even(curve.size());
  for (std::size_t t = 0; t < curve.size(); ++t) {
    const double before = t > 0 ? curve[t - 1] : curve[t];
    const double after = t + 1 < curve.size() ? curve[t + 1] : curve[t];
    even[t] = curve[t] + 0.5 * (before + after);
  }
  return even;
}

// Where more begins to sound than around it.
Curve onset_curve(const Curve& flux) {
  Curve onset = local_means(flux, 25);
  for (std::size_t t = 0; t < flux.size(); ++t) onset[t] = std::max(0.0, flux[t] - onset[t]);
  return onset;
}

std::vector<Span> quiet_stretches(const Curve& loudness, double duration) {
  Curve squares = loudness;
  for (double& value : squares) value *= value;
  Curve decibels = local_means(squares, frame_at(0.25));
  for (double& value : decibels)
    value = 20 * std::log10(std::max(std::sqrt(std::max(value, 0.0)), 1e-9));
  Curve sorted = decibels;
  std::ranges::sort(sorted);
  const auto high = static_cast<std::size_t>(static_cast<double>(sorted.size() - 1) * 0.95);
  const double threshold = std::max(sorted[high] - 30, -60.0);

  std::vector<Span> quiet;
  for (std::size_t t = 0; t < decibels.size(); ++t) {
    if (decibels[t] >= threshold) continue;
    const std::size_t first = t;
    while (t < decibels.size() && decibels[t] < threshold) ++t;
    const Span span{kStep * static_cast<double>(first),
                    std::min(kStep * static_cast<double>(t), duration)};
    if (span.end - span.start >= 1) quiet.push_back(span);
  }
  return quiet;
}

// Every strong onset, in order of time.
std::vector<Hit> all_hits(const Curve& onset) {
  const double most = std::ranges::max(onset);
  if (most <= 0) return {};
  const double middle = mean(onset);
  double squares = 0;
  for (const double value : onset) squares += (value - middle) * (value - middle);
  const double deviation = std::sqrt(squares / static_cast<double>(onset.size()));
  const double threshold = std::max(middle + 2 * deviation, 0.3 * most);
  std::vector<Hit> hits;
  for (std::size_t t = 0; t < onset.size(); ++t) {
    if (onset[t] < threshold) continue;
    bool top = true;
    for (std::size_t k = 1; k <= 5; ++k) {
      if (t >= k && onset[t - k] >= onset[t]) top = false;
      if (at(onset, t + k) > onset[t]) top = false;
    }
    if (top) hits.push_back({kStep * static_cast<double>(t), onset[t] / most});
  }
  return hits;
}

std::vector<Hit> strongest(std::vector<Hit> hits) {
  std::ranges::stable_sort(hits, std::greater{}, &Hit::strength);
  if (hits.size() > kMostHits) hits.resize(kMostHits);
  std::ranges::sort(hits, {}, &Hit::t);
  return hits;
}

// How much of a drum's stroke begins at each moment, from 0 to 1.
Curve find_strokes(const Curve& grown, double duration) {
  Curve tops;
  for (std::size_t t = 1; t + 1 < grown.size(); ++t)
    if (grown[t] > grown[t - 1] && grown[t] >= grown[t + 1]) tops.push_back(grown[t]);
  // A drum may sound every three seconds only, and half as strong at times.
  const auto place = static_cast<std::size_t>(duration / 3);
  if (place >= tops.size()) return Curve(grown.size());
  std::ranges::nth_element(tops, tops.begin() + static_cast<std::ptrdiff_t>(place), std::greater{});
  Curve strokes = grown;
  for (double& stroke : strokes) stroke = std::min(2 * stroke / tops[place], 1.0);
  return strokes;
}

// How alike the music is to itself some frames later, beside how alike it is to itself now.
class Likeness {
 public:
  explicit Likeness(const Curve& onset) : x_(onset) {
    const double middle = mean(onset);
    for (double& value : x_) value -= middle;
    energy_ = sum(0);
  }
  double operator()(std::size_t lag) const { return energy_ > 0 ? sum(lag) / energy_ : 0; }

 private:
  double sum(std::size_t lag) const {
    double sum = 0;
    for (std::size_t t = 0; t + lag < x_.size(); ++t) sum += x_[t] * x_[t + lag];
    return sum;
  }
  Curve x_;
  double energy_ = 0;
};

// The periods after which the music is alike, in seconds: one of them is that of its beat.
std::vector<double> find_periods(const Likeness& alike, double duration) {
  const auto shortest = static_cast<std::size_t>(std::floor(kShortest / kStep));
  const auto longest = static_cast<std::size_t>(std::ceil(kLongest / kStep));
  Curve by_lag;
  for (std::size_t lag = shortest - 2; lag <= longest + 2; ++lag) by_lag.push_back(alike(lag));
  const double chance = std::sqrt(std::max(kSteadyFor / duration, 1.0));
  if (std::ranges::max(by_lag) < kSteady * chance) return {};
  const Curve scores = smooth(by_lag);
  const double most = std::ranges::max(scores);
  std::vector<double> periods;
  for (std::size_t i = 1; i + 1 < scores.size(); ++i) {
    if (scores[i] <= 0.3 * most || scores[i] < scores[i - 1] || scores[i] < scores[i + 1]) continue;
    const double bend = scores[i - 1] - 2 * scores[i] + scores[i + 1];
    const double beside = bend < 0 ? 0.5 * (scores[i - 1] - scores[i + 1]) / bend : 0;
    periods.push_back(kStep * (static_cast<double>(shortest - 2 + i) + beside));
  }
  return periods;
}

std::vector<double> find_beats(const Curve& marks, double period, double phase, double duration) {
  const auto reach = std::max(std::llround(0.08 * period / kStep), 1LL);
  const double level = 3 * mean(marks);
  std::vector<double> beats;
  for (double t = phase - period; t < duration - 1e-9;) {
    const long long centre = std::llround(t / kStep);
    long long best = -1;
    for (long long k = std::max(0LL, centre - reach);
         k <= centre + reach && k < static_cast<long long>(marks.size()); ++k)
      if (best < 0 || marks[k] > marks[best]) best = k;
    const double beat = best >= 0 && marks[best] > level ? kStep * static_cast<double>(best) : t;
    if (beat >= 0 && beat < duration && (beats.empty() || beat - beats.back() > period / 2))
      beats.push_back(beat);
    t = beat + period;
  }
  return beats;
}

// The period near `about` whose evenly spaced beats meet most of the music.
double exact_period(const Curve& even, double about) {
  double best = about, most = -1;
  for (double period = 0.985 * about; period <= 1.015 * about; period += 0.0005) {
    for (double phase = 0; phase < period; phase += kStep) {
      double sum = 0;
      for (double t = phase; frame_at(t) < even.size(); t += period) sum += even[frame_at(t)];
      if (sum > most) {
        most = sum;
        best = period;
      }
    }
  }
  return best;
}

struct Pulse {
  double period = 0;  // seconds
  std::vector<double> beats;
  // How much of a stroke is on the first, second, third and fourth of four beats, and on all.
  std::array<double, kBarBeats> drums{};
  double drummed = -1;
  double deep = 0;  // strokes of the deep drum
};

// Finds beats where the drums are.
class Drummer {
 public:
  Drummer(const Curve& onset, const Curve& bass, const Curve& body, const Curve& broad,
          double duration)
      : marks_(onset), bass_(bass), deep_(find_strokes(bass, duration)), duration_(duration) {
    strokes_ = find_strokes(body, duration);
    const Curve wide = find_strokes(broad, duration);
    const double most = std::ranges::max(onset);
    for (std::size_t t = 0; t < marks_.size(); ++t) {
      strokes_[t] = std::sqrt(std::max(strokes_[t], deep_[t]) * wide[t]);
      marks_[t] = marks_[t] / most + strokes_[t] / 2;
    }
  }

  // The beats of that period that have most drums.
  Pulse pulse(double period) const {
    Pulse best;
    for (double phase = 0; phase < period; phase += kStep) {
      Pulse pulse = from(phase, period);
      if (pulse.drummed > best.drummed) best = std::move(pulse);
    }
    if (best.beats.empty()) return best;
    // A loud hi-hat may be taken for a drum, but has no bass.
    Pulse between = from(std::fmod(best.beats.back() + period / 2, period), period);
    const bool deeper = between.deep > 2 * best.deep;
    return deeper && between.drummed >= kNearly * best.drummed ? between : best;
  }

  // Whether the deep drum is struck between the beats, too: always, and not only a bass line, which
  // is weaker.
  bool kicks_between(const Pulse& pulse) const {
    Curve between, all;
    for (const double beat : pulse.beats) {
      between.push_back(near(bass_, beat + pulse.period / 2));
      all.insert(all.end(), {near(bass_, beat), between.back()});
    }
    if (all.empty()) return false;
    std::ranges::sort(between);
    std::ranges::sort(all);
    return between[between.size() / 5] >= kAlike * all[all.size() * 9 / 10];
  }

 private:
  Pulse from(double phase, double period) const {
    Pulse pulse{period, find_beats(marks_, period, phase, duration_)};
    std::array<double, kBarBeats> counts{};
    for (std::size_t i = 0; i < pulse.beats.size(); ++i) {
      pulse.drums[i % kBarBeats] += near(strokes_, pulse.beats[i]);
      pulse.deep += near(deep_, pulse.beats[i]);
      ++counts[i % kBarBeats];
    }
    pulse.drummed = 0;
    for (std::size_t i = 0; i < kBarBeats; ++i) {
      pulse.drums[i] /= std::max(counts[i], 1.0);
      pulse.drummed += pulse.drums[i] / kBarBeats;
    }
    return pulse;
  }

  static double near(const Curve& strokes, double beat) {
    const std::size_t frame = frame_at(beat);
    double most = 0;
    for (std::size_t k = frame < 2 ? 0 : frame - 2; k <= frame + 2; ++k)
      most = std::max(most, at(strokes, k));
    return most;
  }

  Curve marks_, bass_, deep_, strokes_;
  double duration_;
};

// The fastest pulse whose every beat has a drum: faster ones beat on the hi-hats between them.
Pulse find_pulse(const std::vector<double>& periods, const Drummer& drummer, const Curve& even) {
  std::vector<Pulse> pulses;
  for (const double period : periods) pulses.push_back(drummer.pulse(period));
  const double least = kNearly * std::ranges::max(pulses, {}, &Pulse::drummed).drummed;
  std::erase_if(pulses, [&](const Pulse& pulse) { return pulse.drummed < least; });
  double period = std::ranges::min(pulses, {}, &Pulse::period).period;
  if (period / 2 >= kShortest && drummer.kicks_between(drummer.pulse(period))) {
    period /= 2;  // these were only the claps of house or fast rock
  } else if (period / 2 >= kBroken) {
    // Broken beats leave out one drum of four, or some here and there.
    Pulse faster = drummer.pulse(period / 2);
    std::ranges::sort(faster.drums);
    if (faster.drums[1] >= kNearly || faster.drummed >= kMost) period /= 2;
  }
  return drummer.pulse(exact_period(even, period));
}

// Half or twice as many beats, whichever is more like the music.
std::optional<double> other_bpm(const Likeness& alike, double bpm) {
  std::optional<double> other;
  for (const double candidate : {bpm / 2, bpm * 2}) {
    if (candidate < 40 || candidate > 240) continue;
    if (!other || alike(frame_at(60 / candidate)) > alike(frame_at(60 / *other))) other = candidate;
  }
  return other;
}

double median(std::vector<double> values) {
  if (values.empty()) return 0;
  std::ranges::sort(values);
  return values[values.size() / 2];
}

// How much stronger the music is on the beats than between them.
double contrast(const Curve& onset, const std::vector<double>& beats, double period) {
  const auto strength = [&](double shift) {
    std::vector<double> all;
    for (const double beat : beats) {
      const double t = beat + shift;
      all.push_back(std::max({at(onset, frame_at(t - kStep)), at(onset, frame_at(t)),
                              at(onset, frame_at(t + kStep))}));
    }
    return median(std::move(all));
  };
  const double on = strength(0), off = strength(period / 2);
  return on > 0 ? std::clamp(1 - off / on, 0.0, 1.0) : 0;
}

std::vector<double> find_bars(const Curve& onset, const std::vector<double>& beats) {
  std::size_t first = 0;
  double most = -1;
  for (std::size_t f = 0; f < std::min(beats.size(), kBarBeats); ++f) {
    double sum = 0;
    for (std::size_t i = f; i < beats.size(); i += kBarBeats) sum += at(onset, frame_at(beats[i]));
    if (sum >= most) {
      most = sum;
      first = f;
    }
  }
  std::vector<double> bars;
  for (std::size_t i = first; i < beats.size(); i += kBarBeats) bars.push_back(beats[i]);
  return bars;
}

}  // namespace

struct Listener::State {
  using Tones = std::array<float, kFrame / 2>;  // how strong each is

  kissfft<float> transform{kFrame, false};
  std::array<float, kFrame> window;
  std::vector<float> pending = std::vector<float>(kBefore);  // from the next frame's start on
  std::size_t samples = 0;
  Tones magnitudes{}, before;  // of the last frame; as `loud` below
  double loud_before = 0;
  Curve flux, loudness, bass, body, broad;

  State() {
    for (int i = 0; i < kFrame; ++i)
      window[i] = static_cast<float>(0.5 - 0.5 * std::cos(2 * std::numbers::pi * i / kFrame));
    before.fill(1);
  }

  // How much the logarithms of all tones that grow louder grow. They are those of two products,
  // since taking one for each tone would cost more than all else; no product of 64 factors is too
  // large for a number.
  double growth(const Tones& now) {
    constexpr std::size_t lanes = 8;
    std::array<double, lanes> own, larger;
    own.fill(1);
    larger.fill(1);
    for (std::size_t k = 0; k < now.size(); k += lanes) {
      for (std::size_t i = 0; i < lanes; ++i) {
        const float loud = 1 + 100 * now[k + i], last = before[k + i];
        own[i] *= loud;
        larger[i] *= loud > last ? loud : last;
        before[k + i] = loud;
      }
    }
    double loud_now = 0, grown = -loud_before;
    for (std::size_t i = 0; i < lanes; ++i) {
      loud_now += std::log(own[i]);
      grown += std::log(larger[i]);
    }
    loud_before = loud_now;
    return std::max(0.0, grown);
  }

  void keep(const float* frame, const Tones& now) {
    const auto grown = [&](std::size_t from, std::size_t to) {
      double sum = 0;
      for (std::size_t k = from; k < to; ++k) sum += std::max(0.0f, now[k] - magnitudes[k]);
      return sum;
    };
    bass.push_back(grown(1, kBassBins));
    body.push_back(grown(kBassBins, kBodyBins));
    double roots = 0;  // more when all begin than when one is loud
    for (const auto& [from, to] : kDrumBins) roots += std::sqrt(grown(from, to));
    broad.push_back(roots * roots * roots);
    magnitudes = now;

    flux.push_back(growth(now));

    const std::size_t first = (flux.size() - 1) * kHop;
    const std::size_t own = std::min<std::size_t>(kHop, samples > first ? samples - first : 0);
    double squares = 0;
    for (std::size_t i = 0; i < own; ++i)
      squares += static_cast<double>(frame[kBefore + i]) * frame[kBefore + i];
    loudness.push_back(own > 0 ? std::sqrt(squares / static_cast<double>(own)) : 0);
  }

  // Two frames at once: the transform of numbers that have two parts tells of both.
  void look_at(const float* frame) {
    std::array<std::complex<float>, kFrame> shaped, bins;
    for (int i = 0; i < kFrame; ++i)
      shaped[i] = {frame[i] * window[i], frame[i + kHop] * window[i]};
    transform.transform(shaped.data(), bins.data());
    Tones first{}, second{};  // what does not change says nothing about tones
    for (std::size_t k = 1; k < first.size(); ++k) {
      const auto one = bins[k], other = bins[kFrame - k];
      const float a = one.real() + other.real(), b = one.imag() - other.imag();
      const float c = one.imag() + other.imag(), d = one.real() - other.real();
      first[k] = std::sqrt(a * a + b * b) / 2;
      second[k] = std::sqrt(c * c + d * d) / 2;
    }
    keep(frame, first);
    keep(frame + kHop, second);
  }

  void look() {
    std::size_t from = 0;
    for (; from + kPair <= pending.size(); from += 2 * kHop) look_at(pending.data() + from);
    pending.erase(pending.begin(), pending.begin() + static_cast<std::ptrdiff_t>(from));
  }
};

Listener::Listener() : state_(std::make_unique<State>()) {}
Listener::~Listener() = default;

void Listener::add(std::span<const float> samples) {
  state_->samples += samples.size();
  state_->pending.insert(state_->pending.end(), samples.begin(), samples.end());
  state_->look();
}

Map Listener::finish() {
  State& state = *state_;
  const std::size_t frames = state.samples / kHop + 1;
  while (state.flux.size() < frames) {
    state.pending.resize(kPair);  // silence follows
    state.look();
  }
  for (Curve* curve : {&state.flux, &state.loudness, &state.bass, &state.body, &state.broad})
    curve->resize(frames);

  Map map;
  map.duration = static_cast<double>(state.samples) / kRate;
  map.quiet = quiet_stretches(state.loudness, map.duration);
  if (map.duration < 2 || std::ranges::max(state.loudness) < 0.0001) return map;
  const Curve onset = onset_curve(state.flux), even = smooth(onset);
  const std::vector<Hit> hits = all_hits(onset);
  map.hits = strongest(hits);
  const Likeness alike(onset);
  const auto periods = find_periods(alike, map.duration);
  if (periods.empty()) return map;
  const Drummer drummer(onset, state.bass, state.body, state.broad, map.duration);
  const Pulse pulse = find_pulse(periods, drummer, even);
  const double sure =
      (alike(frame_at(pulse.period)) + contrast(onset, pulse.beats, pulse.period)) / 2;
  if (sure < kLeastSure) return map;
  map.bpm = 60 / pulse.period;
  map.alt_bpm = other_bpm(alike, *map.bpm);
  map.beats = pulse.beats;
  map.bars = find_bars(onset, map.beats);
  map.confidence = rounded(std::min(sure, 1.0), 2);
  return map;
}

}  // namespace ovr::beats
