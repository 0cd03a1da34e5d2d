#pragma once
#include <functional>

namespace ovr {

// Catches SIGTERM and SIGINT (and SIGHUP when asked); a thread runs the reaction for each signal.
void catch_quit_signals(bool hangup, std::function<void()> reaction);

// Sends a quit signal to the reaction as if it had come from outside. False when none are caught.
bool raise_quit_signal();

}  // namespace ovr
