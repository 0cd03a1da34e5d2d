/*
 * Lets one process at a time hold the window of a data folder, and starts the window from its
 * shared object. The lock lasts as long as the OnlyOne does, so that object has to be kept while
 * the window runs.
 */
#include "app/window/window.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <thread>

#include "app/client/client.h"
#include "ovr-core/log.h"
#include "platform/process.h"

namespace ovr::window {
namespace fs = std::filesystem;
namespace {

// The other process left its port and token in run.json; without that file, or without an "ok"
// within the answer, the caller tries again.
bool is_brought_forward(const fs::path& data_dir) {
  const auto other = read_run(data_dir / "run.json");
  if (!other) return false;
  const auto answer = Http{other->token, other->port}.post("window.show", Json::object(), 5);
  return answer && flag(*answer, "ok");
}

}  // namespace

std::unique_ptr<OnlyOne> OnlyOne::claim(const fs::path& data_dir) {
  std::error_code ignored;
  fs::create_directories(data_dir, ignored);
  // The kernel drops the lock when its holder ends, so a leftover file blocks nobody. O_CLOEXEC
  // keeps started programs from inheriting the descriptor and holding the lock on.
  const int fd = ::open((data_dir / "window.lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
  // The other window may still be starting, or is just closing and makes room.
  for (int attempt = 0; fd >= 0 && ::flock(fd, LOCK_EX | LOCK_NB) != 0; ++attempt) {
    const bool is_shown = is_brought_forward(data_dir);
    // Fifty pauses of 100 ms make at least five seconds before giving up.
    if (is_shown || attempt == 50) {
      log(is_shown ? "another window of Ovrel is open; it was brought forward"
                   : "another window of Ovrel is open, but it did not answer");
      ::close(fd);
      return nullptr;
    }
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
  }
  return std::unique_ptr<OnlyOne>(new OnlyOne(fd));  // without a lock file there is nobody to ask
}

OnlyOne::~OnlyOne() {
  if (fd_ >= 0) ::close(fd_);
}

int run(std::shared_ptr<App> app, const std::string& base_url) {
  const fs::path object = platform::own_path().parent_path().parent_path() / "lib/ovrel-window.so";
  // RTLD_NOW resolves functions at once, so a missing one fails here and not later in the running
  // window.
  void* handle = ::dlopen(object.c_str(), RTLD_NOW | RTLD_LOCAL);
  const auto function =
      handle ? reinterpret_cast<RunFunction>(::dlsym(handle, kRunSymbol)) : nullptr;
  if (!function) {
    log("could not open the window");
    note(::dlerror());
    if (QUIET) std::fprintf(stderr, "could not open the window\n");
    return 1;
  }
  return function(&app, base_url.c_str());
}

}  // namespace ovr::window
