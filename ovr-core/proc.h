#pragma once
#include <atomic>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "ovr-core/result.h"

namespace ovr {

// A program to run, as a value. Without `folder` it starts in the caller's; `env` adds to and
// replaces members of the caller's environment.
struct Command {
  std::string program;
  std::vector<std::string> args;
  std::filesystem::path folder;
  std::vector<std::pair<std::string, std::string>> env;
  int nice = 0;
  double limit = 0;  // seconds after which `run` and `quick` end the program; 0 for none

  Command& arg(std::string text) {
    args.push_back(std::move(text));
    return *this;
  }
  Command& add(std::initializer_list<std::string> texts) {
    args.insert(args.end(), texts);
    return *this;
  }
};

// A stop flag that copies share. Once set it stays set.
class Cancel {
 public:
  void cancel() const { flag_->store(true); }
  bool is_cancelled() const { return flag_->load() || (whole_ && whole_->is_cancelled()); }
  // A flag for a part of the work, which stops with the whole.
  Cancel part() const {
    Cancel part;
    part.whole_ = std::make_shared<const Cancel>(*this);
    return part;
  }

 private:
  std::shared_ptr<std::atomic<bool>> flag_ = std::make_shared<std::atomic<bool>>(false);
  std::shared_ptr<const Cancel> whole_;
};

// What `run` fails with at the limit, and when there was nothing to start: callers who know what
// the person waits for have sentences of their own.
inline constexpr const char* kTooLong = "This took too long and was stopped.";
inline constexpr const char* kNotStarted =
    "A part of Ovrel could not start. Go to Home and check for missing resources.";

enum class Stream { Out, Err };

struct Output {
  std::string out;  // lines of standard output, up to about 16 MiB
  std::string err;  // the last part of standard error, at most 8 KiB
  int code = 0;     // the exit code, or -1 when a signal ended the program
};

using OnLine = std::function<void(Stream, std::string_view)>;

// Runs a program to its end and hands every line to `on_line` on this thread. Any exit code is a
// success; a stopped run fails with "Cancelled", and one that found no room on the disk says so.
// The program and all that it leaves behind are gone when this returns, and end with this process,
// however it ends.
Result<Output> run(const Command& command, const Cancel& cancel, const OnLine& on_line = {});

// The same for output that is not text: hands over the bytes as they come, in pieces of any size,
// and answers the exit code.
using OnBytes = std::function<void(Stream, std::string_view)>;
Result<int> run_bytes(const Command& command, const Cancel& cancel, const OnBytes& on_bytes);

// For programs that answer at once: the trimmed standard output, or nothing unless it ended with 0.
std::optional<std::string> quick(const Command& command);

// Ends every program that `run` and `quick` have running, before an early exit.
void end_programs();

}  // namespace ovr
