#pragma once
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <string>
#include <thread>

#include "ovr-core/files.h"

// Whether a process has this text in its command line.
inline bool runs(const std::string& text) {
  for (const auto& process : ovr::entries("/proc")) {
    std::string line = ovr::read_file(process / "cmdline").text.value_or("");
    std::ranges::replace(line, '\0', ' ');
    if (line.find(text) != std::string::npos) return true;
  }
  return false;
}

// How long tests wait for what has to come. It only ends a test that fails: a busy computer may
// take its time.
constexpr std::chrono::seconds kPatience(240);

// Waits until `done` holds; false when it never does.
template <class Done>
bool soon(const Done& done) {
  const auto until = std::chrono::steady_clock::now() + kPatience;
  while (!done()) {
    if (std::chrono::steady_clock::now() > until) return false;
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
  }
  return true;
}

// A `sleep` that only this call names, for scripts that start one.
inline std::string unique_sleep() {
  static int count = 0;
  return "sleep 98" + std::to_string(++count) + "." + std::to_string(getpid());
}
