#pragma once
#include <atomic>
#include <chrono>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <shared_mutex>
#include <string>
#include <string_view>
#include <utility>

#include "app/app.h"
#include "ovr-core/json.h"
#include "ovr-core/result.h"

namespace ovr {

// run.json in the data folder tells other processes where the running app is.
struct RunRecord {
  std::uint32_t pid = 0;
  std::uint16_t port = 0;
  std::string token;
  bool operator==(const RunRecord&) const = default;
};
void write_run(const std::filesystem::path& data_dir, std::uint16_t port, const std::string& token);
std::optional<RunRecord> read_run(const std::filesystem::path& file);
void remove_run(const std::filesystem::path& data_dir);  // only this process's own

// Set by the first quit signal of the command line.
extern std::atomic<bool> INTERRUPTED;

struct Http {
  std::string token;
  std::uint16_t port = 0;
  Result<Json> post(std::string_view method, const Json& args, int read_seconds) const;
};

using OnProgress = std::function<void(float fraction, const std::string& message)>;

// The running app that run.json names, if it is alive and answers.
std::optional<Http> running_app(const Tools& tools);

// Reaches the running app over HTTP. While none runs, an application state inside this process does
// the work. Assistants live for days, so that the app is closed and opened meanwhile: each request
// looks where it belongs.
class Client {
 public:
  explicit Client(bool agent);
  Client(bool agent, Http app);  // always this one

  Result<Json> raw(std::string_view method, const Json& args);
  // As an assistant, through the gate; otherwise the same as `raw`.
  Result<Json> call(std::string_view tool, std::string_view method, const Json& args);
  // Starts a job and waits for its end: its result, or its failure. When `patience` is over, the
  // work goes on without the caller: the answer is then the job's record, with the state "running".
  struct Ended {
    Json value;
    bool runs = false;
  };
  Result<Ended> run_job(std::string_view tool, std::string_view method, const Json& args,
                        const OnProgress& progress, const std::function<bool()>& cancelled);
  void log_activity(std::string_view tool, std::string_view summary, bool ok);

  std::optional<std::string> client_name() const;
  void set_client_name(std::optional<std::string> name);

  // How long a caller is kept waiting.
  std::chrono::duration<double> patience = std::chrono::hours(10000);

  bool app_runs();                                 // another process has the window
  void end_jobs(std::chrono::milliseconds limit);  // those inside this process

  const bool agent;

 private:
  std::optional<Http> app_now();
  std::shared_ptr<App> own_app();

  const Tools tools_;
  const std::optional<Http> only_;
  std::mutex road_mutex_;  // guards the four below
  std::optional<std::pair<RunRecord, Http>> running_;
  std::shared_ptr<App> own_;
  std::set<std::string> tasks_;  // the ids of those that were begun in the running app
  std::set<std::string> ended_;  // and in one that was closed since
  mutable std::shared_mutex name_mutex_;
  std::optional<std::string> name_;
};

}  // namespace ovr
