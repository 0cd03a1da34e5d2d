#pragma once
#include <filesystem>
#include <string>
#include <vector>

// Programs that are opened for the person and live on, and this program's own file.
namespace ovr::platform {

// The running program's file, read once at start: after an upgrade the system's answer changes.
const std::filesystem::path& own_path();

// Starts a program in a session of its own, without standard streams, and never waits for it in
// the way of the caller. False when it could not be started.
bool open_detached(const std::string& program, const std::vector<std::string>& args);

}  // namespace ovr::platform
