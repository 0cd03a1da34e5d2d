#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <string>
#include <system_error>
#include <thread>
#include <vector>

#include "app/app.h"
#include "app/cli/cli.h"
#include "app/client/client.h"
#include "app/fonts/fonts.h"
#include "app/quit_signals.h"
#include "app/routes.h"
#include "app/server/server.h"
#include "app/server/ui_source.h"
#include "app/shutdown.h"
#include "app/updates/folder.h"
#include "app/window/window.h"
#include "ovr-core/environment.h"
#include "ovr-core/files.h"
#include "ovr-core/log.h"
#include "ovr-core/names.h"
#include "ovr-core/numbers.h"
#include "ovr-core/random.h"
#include "ovr-core/supervisor.h"
#include "ovr-core/text.h"
#include "ovr-media/film_place.h"
#include "platform/memory.h"
#include "platform/process.h"

namespace ovr {
namespace {

// Ends without destructors: threads are still alive.
[[noreturn]] void leave(int code) {
  std::fflush(nullptr);
  ::_exit(code);
}

std::uint16_t wanted_port() {
  return read_whole<std::uint16_t>(trim(env("OVR_PORT").value_or(""))).value_or(0);
}

[[noreturn]] void stop_start(const std::string& sentence) {
  log(sentence);
  if (QUIET) std::fprintf(stderr, "%s\n", sentence.c_str());
  leave(1);
}

void write_stage(const UiSource& ui, const App& app) {
  const auto written = ui.write_stage(app.stage_dir);
  const std::string folder = to_utf8(app.stage_dir.string());
  log(written ? "wrote " + std::to_string(*written) + " stage file(s) to " + folder
              : "could not write the stage files to " + folder + ": " + written.error());
}

// Removes what this program left behind when it was killed, while the person already works.
void clear_leftovers(const Tools& tools) {
  try {
    std::thread([tools] {
      WorkDir::remove_old();
      render::remove_old_work(tools);
      if (const auto folder = updates::installed_folder()) updates::clear_leftovers(*folder);
    }).detach();
  } catch (const std::system_error&) {
  }
}

int run_app() {
  platform::keep_no_large_blocks();
  const bool headless = env("OVR_HEADLESS") == "1";
  std::string token = env("OVR_TOKEN").value_or("");
  if (!safe_name(token)) {
    // Whoever guesses the token can do everything that the person can do in the app.
    const auto secret = secret_hex(16);
    if (!secret) stop_start("Could not start the local server: this computer has no randomness.");
    token = *secret;
  }
  const Tools tools = discover();
  const auto only_one = headless ? nullptr : window::OnlyOne::claim(tools.data_dir);
  if (!headless && !only_one) leave(0);
  const UiSource ui = UiSource::from_env();
  const auto listener = bind_local(wanted_port());
  if (!listener) stop_start(listener.error());
  const std::uint16_t port = port_of(**listener);
  const auto app = std::make_shared<App>(port, token, ui.folder, tools);
  log("Ovrel " + updates::running_version() + " started (pid " + std::to_string(::getpid()) +
      "), server on 127.0.0.1:" + std::to_string(port));
  write_stage(ui, *app);
  fonts::warm_up();
  clear_leftovers(tools);
  serve(*listener, app_door(app));
  const std::string url = "http://127.0.0.1:" + std::to_string(port) + "/" + token + "/";
  if (!headless) {
    write_run(tools.data_dir, port, token);
    app->updater.start_auto();
    const int code = window::run(app, url);
    remove_run(tools.data_dir);
    leave(code);
  }
  // Signals are caught before anybody can know of this process.
  catch_quit_signals(false, [app] {
    shutdown(*app);
    leave(0);
  });
  write_run(tools.data_dir, port, token);
  std::printf("OVR_URL=%s\n", url.c_str());
  std::fflush(stdout);
  for (;;) ::pause();
}

}  // namespace
}  // namespace ovr

int main(int argc, char** argv) {
  using namespace ovr;
  if (is_supervisor(argc, argv)) return supervise(argc, argv);
  platform::own_path();
  std::signal(SIGPIPE, SIG_IGN);  // a client that goes away is an error, not the end
  std::signal(SIGXFSZ, SIG_IGN);  // and so is a file that may not grow
  init_log();
  std::vector<std::string> args;
  for (int i = 1; i < argc; ++i) {
    if (!std::string_view(argv[i]).starts_with("-psn_")) args.emplace_back(argv[i]);
  }
  if (args.empty()) return run_app();
  if (cli::is_command(args[0]) || args[0].starts_with('-') || args[0] == "help") {
    QUIET = true;
    leave(cli::main(args));
  }
  std::fprintf(stderr, "Unknown command: %s. Try: ovrel --help\n", args[0].c_str());
  return 2;
}
