/*
 * Runs external programs under a supervisor process and collects what they write. `run` cuts the
 * byte stream of `run_bytes` into lines, while `run_bytes` and `quick` both rest on `carry_out`,
 * which starts a `Process` and polls its control socket and two pipes until the socket closes. The
 * supervisor is this same executable, told apart by its first argument; notices come from it and
 * orders go to it over that socket. The list in `Running` is shared by all threads under one
 * mutex, so that `end_programs` can reach what the others have started and bar new starts.
 */
#include "ovr-core/proc.h"

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <spawn.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <condition_variable>
#include <cstring>
#include <mutex>
#include <set>
#include <system_error>

#include "ovr-core/environment.h"
#include "ovr-core/fd.h"
#include "ovr-core/log.h"
#include "ovr-core/result.h"
#include "ovr-core/supervisor.h"
#include "ovr-core/text.h"
#include "platform/process.h"

namespace ovr {
namespace {

using namespace std::chrono_literals;

// A `Cancel` flag and a time limit wake no descriptor, so a waiting `carry_out` has to look at
// them this often.
constexpr auto kFlagCheck = 100ms;
constexpr auto kEndAll = 1s;
constexpr std::size_t kOutCap = 16 << 20;
// Standard error may grow to this size and is then cut to `kErrKept`. The gap between the two
// means that the text is moved about once per 4 KiB, not at each line.
constexpr std::size_t kErrCap = 8 << 10;
constexpr std::size_t kErrKept = 4 << 10;
constexpr std::size_t kChunk = 256 << 10;

std::string error_text(int error) { return std::generic_category().message(error); }

// The control sockets of all that runs, for `end_programs`. Never destroyed: threads may still run
// programs while the process ends.
struct Running {
  std::mutex mutex;
  std::set<int> controls;
  int starting = 0;  // those that have no socket in the list yet
  std::condition_variable started;
  bool closed = false;  // nothing starts any more
};
Running& running() {
  static Running& running = *new Running;
  return running;
}

// Sends one whole message. With MSG_NOSIGNAL a supervisor that is already gone causes an error
// here, which is ignored, and not a SIGPIPE that would end this process.
void order(int control, Order order) { send(control, &order, sizeof order, MSG_NOSIGNAL); }

// Copies the caller's variables except those that the command sets, then appends the command's
// own, so a replaced name does not stand there twice.
std::vector<std::string> environment(const Command& command) {
  std::vector<std::string> texts;
  for (char** item = environ; *item; ++item) {
    const std::string_view text = *item;
    const auto replaced = [&](const auto& pair) {
      // The `=` must follow directly: a command that sets `PATH` drops `PATH=/bin` but keeps
      // `PATHS=1`. The size check keeps the index within the text.
      return text.size() > pair.first.size() && text.starts_with(pair.first) &&
             text[pair.first.size()] == '=';
    };
    if (std::ranges::none_of(command.env, replaced)) texts.emplace_back(text);
  }
  for (const auto& [name, value] : command.env) texts.push_back(name + "=" + value);
  return texts;
}

// The list points into `texts`, which must outlive it unchanged. The null at the end is what
// posix_spawn needs to find the end of the list.
std::vector<char*> pointers(std::vector<std::string>& texts) {
  std::vector<char*> list;
  for (std::string& text : texts) list.push_back(text.data());
  list.push_back(nullptr);
  return list;
}

// A tool below its supervisor. The destructor ends both and waits for them.
class Process {
 public:
  Fd out, err, control;  // without `with_err`, standard error leads nowhere
  int error = 0;         // why it could not be started, or 0

  Process(const Command& command, bool with_err) {
    Running& all = running();
    {
      // The check of `closed` and the count happen under one lock: `end_programs` either sees this
      // start in `starting` or has already forbidden it.
      std::lock_guard lock(all.mutex);
      if (all.closed) {
        error = ECANCELED;
        return;
      }
      ++all.starting;
    }
    error = start(command, with_err);
    // The socket is listed and the count lowered in one step. Otherwise `end_programs` could find
    // nothing starting and still miss this program.
    std::lock_guard lock(all.mutex);
    if (error == 0) all.controls.insert(control.get());
    --all.starting;
    all.started.notify_all();
  }
  Process(const Process&) = delete;

  ~Process() {
    if (error != 0) return;
    {
      // The socket leaves the list before it is closed. The system may give its number to another
      // descriptor at once, and `end_programs` would then send its order there.
      std::lock_guard lock(running().mutex);
      running().controls.erase(control.get());
    }
    // The supervisor takes the closed socket as a request to stop and exits once nothing is left
    // below it; waitpid then reaps it, and is repeated when a signal interrupts it.
    control.close();
    while (waitpid(supervisor_, nullptr, 0) < 0 && errno == EINTR) {
    }
  }

 private:
  int start(const Command& command, bool with_err) {
    int sockets[2], outs[2], errs[2];
    // SOCK_SEQPACKET keeps messages apart, so one recv gives one whole notice or order.
    // Close-on-exec keeps programs that other threads start meanwhile from inheriting the ends,
    // which would hide that they were closed.
    if (socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, sockets) != 0) return errno;
    control = Fd(sockets[0]);
    // The `_there` ends belong to the child and are closed here on return, also on an early one.
    // If this process kept a write end, its own reads would never come to the end of the pipe.
    const Fd control_there(sockets[1]);
    if (pipe2(outs, O_CLOEXEC) != 0) return errno;
    out = Fd(outs[0]);
    const Fd out_there(outs[1]);
    fcntl(out_there.get(), F_SETPIPE_SZ, 1 << 20);  // fewer changes between writer and reader
    Fd err_there;
    if (with_err) {
      if (pipe2(errs, O_CLOEXEC) != 0) return errno;
      err = Fd(errs[0]);
      err_there = Fd(errs[1]);
    }

    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_adddup2(&actions, out_there.get(), STDOUT_FILENO);
    if (with_err)
      posix_spawn_file_actions_adddup2(&actions, err_there.get(), STDERR_FILENO);
    else
      posix_spawn_file_actions_addopen(&actions, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
    posix_spawn_file_actions_adddup2(&actions, control_there.get(), kControl);
    posix_spawn_file_actions_addopen(&actions, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
    // Comes after the dup2 actions, because the descriptors they copy from may be among those
    // closed here.
    posix_spawn_file_actions_addclosefrom_np(&actions, kControl + 1);
    if (!command.folder.empty())
      posix_spawn_file_actions_addchdir_np(&actions, command.folder.c_str());

    platform::FreshSession session;
    // `supervise` reads the nice value from argv[1] and the tool from argv[2] on: a program `tool`
    // with the argument `-v` and nice 10 gives {kSupervisorName, "10", "tool", "-v"}.
    std::vector<std::string> args{kSupervisorName, std::to_string(command.nice), command.program};
    args.insert(args.end(), command.args.begin(), command.args.end());
    std::vector<std::string> env = environment(command);
    // This very program, also when its file was replaced meanwhile.
    const int failure = posix_spawn(&supervisor_, "/proc/self/exe", &actions, &session.attributes,
                                    pointers(args).data(), pointers(env).data());
    posix_spawn_file_actions_destroy(&actions);
    return failure;
  }

  pid_t supervisor_ = 0;
};

// How a program ended: with neither value, nobody knows.
struct End {
  int not_started = 0;  // an errno
  // The raw status from waitpid, to be read with WIFEXITED and WEXITSTATUS.
  std::optional<int> status;
  bool too_long = false;  // it was ended at its limit
};

// Runs a program and hands its bytes to `take(stream, bytes)` until it and all that it started are
// gone.
template <class Take>
End carry_out(const Command& command, const Cancel* cancel, bool with_err, const Take& take) {
  Process process(command, with_err);
  if (process.error != 0) return {process.error, {}};

  End end;
  const auto begin = std::chrono::steady_clock::now();
  // The limit counts only while the tool itself runs. Once its status is known, the supervisor has
  // its own deadline for what was left behind.
  const auto is_over = [&] {
    return command.limit > 0 && !end.status &&
           std::chrono::steady_clock::now() - begin >= std::chrono::duration<double>(command.limit);
  };
  std::string buffer(kChunk, 0);
  // Takes what is there, at most `limit` bytes; closes the pipe at its end.
  const auto read_some = [&](Fd& pipe, Stream stream, std::size_t limit) {
    const ssize_t size = read(pipe.get(), buffer.data(), std::min(buffer.size(), limit));
    if (size > 0)
      take(stream, std::string_view(buffer.data(), size));
    else if (size == 0 || errno != EINTR)
      pipe.close();
  };

  // A stop is ordered once, and the loop goes on afterwards, since the tool may use its grace to
  // write more. With `stopping` set, poll sleeps until a descriptor has something.
  for (bool stopping = false;;) {
    pollfd waits[] = {{process.control.get(), POLLIN, 0},
                      {process.out.get(), POLLIN, 0},
                      {process.err.get(), POLLIN, 0}};
    const bool watching = !stopping && (cancel || command.limit > 0);
    poll(waits, 3, watching ? static_cast<int>(kFlagCheck / 1ms) : -1);
    // `is_over` is asked only if nothing was cancelled, so a cancelled program is not marked as
    // too long.
    if (watching && ((cancel && cancel->is_cancelled()) || (end.too_long = is_over()))) {
      stopping = true;
      order(process.control.get(), Order::Stop);
    }
    if (waits[1].revents != 0) read_some(process.out, Stream::Out, kChunk);
    if (waits[2].revents != 0) read_some(process.err, Stream::Err, kChunk);
    if (waits[0].revents != 0) {
      Notice report;
      const ssize_t size = recv(process.control.get(), &report, sizeof report, MSG_DONTWAIT);
      // The tool's status does not end the loop, because processes it started may still run and
      // write. The loop ends when the socket does, which is when the supervisor has gone.
      if (size == sizeof report) {
        if (report.kind == Notice::NotStarted)
          end.not_started = report.value;
        else
          end.status = report.value;
      } else if (size == 0 || (errno != EAGAIN && errno != EINTR)) {
        break;
      }
    }
  }
  // Every writer is gone now; take what the pipes still hold. A pipe that was handed to a foreign
  // process never ends, so its end is not waited for.
  for (const Stream stream : {Stream::Out, Stream::Err}) {
    Fd& pipe = stream == Stream::Out ? process.out : process.err;
    // FIONREAD tells how many bytes wait, and no more are asked for, so these reads cannot block.
    // With 600 KiB held, the pieces are 256, 256 and 88 KiB.
    int held = 0;
    while (pipe && ioctl(pipe.get(), FIONREAD, &held) == 0 && held > 0)
      read_some(pipe, stream, held);
  }
  return end;
}

// Gathers all bytes with OR, eight at a time, and tests the top bit of each at the end: a byte
// from 0x80 up, such as the 0xC3 that begins "é" in UTF-8, leaves its bit set.
bool is_ascii(std::string_view text) {
  std::uint64_t bits = 0;
  while (text.size() >= 8) {
    std::uint64_t eight;
    std::memcpy(&eight, text.data(), 8);
    bits |= eight;
    text.remove_prefix(8);
  }
  for (const char c : text) bits |= static_cast<unsigned char>(c);
  return (bits & 0x8080808080808080) == 0;
}

// Cuts a stream into lines; both a carriage return and a line feed end one, and empty ones are
// left out. A line longer than the cap comes in parts.
class Lines {
 public:
  template <class Deliver>
  void feed(std::string_view bytes, const Deliver& deliver) {
    // Tested once for the whole piece, which spares a test per line. It says nothing of
    // `pending_`, so `finish` has its text tested again.
    const bool ascii = is_ascii(bytes);
    std::size_t begin = 0, line_feed = bytes.find('\n'), carriage_return = bytes.find('\r');
    for (;;) {
      // "ab\r\ncd" gives "ab" at the carriage return, then an empty line at the line feed, which
      // `emit` drops, and "cd" waits in `pending_`. Only the search whose match was used is
      // repeated, so bytes are not scanned anew for each line.
      const std::size_t end = std::min(line_feed, carriage_return);
      if (end == std::string_view::npos) break;
      const std::string_view line = bytes.substr(begin, end - begin);
      if (pending_.empty()) {
        emit(line, ascii, deliver);
      } else {
        pending_ += line;
        finish(deliver);
      }
      begin = end + 1;
      if (end == line_feed)
        line_feed = bytes.find('\n', begin);
      else
        carriage_return = bytes.find('\r', begin);
    }
    pending_ += bytes.substr(begin);
    if (pending_.size() >= kOutCap) finish(deliver);
  }

  template <class Deliver>
  void finish(const Deliver& deliver) {
    emit(pending_, false, deliver);
    pending_.clear();
  }

 private:
  template <class Deliver>
  static void emit(std::string_view line, bool ascii, const Deliver& deliver) {
    if (line.empty()) return;
    if (ascii || is_ascii(line))
      deliver(line);
    else
      deliver(to_utf8(line));
  }

  std::string pending_;
};

// Cuts only at the start of a UTF-8 character: of 8200 bytes the first 4104 go, and up to the next
// byte that is not of the form 10xxxxxx.
void keep_tail(std::string& text) {
  if (text.size() <= kErrCap) return;
  std::size_t cut = text.size() - kErrKept;
  while (cut < text.size() && (text[cut] & 0xC0) == 0x80) ++cut;
  text.erase(0, cut);
}

}  // namespace

Result<Output> run(const Command& command, const Cancel& cancel, const OnLine& on_line) {
  Output output;
  const auto take_out = [&](std::string_view line) {
    // Lines beyond the cap are no longer kept but still reach `on_line`.
    if (output.out.size() < kOutCap) {
      // A long text gets its room at once; growing by doubling would take twice the cap.
      if (output.out.size() > kOutCap / 16) output.out.reserve(kOutCap + kChunk);
      output.out.append(line).push_back('\n');
    }
    if (on_line) on_line(Stream::Out, line);
  };
  const auto take_err = [&](std::string_view line) {
    output.err.append(line).push_back('\n');
    keep_tail(output.err);
    if (on_line) on_line(Stream::Err, line);
  };

  Lines out, err;
  const auto code = run_bytes(command, cancel, [&](Stream stream, std::string_view bytes) {
    if (stream == Stream::Out)
      out.feed(bytes, take_out);
    else
      err.feed(bytes, take_err);
  });
  // A last line without a line end is still pending here. It is delivered before the failure
  // check, so callers see it also from a stopped run.
  out.finish(take_out);
  err.finish(take_err);
  if (!code) return fail(code.error());
  // Where the last 4 KiB begin: 5904 for 10000 bytes, 0 for 100.
  const std::size_t last = output.out.size() - std::min(output.out.size(), kErrKept);
  if (*code != 0 && (tells_full_disk(output.err) || tells_full_disk(output.out.substr(last)))) {
    return fail(plain(kDiskFull, command.program));
  }
  output.code = *code;
  return output;
}

Result<int> run_bytes(const Command& command, const Cancel& cancel, const OnBytes& on_bytes) {
  const End end = carry_out(command, &cancel, true, on_bytes);
  // Asked first, because a program that was stopped also has a status, which would otherwise pass
  // for an ordinary end. The same goes for `closed` and `too_long` below.
  if (cancel.is_cancelled()) return fail(kCancelled);
  {
    std::lock_guard lock(running().mutex);
    if (running().closed) return fail(kCancelled);
  }
  if (end.too_long) return fail(kTooLong);
  if (end.not_started != 0)
    return fail(plain(kNotStarted, to_utf8(command.program) + ": " + error_text(end.not_started)));
  if (!end.status)
    return fail(plain("A part of Ovrel did not finish. Please try again.",
                      to_utf8(command.program) + ": its supervisor was ended"));
  return WIFEXITED(*end.status) ? WEXITSTATUS(*end.status) : -1;
}

// There is no flag to cancel this, so only `limit` bounds the wait. A program that could not start
// has no status and gives nothing.
std::optional<std::string> quick(const Command& command) {
  std::string text;
  const End end =
      carry_out(command, nullptr, false, [&](Stream, std::string_view bytes) { text += bytes; });
  if (end.too_long || !end.status || !WIFEXITED(*end.status) || WEXITSTATUS(*end.status) != 0)
    return {};
  return std::string(trim(to_utf8(text)));
}

void end_programs() {
  Running& all = running();
  const auto until = std::chrono::steady_clock::now() + kEndAll;
  // Held to the end: a `Process` needs this lock before it closes its socket, so the numbers in
  // `controls` stay valid while they are used here.
  std::unique_lock lock(all.mutex);
  all.closed = true;
  // Both waits share the one deadline `until`, so a slow start leaves less time for the kills.
  all.started.wait_until(lock, until, [&] { return all.starting == 0; });
  std::vector<pollfd> waits;
  for (const int control : all.controls) {
    order(control, Order::Kill);
    waits.push_back({control, 0, 0});  // wakes when the supervisor is gone
  }
  while (!waits.empty()) {
    const auto left = std::chrono::duration_cast<std::chrono::milliseconds>(
        until - std::chrono::steady_clock::now());
    if (left <= 0ms || poll(waits.data(), waits.size(), static_cast<int>(left.count())) <= 0) break;
    std::erase_if(waits, [](const pollfd& wait) { return wait.revents != 0; });
  }
}

}  // namespace ovr
