#pragma once
#include <map>
#include <memory>
#include <mutex>
#include <string>

namespace ovr {

// A mutex for each name, for as long as somebody holds or awaits it.
class Turns {
 public:
  std::shared_ptr<std::mutex> of(const std::string& name) {
    const std::lock_guard lock(guard_);
    std::erase_if(all_, [](const auto& entry) { return entry.second.expired(); });
    auto mutex = all_[name].lock();
    if (!mutex) all_[name] = mutex = std::make_shared<std::mutex>();
    return mutex;
  }

 private:
  std::mutex guard_;
  std::map<std::string, std::weak_ptr<std::mutex>> all_;
};

}  // namespace ovr
