#pragma once
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "ovr-core/types.h"

// The beat of a piece of music.
namespace ovr::beats {

inline constexpr int kRate = 22050;  // samples a second

struct Hit {
  double t = 0, strength = 0;  // seconds; from 0 to 1
};

// All times are seconds from the first sample.
struct Map {
  std::optional<double> bpm;      // none when there is no steady beat
  std::optional<double> alt_bpm;  // half or double, when it could be counted that way
  std::vector<double> beats, bars;
  std::vector<Hit> hits;    // the strongest sounds
  std::vector<Span> quiet;  // rests of a second or more
  double confidence = 0, duration = 0;
};

// Listens while the sound arrives, so that hours of it are never held.
class Listener {
 public:
  Listener();
  ~Listener();
  void add(std::span<const float> samples);
  Map finish();  // once, when all samples are there

 private:
  struct State;
  std::unique_ptr<State> state_;
};

}  // namespace ovr::beats
