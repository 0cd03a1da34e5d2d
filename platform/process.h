#pragma once
#include <spawn.h>

#include <filesystem>
#include <string>
#include <vector>

// Programs that are opened for the person and live on, and this program's own file.
namespace ovr::platform {

// The running program's file, read once at start: after an upgrade the system's answer changes.
const std::filesystem::path& own_path();

// How a child is started that takes over no signal settings of this program, in a session of its
// own: the terminal's signals do not reach it, and it cannot ask questions there.
struct FreshSession {
  posix_spawnattr_t attributes;

  FreshSession();
  FreshSession(const FreshSession&) = delete;
  FreshSession& operator=(const FreshSession&) = delete;
  ~FreshSession();
};

// Starts a program in a session of its own, without standard streams, and never waits for it in
// the way of the caller. False when it could not be started.
bool open_detached(const std::string& program, const std::vector<std::string>& args);

// What tells this computer from others that share a disk with it.
std::string computer();

// What tells this run of the system from those before it was started anew.
std::string start_of_system();

}  // namespace ovr::platform
