#include "app/mcp/serve.h"

#include <fcntl.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <cstdio>
#include <mutex>
#include <thread>

#include "app/mcp/long_answer.h"
#include "app/mcp/server.h"
#include "app/quit_signals.h"
#include "ovr-core/environment.h"
#include "ovr-core/files.h"
#include "ovr-core/log.h"
#include "ovr-core/numbers.h"

namespace ovr::mcp {
namespace {

// The assistant's stream, for this server alone: whatever else is printed in this process, by a
// library or a child, goes to standard error and cannot break the protocol.
int take_output() {
  const int output = ::fcntl(STDOUT_FILENO, F_DUPFD_CLOEXEC, 3);
  ::dup2(STDERR_FILENO, STDOUT_FILENO);
  return output;
}

// Hands over every line, also a last one without a line feed, until the input ends or fails.
template <class Deliver>
void read_lines(int fd, const Deliver& deliver) {
  std::string held;
  std::array<char, 65536> piece;
  for (;;) {
    const ssize_t n = ::read(fd, piece.data(), piece.size());
    if (n < 0 && errno == EINTR) continue;
    if (n <= 0) break;
    std::size_t searched = held.size(), begin = 0;
    held.append(piece.data(), static_cast<std::size_t>(n));
    for (auto end = held.find('\n', searched); end != std::string::npos;
         end = held.find('\n', begin)) {
      deliver(std::string_view(held).substr(begin, end - begin));
      begin = end + 1;
    }
    held.erase(0, begin);
  }
  deliver(held);
}

std::shared_ptr<Client> connect() {
  auto client = std::make_shared<Client>(true);
  // Their programs give up after a minute, and tests sooner.
  const auto seconds = read_number(env("OVR_ASSISTANT_WAITS").value_or(""));
  client->patience = std::chrono::duration<double>(seconds.value_or(45));
  log(std::string("mcp: started (") +
      (client->app_runs() ? "using the running app" : "inside this process") + ")");
  return client;
}

}  // namespace

void serve() {
  const int output = take_output();
  std::packaged_task<std::shared_ptr<Client>()> connecting(connect);
  const auto client = connecting.get_future().share();
  const auto server = std::make_shared<Server>(
      client, [output](std::string_view line) { write_all(output, line); });

  static std::once_flag closing;  // the second who comes waits for the first
  const auto close = [server, client] {
    std::call_once(closing, [&] {
      server->stop();
      using namespace std::chrono_literals;
      if (client.wait_for(0s) == std::future_status::ready) client.get()->end_jobs(3s);
      forget_long_answers();
      log("mcp: input closed, stopped");
      end_programs();
    });
  };
  catch_quit_signals(true, [close] {
    close();
    ::_exit(0);
  });
  std::thread(std::move(connecting)).detach();
  read_lines(STDIN_FILENO, [&](std::string_view line) {
    if (const auto answer = server->handle_line(line)) server->send(*answer);
  });
  close();
}

}  // namespace ovr::mcp
