#pragma once
#include <filesystem>
#include <optional>
#include <string>

#include "ovr-core/result.h"

// The app as it is installed: a folder `Ovrel` with an app.json that says which version it is.
namespace ovr::updates {

namespace fs = std::filesystem;

inline constexpr const char* kNotSaved =
    "Could not save the update on this computer. Check that there is free space.";

struct AppInfo {
  std::string id, version;  // empty when app.json does not tell
};
AppInfo app_info(const fs::path& folder);

// The folder of the running program; none for a build, which no update replaces.
std::optional<fs::path> installed_folder();
std::string running_version();

// Why an update cannot replace this copy; nothing when it can.
std::optional<std::string> install_blocker(const std::optional<fs::path>& folder);

// Unpacks a release's archive into `place` and answers the app in it, when it is the expected one.
Result<fs::path> unpack(const fs::path& archive, const fs::path& place, const std::string& version);
Result<void> check_app(const fs::path& app, const std::string& version);

// Puts the new app in the place of the old one, which is kept in `previous`. A failure leaves the
// old one where it was.
Result<void> swap(const fs::path& folder, const fs::path& fresh, const std::string& version,
                  const fs::path& previous);

// Removes hidden copies of the app beside it that an update left which was ended in the middle.
void clear_leftovers(const fs::path& folder);

// Opens the app in that folder as soon as this process has ended.
bool open_after_quit(const fs::path& folder);

}  // namespace ovr::updates
