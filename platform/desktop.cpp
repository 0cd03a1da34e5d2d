#include "platform/desktop.h"

#include <cstdlib>

#include "ovr-core/proc.h"
#include "platform/process.h"

namespace ovr::platform {
namespace {

std::string file_url(const std::filesystem::path& path) {
  std::string url = "file://";
  for (const unsigned char c : path.string()) {
    const bool plain = (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') ||
                       c == '/' || c == '-' || c == '.' || c == '_' || c == '~';
    if (plain) {
      url += static_cast<char>(c);
    } else {
      constexpr char digits[] = "0123456789ABCDEF";
      url += {'%', digits[c >> 4], digits[c & 15]};
    }
  }
  return url;
}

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
           "org.freedesktop.FileManager1.ShowItems", "array:string:" + file_url(path), "string:"})))
    return true;
  // Never the file itself, which that would open or start.
  return open_detached("xdg-open", {path.parent_path().string()});
}

}  // namespace ovr::platform
