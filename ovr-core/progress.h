#pragma once
#include <functional>
#include <string>
#include <string_view>

namespace ovr {

// Takes a fraction from 0 to 1 and a sentence; an empty sentence keeps the one on show.
using Report = std::function<void(double, std::string_view)>;

// A stretch of a larger progress bar with one sentence.
struct Bar {
  Report report;
  double from = 0, to = 1;
  std::string sentence = {};

  void at(double fraction) const {  // of this stretch
    if (report) report(from + (to - from) * fraction, sentence);
  }
  Bar part(double a, double b) const {
    return {report, from + (to - from) * a, from + (to - from) * b, sentence};
  }
};

// For several threads that report on one bar: it never goes back.
Report only_forward(Report report);

}  // namespace ovr
