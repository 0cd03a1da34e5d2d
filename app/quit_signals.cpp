#include "app/quit_signals.h"

#include <fcntl.h>
#include <signal.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <string>
#include <thread>
#include <utility>

#include "ovr-core/log.h"

namespace ovr {
namespace {

std::atomic<int> quit_pipe = -1;  // the end for writing
static_assert(std::atomic<int>::is_always_lock_free);

void on_signal(int number) {
  const int error = errno;
  const int pipe = quit_pipe.load();
  const char byte = static_cast<char>(number);
  if (pipe >= 0) (void)!write(pipe, &byte, 1);
  errno = error;
}

const char* name_of(int number) {
  switch (number) {
    case SIGHUP:
      return "SIGHUP";
    case SIGINT:
      return "SIGINT";
    case SIGTERM:
      return "SIGTERM";
  }
  return "a signal";
}

}  // namespace

void catch_quit_signals(bool hangup, std::function<void()> reaction) {
  int ends[2];
  if (pipe2(ends, O_CLOEXEC) != 0) return;
  fcntl(ends[1], F_SETFL, O_NONBLOCK);  // a full pipe loses a signal, but never holds a thread up
  quit_pipe = ends[1];

  struct sigaction action = {};
  action.sa_handler = on_signal;
  action.sa_flags = SA_RESTART;
  sigemptyset(&action.sa_mask);
  sigaction(SIGTERM, &action, nullptr);
  sigaction(SIGINT, &action, nullptr);
  if (hangup) sigaction(SIGHUP, &action, nullptr);

  std::thread([from = ends[0], reaction = std::move(reaction)] {
    for (;;) {
      char number = 0;
      const ssize_t size = read(from, &number, 1);
      if (size == 0) return;
      if (size < 0) continue;
      log(std::string("got ") + name_of(number) + ", closing");
      reaction();
    }
  }).detach();
}

bool raise_quit_signal() {
  if (quit_pipe.load() < 0) return false;
  on_signal(SIGTERM);
  return true;
}

}  // namespace ovr
