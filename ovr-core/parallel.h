#pragma once
#include <algorithm>
#include <atomic>
#include <cstddef>
#include <exception>
#include <mutex>
#include <system_error>
#include <thread>
#include <vector>

namespace ovr {

// Calls `work(i)` for every i below `count`, on up to eight threads. What one of them throws is
// thrown here, once all have ended.
template <class Work>
void in_parallel(std::size_t count, const Work& work) {
  std::atomic<std::size_t> next = 0;
  std::exception_ptr thrown;
  std::mutex mutex;
  const auto run = [&] {
    try {
      for (std::size_t i = next++; i < count; i = next++) work(i);
    } catch (...) {
      const std::lock_guard lock(mutex);
      if (!thrown) thrown = std::current_exception();
      next = count;
    }
  };
  {
    std::vector<std::jthread> helpers;
    for (std::size_t i = 1; i < std::min<std::size_t>(8, count); ++i) {
      try {
        helpers.emplace_back(run);
      } catch (const std::system_error&) {
        break;
      }
    }
    run();
  }
  if (thrown) std::rethrow_exception(thrown);
}

}  // namespace ovr
