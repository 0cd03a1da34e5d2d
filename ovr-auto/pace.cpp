#include "ovr-auto/pace.h"

#include <algorithm>
#include <cmath>

#include "ovr-core/json.h"
#include "ovr-core/numbers.h"

namespace ovr::checks {
namespace {

constexpr double kStill = 0.6;     // a change below it is no movement
constexpr double kStillFor = 1.2;  // seconds that are worth telling
constexpr double kStep = 0.5;      // seconds of one value of activity
constexpr double kBusy = 18;       // of activity
constexpr std::size_t kBusyFor = 2;
constexpr double kCut = 30, kCutContrast = 2.5;
constexpr double kLateStart = 2;  // seconds

double seconds(double value) { return rounded(value, 2); }
std::string tenths(double value) { return number_text(rounded(value, 1), 1); }
std::string from_to(const Span& span) {
  return "from " + tenths(span.start) + " s to " + tenths(span.end) + " s";
}

Json list_of(const std::vector<Span>& spans) {
  Json list = Json::array();
  for (const Span& span : spans)
    list.push_back({{"from", seconds(span.start)}, {"to", seconds(span.end)}});
  return list;
}

std::vector<double> activity_of(const Changes& changes) {
  const auto group =
      static_cast<std::size_t>(std::max(1L, std::lround(changes.sample_fps * kStep)));
  std::vector<double> activity;
  for (std::size_t i = 0; i < changes.diffs.size(); i += group) {
    const std::size_t end = std::min(i + group, changes.diffs.size());
    double sum = 0;
    for (std::size_t k = i; k < end; ++k) sum += changes.diffs[k];
    activity.push_back(rounded(sum / static_cast<double>(end - i), 1));
  }
  return activity;
}

std::vector<Span> still_stretches(const std::vector<double>& diffs, double step, double duration) {
  std::vector<Span> still;
  for (std::size_t i = 0; i < diffs.size(); ++i) {
    if (diffs[i] >= kStill) continue;
    const double start = static_cast<double>(i) * step;
    while (i < diffs.size() && diffs[i] < kStill) ++i;
    // The picture stands until the first that differs, or to the end.
    const double end = i < diffs.size() ? static_cast<double>(i + 1) * step
                                        : std::max(duration, static_cast<double>(i) * step);
    if (end - start >= kStillFor - 1e-9) still.push_back({start, end});
  }
  return still;
}

std::vector<Span> busy_stretches(const std::vector<double>& activity, double duration) {
  std::vector<Span> busy;
  for (std::size_t i = 0; i < activity.size(); ++i) {
    const std::size_t first = i;
    while (i < activity.size() && activity[i] >= kBusy) ++i;
    if (i - first >= kBusyFor) {
      busy.push_back(
          {static_cast<double>(first) * kStep, std::min(static_cast<double>(i) * kStep, duration)});
    }
  }
  return busy;
}

// Single frames that are held while the picture moves before and after them.
std::size_t repeated_frames(const Changes& changes) {
  const auto& diffs = changes.diffs;
  std::size_t count = 0;
  for (std::size_t i = 0; i + 2 < diffs.size(); ++i)
    count += changes.same[i + 1] && diffs[i] >= kStill && diffs[i + 2] >= kStill;
  return count;
}

Json cuts_of(const std::vector<double>& diffs, double step) {
  Json cuts = Json::array();
  for (std::size_t i = 0; i < diffs.size(); ++i) {
    double around = 1;
    for (std::size_t k = i < 2 ? 0 : i - 2; k <= i + 2 && k < diffs.size(); ++k)
      if (k != i) around = std::max(around, diffs[k]);
    if (diffs[i] >= kCut && diffs[i] > kCutContrast * around)
      cuts.push_back(seconds(static_cast<double>(i + 1) * step));
  }
  return cuts;
}

}  // namespace

Json pace(const Changes& changes, double duration) {
  const auto& diffs = changes.diffs;
  const double step = 1 / changes.sample_fps;
  const std::vector<double> activity = activity_of(changes);
  const std::vector<Span> still = still_stretches(diffs, step, duration);
  const std::vector<Span> busy = busy_stretches(activity, duration);
  const std::size_t repeated = repeated_frames(changes);
  const auto moved = std::ranges::find_if(diffs, [](double diff) { return diff >= kStill; });
  Json first_change;
  if (moved != diffs.end())
    first_change = seconds(static_cast<double>(moved - diffs.begin() + 1) * step);

  std::vector<std::string> advice;
  if (diffs.empty()) {
    advice.push_back("The video is too short to judge its pace.");
  } else if (first_change.is_null()) {
    advice.push_back("Nothing moves in the whole video (" + tenths(duration) + " s).");
  } else {
    if (first_change > kLateStart) {
      advice.push_back("The picture first changes at " + tenths(first_change) +
                       " s; show a visible change in the first second or two.");
    }
    std::vector<Span> longest = still;
    std::ranges::stable_sort(longest, std::greater{},
                             [](const Span& span) { return span.end - span.start; });
    const std::size_t most = advice.empty() ? 2 : 1;
    for (std::size_t i = 0; i < std::min(most, longest.size()); ++i)
      advice.push_back("Nothing moves " + from_to(longest[i]) + ".");
    if (advice.empty() && !busy.empty()) {
      advice.push_back("The picture changes very fast " + from_to(busy.front()) +
                       "; give the eye a moment to rest.");
    }
    if (advice.empty()) advice.push_back("The picture keeps moving: no still stretch over 1.2 s.");
    if (repeated > 0 && advice.size() <= 1) {
      advice.push_back(std::to_string(repeated) +
                       " frame(s) repeat exactly in the middle of motion; the picture may "
                       "stutter there.");
    }
  }

  return {{"duration", seconds(duration)},
          {"step", kStep},
          {"activity", activity},
          {"still", list_of(still)},
          {"busy", list_of(busy)},
          {"first_change_at", first_change},
          {"repeated_frames", repeated},
          {"cuts", cuts_of(diffs, step)},
          {"sentences", advice},
          {"how",
           "activity = mean grey change between frames 0.1 s apart (0-255) per 0.5 s; still = over "
           "1.2 s below 0.6; busy = 1 s or more above 18."}};
}

}  // namespace ovr::checks
