/*
 * Wraps a report for several threads: fractions below the furthest so far are dropped, equal ones
 * pass with their text.
 */
#include "ovr-core/progress.h"

#include <memory>
#include <mutex>

namespace ovr {

Report only_forward(Report report) {
  struct State {
    std::mutex mutex;
    double furthest = 0;
  };
  return [report = std::move(report), state = std::make_shared<State>()](double fraction,
                                                                         std::string_view text) {
    // Held during the call too, so reports arrive in order; `report` must not call the wrapper
    // again.
    const std::lock_guard lock(state->mutex);
    if (!report || fraction < state->furthest) return;
    state->furthest = fraction;
    report(fraction, text);
  };
}

}  // namespace ovr
