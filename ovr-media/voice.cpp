#include "ovr-media/voice.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace ovr {
namespace {

constexpr std::size_t kShortest = 9, kLongest = 60;  // samples of a wave: from 440 down to 67 Hz
constexpr std::size_t kWindow = 2 * kLongest;        // samples
constexpr float kHigh = 0.76f;     // leaves little below 200 Hz, such as wind, engines and hum
constexpr float kTone = 0.65f;     // how alike a sound with a tone is to itself a wave later
constexpr float kSilent = 1e-4f;   // below it, silence is slow to reckon with
constexpr float kLoud = 0.1f;      // of the loudest sound that is no bang
constexpr float kJump = 0.12f;     // octaves; a tone goes no further between two moments
constexpr std::size_t kSpan = 4;   // moments, within which a tone glides or stays
constexpr float kGlide = 0.03f;    // octaves, within that time
constexpr std::size_t kLeast = 5;  // moments; most effects glide for less
constexpr double kShare = 0.03;    // of all that is heard

// The tone of these samples in octaves, or 0.
float tone_of(std::span<const float> samples) {
  std::array<float, kLongest + 2> alike{};
  const float* x = samples.data();
  float best = 0, here = 1e-9f;
  for (std::size_t i = 0; i < kWindow; ++i) here += x[i] * x[i];
  for (std::size_t lag = kShortest - 1; lag < alike.size(); ++lag) {
    float both = 0, later = 1e-9f;
    for (std::size_t i = 0; i < kWindow; ++i) {
      both += x[i] * x[i + lag];
      later += x[i + lag] * x[i + lag];
    }
    alike[lag] = both / std::sqrt(here * later);
    if (lag >= kShortest && lag <= kLongest) best = std::max(best, alike[lag]);
  }
  if (best < kTone) return 0;
  // It is as alike two waves later: the first top counts, between the samples.
  for (std::size_t lag = kShortest; lag <= kLongest; ++lag) {
    const float before = alike[lag - 1], top = alike[lag], after = alike[lag + 1];
    if (top < 0.9f * best || top < before || top < after) continue;
    const float bend = before - 2 * top + after;
    const float off = bend < 0 ? 0.5f * (before - after) / bend : 0;
    return std::log2(Voice::kRate / 2 / (static_cast<float>(lag) + off));
  }
  return 0;
}

}  // namespace

void Voice::add(std::span<const float> samples) {
  Moment moment;
  for (std::size_t i = 0; i + 1 < samples.size(); i += 2) {
    const float sample = (samples[i] + samples[i + 1]) / 2;
    high_ = kHigh * (high_ + sample - before_);
    before_ = sample;
    moment.level = std::max(moment.level, std::abs(high_));
    last_.push_back(high_);
  }
  constexpr std::size_t kept = kWindow + kLongest + 1;
  if (last_.size() > kept) last_.erase(last_.begin(), last_.end() - kept);
  if (last_.size() == kept && moment.level > kSilent) moment.tone = tone_of(last_);
  moments_.push_back(moment);
}

bool Voice::is_heard() const {
  if (moments_.empty()) return false;
  std::vector<float> levels;
  for (const Moment& one : moments_) levels.push_back(one.level);
  const auto usual = levels.begin() + static_cast<std::ptrdiff_t>(levels.size() * 99 / 100);
  std::ranges::nth_element(levels, usual);
  std::size_t heard = 0, glides = 0, stays = 0;
  std::size_t length = 0;  // moments for which a tone has gone on
  for (std::size_t i = 0; i < moments_.size(); ++i) {
    const Moment& now = moments_[i];
    const bool is_loud = now.level > kLoud * *usual;
    if (is_loud) ++heard;
    const bool has_tone = is_loud && now.tone > 0;
    const bool goes_on =
        has_tone && length > 0 && std::abs(now.tone - moments_[i - 1].tone) < kJump;
    length = goes_on ? length + 1 : has_tone;
    if (length <= kSpan) continue;
    ++(std::abs(now.tone - moments_[i - kSpan].tone) > kGlide ? glides : stays);
  }
  return glides >= kLeast && glides > kShare * heard && 2 * glides > stays;
}

}  // namespace ovr
