#pragma once
#include <span>
#include <vector>

namespace ovr {

// Tells speech from all else that is heard: the tone of who speaks glides all the time, that of
// music stays for as long as a note lasts, and steps, typing and rain have none.
class Voice {
 public:
  static constexpr int kRate = 8000;           // samples a second
  static constexpr std::size_t kMoment = 160;  // samples

  // The next moment of the sound; the last one may be shorter.
  void add(std::span<const float> samples);
  bool is_heard() const;

 private:
  struct Moment {
    float level = 0;  // the loudest sample
    float tone = 0;   // octaves above 1 Hz; 0 for none
  };
  float before_ = 0, high_ = 0;  // the last sample, and what is left of it without low noise
  std::vector<float> last_;      // of these, half as many a second as come
  std::vector<Moment> moments_;
};

}  // namespace ovr
