#include "ovr-core/supervisor.h"

#include <dirent.h>
#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/prctl.h>
#include <sys/signalfd.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "ovr-core/fd.h"

namespace ovr {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr auto kStopGrace = 2s;         // for a tool that was asked to stop
constexpr auto kLeftoverGrace = 500ms;  // for what a tool left behind
constexpr auto kKillAgain = 50ms;       // processes can start others while they are being killed

// A process, also after its id was given to another one.
struct Known {
  pid_t id;
  unsigned long long start;
  auto operator<=>(const Known&) const = default;
};

struct Entry {
  Known process;
  pid_t parent;
};

std::optional<Entry> read_entry(pid_t id) {
  char path[32];
  snprintf(path, sizeof path, "/proc/%d/stat", id);
  const int fd = open(path, O_RDONLY | O_CLOEXEC);
  if (fd < 0) return {};
  char text[1024];
  const ssize_t size = read(fd, text, sizeof text - 1);
  close(fd);
  if (size <= 0) return {};
  text[size] = 0;
  // The name stands in parentheses and may hold any character, so look for the last one.
  char* at = strrchr(text, ')');
  if (!at || strlen(at) < 4) return {};
  at += 3;  // behind the state's letter, which is field 3
  Entry entry{{id, 0}, static_cast<pid_t>(strtol(at, &at, 10))};
  for (int field = 5; field <= 22; ++field) entry.process.start = strtoull(at, &at, 10);
  return entry;
}

// Every process below this one, parents before their children.
std::vector<Known> descendants() {
  std::vector<Entry> all;
  if (DIR* folder = opendir("/proc")) {
    while (const dirent* item = readdir(folder))
      if (const pid_t id = atoi(item->d_name); id > 0)
        if (const auto entry = read_entry(id)) all.push_back(*entry);
    closedir(folder);
  }
  std::vector<Known> found{{getpid(), 0}};
  for (std::size_t i = 0; i < found.size(); ++i)
    for (const Entry& entry : all)
      if (entry.parent == found[i].id) found.push_back(entry.process);
  found.erase(found.begin());
  return found;
}

// Ends everything below this process: SIGTERM once to each, and SIGKILL when its time is up.
class Ending {
 public:
  void within(Clock::duration grace) {
    kill_at_ = std::min(kill_at_, Clock::now() + grace);
    if (grace == Clock::duration::zero()) return;
    for (const Known& process : descendants())
      if (asked_.insert(process).second) kill(process.id, SIGTERM);
  }

  // Kills when it is time, and answers how long to sleep at most, for poll.
  int next() {
    if (kill_at_ == Clock::time_point::max()) return -1;
    const auto left = kill_at_ - Clock::now();
    if (left > Clock::duration::zero())
      return static_cast<int>(std::chrono::ceil<std::chrono::milliseconds>(left).count());
    for (const Known& process : descendants()) kill(process.id, SIGKILL);
    return static_cast<int>(kKillAgain / 1ms);
  }

 private:
  Clock::time_point kill_at_ = Clock::time_point::max();
  std::set<Known> asked_;
};

void report(Notice::Kind kind, int value) {
  const Notice report{kind, value};
  send(kControl, &report, sizeof report, MSG_NOSIGNAL);
}

// Starts the tool in a process group of its own; answers 0 and its id, or an errno.
std::pair<int, pid_t> start_tool(int nice_value, char** argv) {
  int ends[2];  // carries the errno of a failed exec; a successful one closes it
  if (pipe2(ends, O_CLOEXEC) != 0) return {errno, 0};
  const Fd from(ends[0]);
  Fd to(ends[1]);
  const pid_t id = fork();
  if (id < 0) return {errno, 0};
  if (id == 0) {
    sigset_t none;
    sigemptyset(&none);
    sigprocmask(SIG_SETMASK, &none, nullptr);
    setpgid(0, 0);
    prctl(PR_SET_PDEATHSIG, SIGKILL);  // should the supervisor itself be killed
    if (nice_value != 0) (void)!nice(nice_value);
    execvp(argv[0], argv);
    const int error = errno;
    (void)!write(to.get(), &error, sizeof error);
    _exit(127);
  }
  to.close();
  int error = 0;
  if (read(from.get(), &error, sizeof error) != sizeof error) return {0, id};
  waitpid(id, nullptr, 0);
  return {error, id};
}

}  // namespace

bool is_supervisor(int argc, char** argv) {
  return argc >= 3 && strcmp(argv[0], kSupervisorName) == 0;
}

int supervise(int argc, char** argv) {
  prctl(PR_SET_NAME, kSupervisorName);
  std::vector<char*> tool_args;
  for (int i = 2; i < argc; ++i) tool_args.push_back(strdup(argv[i]));
  tool_args.push_back(nullptr);
  const int nice_value = atoi(argv[1]);
  // Who looks for the tool in the list of processes finds it once.
  memset(argv[1], 0, argv[argc - 1] + strlen(argv[argc - 1]) - argv[1]);

  prctl(PR_SET_CHILD_SUBREAPER, 1);
  fcntl(kControl, F_SETFD, FD_CLOEXEC);

  sigset_t watched;
  sigemptyset(&watched);
  for (const int number : {SIGCHLD, SIGTERM, SIGINT, SIGHUP}) sigaddset(&watched, number);
  sigprocmask(SIG_BLOCK, &watched, nullptr);
  const int signals = signalfd(-1, &watched, SFD_CLOEXEC | SFD_NONBLOCK);

  const auto [error, tool] = start_tool(nice_value, tool_args.data());
  if (error != 0) {
    report(Notice::NotStarted, error);
    return 0;
  }
  // The tool's outputs end with the tool, not with this process.
  dup2(STDIN_FILENO, STDOUT_FILENO);
  dup2(STDIN_FILENO, STDERR_FILENO);

  Ending ending;
  pollfd waits[] = {{signals, POLLIN, 0}, {kControl, POLLIN, 0}};
  for (;;) {
    int status = 0;
    pid_t ended = 0;
    while ((ended = waitpid(-1, &status, WNOHANG)) > 0) {
      if (ended != tool) continue;
      report(Notice::Ended, status);
      const bool left_something = waitid(P_ALL, 0, nullptr, WNOHANG | WEXITED | WNOWAIT) == 0;
      if (left_something) ending.within(kLeftoverGrace);
    }
    if (ended < 0) return 0;  // nothing is left

    poll(waits, 2, ending.next());

    signalfd_siginfo signal;
    while (read(signals, &signal, sizeof signal) == sizeof signal)
      if (signal.ssi_signo != SIGCHLD) ending.within(kStopGrace);
    if (waits[1].revents != 0) {
      Order order = Order::Stop;
      if (recv(kControl, &order, sizeof order, MSG_DONTWAIT) <= 0) waits[1].fd = -1;
      ending.within(order == Order::Kill ? Clock::duration::zero() : kStopGrace);
    }
  }
}

}  // namespace ovr
