#pragma once
#include <chrono>
#include <filesystem>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>

#include "ovr-core/files.h"
#include "ovr-core/proc.h"

namespace ovr {

// Lets the threads of this process have a name one after the other.
class Turns {
 public:
  // Held until it ends.
  struct Turn {
    std::shared_ptr<std::timed_mutex> mutex;
    std::unique_lock<std::timed_mutex> lock;
  };

  Turn take(const std::string& name) {
    auto mutex = of(name);
    std::unique_lock lock(*mutex);
    return {std::move(mutex), std::move(lock)};
  }

  // None when that takes too long.
  std::optional<Turn> take(const std::string& name, std::chrono::steady_clock::time_point end) {
    auto mutex = of(name);
    std::unique_lock lock(*mutex, end);
    if (!lock) return std::nullopt;
    return Turn{std::move(mutex), std::move(lock)};
  }

  // None when the waiting is cancelled.
  std::optional<Turn> take(const std::string& name, const Cancel& cancel) {
    auto mutex = of(name);
    std::unique_lock lock(*mutex, std::defer_lock);
    while (!lock.try_lock_for(std::chrono::milliseconds(100))) {
      if (cancel.is_cancelled()) return std::nullopt;
    }
    return Turn{std::move(mutex), std::move(lock)};
  }

 private:
  // A mutex is there for as long as somebody holds or awaits it.
  std::shared_ptr<std::timed_mutex> of(const std::string& name) {
    const std::lock_guard lock(guard_);
    std::erase_if(all_, [](const auto& entry) { return entry.second.expired(); });
    auto mutex = all_[name].lock();
    if (!mutex) all_[name] = mutex = std::make_shared<std::timed_mutex>();
    return mutex;
  }

  std::mutex guard_;
  std::map<std::string, std::weak_ptr<std::timed_mutex>> all_;
};

// Keeps other writers out of a folder: threads of this process and other processes. Everybody has
// to name the folder in the same way.
class FolderLock {
 public:
  explicit FolderLock(const std::filesystem::path& folder)
      : threads_(turns.take(folder.string())), folder_(lock_folder(folder)) {}
  // False when other programs could not be kept out.
  explicit operator bool() const { return static_cast<bool>(folder_); }

 private:
  static inline Turns turns;

  Turns::Turn threads_;
  Fd folder_;
};

}  // namespace ovr
