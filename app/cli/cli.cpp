/*
 * Takes one command from its words to its exit code. main finds the command, reads its arguments,
 * builds a tool request and gives it to carry_out, which shows progress on stderr; report then
 * prints the outcome and picks the code. A signal reaches the running job through INTERRUPTED,
 * which carry_out hands on as the question whether to stop.
 */
#include "app/cli/cli.h"

#include <unistd.h>

#include <chrono>
#include <cmath>
#include <cstdio>
#include <utility>

#include "app/cli/commands.h"
#include "app/mcp/serve.h"
#include "app/mcp/tools.h"
#include "app/quit_signals.h"
#include "ovr-core/proc.h"

namespace ovr::cli {
namespace {

// Shells report 130 for a program that Ctrl+C ended: 128 plus the signal's number, 2.
constexpr int kFailed = 1, kWrongUse = 2, kStopped = 130;

int wrong_use(const std::string& text) {
  std::fprintf(stderr, "%s\n", text.c_str());
  return kWrongUse;
}

// The first signal lets the running job stop; another one ends the program at once, and what it
// has running with it.
void stop_on_signals() {
  catch_quit_signals(true, [] {
    // exchange returns the old value: the first signal gets false and just sets the flag, the
    // second gets true. _exit then skips the destructors of static objects, which a running job
    // may still use.
    if (INTERRUPTED.exchange(true)) {
      end_programs();
      ::_exit(kStopped);
    }
    std::fputs("\nStopping…\n", stderr);
  });
}

// Makes "frame 12" and "frame 13" equal, so that a counter alone does not count as a new message.
std::string without_digits(std::string text) {
  std::erase_if(text, [](char c) { return c >= '0' && c <= '9'; });
  return text;
}

Result<mcp::ToolOut> carry_out(Client& client, const Request& request) {
  const bool terminal = ::isatty(STDERR_FILENO) == 1;
  const char* const erase = "\r\x1b[2K";
  // No report from 0 % up has -1, so the first one is printed.
  std::pair<long, std::string> last = {-1, ""};
  const auto progress = [&](float fraction, const std::string& message) {
    // Lines that stay are read again later, by an assistant for one: a film has thousands of
    // frames.
    std::pair<long, std::string> now = {std::lround(fraction * 100), without_digits(message)};
    // Fractions 0.501 and 0.504 both round to 50, so with the same message the second is left out.
    if (!terminal && now == last) return;
    std::fprintf(stderr, "%s%3ld %%  %s%s", terminal ? erase : "", now.first, message.c_str(),
                 terminal ? "" : "\n");
    std::fflush(stderr);
    last = std::move(now);
  };
  auto result = mcp::run_logged(client, request.tool, request.args, progress,
                                [] { return INTERRUPTED.load(); });
  if (terminal) std::fputs(erase, stderr);
  return result;
}

int report(const Result<mcp::ToolOut>& result, const Command& command, bool json) {
  if (!result) {
    // The text alone tells a stop from a failure, so kCancelled has to arrive here unchanged.
    if (result.error() == kCancelled) {
      std::fputs("Stopped.\n", stderr);
      return kStopped;
    }
    if (json) std::puts(to_text(Json{{"ok", false}, {"error", result.error()}}).c_str());
    std::fprintf(stderr, "%s\n", result.error().c_str());
    return kFailed;
  }
  std::puts((json ? to_text(result->json, 2) : result->text).c_str());
  // Details are plain lines and would spoil the JSON on stdout.
  if (!json && command.details) command.details(result->json);
  return 0;
}

}  // namespace

bool is_command(std::string_view word) { return find_command(word) != nullptr; }

int main(const std::vector<std::string>& given) {
  if (given.empty() || given[0] == "-h" || given[0] == "help" || given[0] == "--help") {
    std::fputs(main_usage().c_str(), stdout);
    return 0;
  }
  const Command* command = find_command(given[0]);
  if (!command) return wrong_use("Unknown command: " + given[0] + "\n\n" + main_usage());
  const std::string usage = usage_of(*command);
  const auto args = read_args(std::span(given).subspan(1), command->options, command->verbatim);
  if (!args) return wrong_use(args.error() + "\n\n" + usage);
  // Comes before the words are counted, so that `ovrel import --help` works without its two words.
  if (args->help) {
    std::puts(usage.c_str());
    return 0;
  }
  // This command has neither a tool nor a request function, so it has to leave before a request is
  // built.
  if (command->name == "mcp") {
    mcp::serve();
    return 0;
  }
  // The request functions read args.words[0] without looking, and rely on this check.
  if (args->words.size() < command->words) return wrong_use(usage);
  Result<Request> request = Request{std::string(command->tool)};
  if (command->request) request = command->request(*args);
  if (!request) return wrong_use(request.error());
  // These are warnings: the command still runs.
  for (const auto& sentence : not_understood(*command, *args)) {
    std::fprintf(stderr, "%s\n", sentence.c_str());
  }

  // Lives as long as the process: a job that does not stop in time still uses it.
  static const auto client = std::make_shared<Client>(args->agent);
  stop_on_signals();
  // Needs the client, which the request functions do not get. If it fails, carry_out is skipped
  // and report prints its error.
  if (command->name == "open") request = resolve_open(*client, *request);
  const auto result = request ? carry_out(*client, *request) : fail(request.error());
  client->end_jobs(std::chrono::seconds(3));
  return report(result, *command, args->json);
}

}  // namespace ovr::cli
