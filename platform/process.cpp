#include "platform/process.h"

#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <fstream>
#include <system_error>
#include <thread>

namespace ovr::platform {

const std::filesystem::path& own_path() {
  static const std::filesystem::path path = [] {
    std::error_code ignored;
    return std::filesystem::read_symlink("/proc/self/exe", ignored);
  }();
  return path;
}

FreshSession::FreshSession() {
  posix_spawnattr_init(&attributes);
  sigset_t all, none;
  sigfillset(&all);
  sigemptyset(&none);
  posix_spawnattr_setsigdefault(&attributes, &all);
  posix_spawnattr_setsigmask(&attributes, &none);
  posix_spawnattr_setflags(&attributes,
                           POSIX_SPAWN_SETSIGDEF | POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSID);
}

FreshSession::~FreshSession() { posix_spawnattr_destroy(&attributes); }

bool open_detached(const std::string& program, const std::vector<std::string>& args) {
  posix_spawn_file_actions_t actions;
  posix_spawn_file_actions_init(&actions);
  posix_spawn_file_actions_addopen(&actions, STDIN_FILENO, "/dev/null", O_RDONLY, 0);
  posix_spawn_file_actions_addopen(&actions, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);
  posix_spawn_file_actions_addopen(&actions, STDERR_FILENO, "/dev/null", O_WRONLY, 0);
  posix_spawn_file_actions_addclosefrom_np(&actions, STDERR_FILENO + 1);

  FreshSession session;
  std::vector<char*> list{const_cast<char*>(program.c_str())};
  for (const std::string& text : args) list.push_back(const_cast<char*>(text.c_str()));
  list.push_back(nullptr);
  pid_t id = 0;
  const int error =
      posix_spawnp(&id, program.c_str(), &actions, &session.attributes, list.data(), environ);
  posix_spawn_file_actions_destroy(&actions);
  if (error != 0) return false;

  // Somebody has to take note of its end, whenever that is, or a zombie stays behind.
  try {
    std::thread([id] { waitpid(id, nullptr, 0); }).detach();
  } catch (const std::system_error&) {
  }
  return true;
}

std::string computer() {
  std::array<char, 256> name{};
  ::gethostname(name.data(), name.size() - 1);
  std::string id;
  std::ifstream("/etc/machine-id") >> id;
  return std::string(name.data()) + " " + id;
}

std::string start_of_system() {
  std::string id;
  std::ifstream("/proc/sys/kernel/random/boot_id") >> id;
  return id;
}

}  // namespace ovr::platform
