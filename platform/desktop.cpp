#include "platform/desktop.h"

#include <cstdlib>

#include "ovr-core/names.h"
#include "ovr-core/proc.h"
#include "platform/process.h"

namespace ovr::platform {
namespace {

// A session bus that is already there. Asking without one would start a bus of its own.
bool has_session_bus() {
  if (std::getenv("DBUS_SESSION_BUS_ADDRESS")) return true;
  const char* folder = std::getenv("XDG_RUNTIME_DIR");
  std::error_code ignored;
  return folder && std::filesystem::exists(std::filesystem::path(folder) / "bus", ignored);
}

bool has_display() { return std::getenv("DISPLAY") || std::getenv("WAYLAND_DISPLAY"); }

}  // namespace

void open_link(const std::string& url) { open_detached("xdg-open", {url}); }

bool show_in_folder(const std::filesystem::path& path) {
  if (!has_display()) return false;
  if (has_session_bus() &&
      quick(Command{"dbus-send"}.add(
          {"--session", "--print-reply", "--reply-timeout=5000",
           "--dest=org.freedesktop.FileManager1", "/org/freedesktop/FileManager1",
           "org.freedesktop.FileManager1.ShowItems",
           "array:string:file://" + percent_encoded(path.string()), "string:"})))
    return true;
  // Never the file itself, which that would open or start.
  return open_detached("xdg-open", {path.parent_path().string()});
}

}  // namespace ovr::platform
