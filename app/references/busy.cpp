#include "app/references/busy.h"

#include <chrono>
#include <condition_variable>
#include <map>
#include <memory>
#include <mutex>

namespace ovr::references {
namespace {

constexpr auto kLongestWait = std::chrono::seconds(20);

struct Held {
  std::string job, kind;
  bool at_work = false;
  Cancel cancel;  // of the work that goes on
};

std::mutex mutex;
std::condition_variable rested;
std::map<std::filesystem::path, std::shared_ptr<Held>> table;

// Gives the videos of a job free when it ends, however that happens.
class Release {
 public:
  explicit Release(std::string job) : job_(std::move(job)) {}
  Release(const Release&) = delete;
  Release& operator=(const Release&) = delete;
  ~Release() {
    const std::lock_guard lock(mutex);
    std::erase_if(table, [&](const auto& entry) { return entry.second->job == job_; });
  }

 private:
  std::string job_;
};

}  // namespace

std::string job_on(const Folder& folder) {
  const std::lock_guard lock(mutex);
  const auto found = table.find(folder.path);
  return found == table.end() ? "" : found->second->job;
}

Result<Json> start_on(const std::vector<Folder>& folders, Jobs& jobs, std::string_view kind,
                      std::string_view project, JobBody body) {
  // The new job may end before it is in the table; its release waits for this lock.
  const std::lock_guard lock(mutex);
  for (const auto& folder : folders) {
    const auto found = table.find(folder.path);
    if (found == table.end()) continue;
    const auto one_at_a_time = busy_message(kind);
    if (!one_at_a_time) return Json{{"job", found->second->job}};
    return fail(found->second->kind == kind ? *one_at_a_time : kNotReady);
  }
  auto started = jobs.start(kind, project, [body = std::move(body)](const Ctx& job) {
    const Release release(job.id);
    return body(job);
  });
  if (!started) return started;
  for (const auto& folder : folders) {
    table[folder.path] = std::make_shared<Held>(Held{(*started)["job"], std::string(kind)});
  }
  return started;
}

Result<Json> work_on(const Folder& folder, const Ctx& job, const Work& work) {
  std::shared_ptr<Held> held;
  {
    const std::lock_guard lock(mutex);
    const auto found = table.find(folder.path);
    if (found == table.end() || found->second->job != job.id) {
      return fail(kCancelled);
    }
    held = found->second;
    held->cancel = job.cancel.part();
    held->at_work = true;
  }
  struct Rest {
    std::shared_ptr<Held> held;
    ~Rest() {
      {
        const std::lock_guard lock(mutex);
        held->at_work = false;
      }
      rested.notify_all();
    }
  } const rest{held};
  auto done = work(held->cancel);
  if (held->cancel.is_cancelled()) return fail(kCancelled);
  return done;
}

void let_go(const Folder& folder) {
  std::unique_lock lock(mutex);
  const auto found = table.find(folder.path);
  if (found == table.end()) return;
  const auto held = found->second;
  held->cancel.cancel();
  if (rested.wait_for(lock, kLongestWait, [&] { return !held->at_work; })) {
    std::erase_if(table, [&](const auto& entry) { return entry.second == held; });
  }
}

}  // namespace ovr::references
