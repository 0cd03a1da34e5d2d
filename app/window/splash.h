#pragma once
#include <optional>
#include <string>
#include <string_view>

// When the splash shows and when it ends; free of the window's libraries.
namespace ovr::splash {

struct Settings {
  bool show = true;
  int ms = 4000;  // the planned length
};
Settings from_env();
std::string url(std::string_view base_url, std::string_view version, int ms);
bool is_done_message(std::string_view text);

// Milliseconds since the splash was made; none while it has not happened.
struct Times {
  double now = 0;
  std::optional<double> page_loaded;  // the splash's own page
  std::optional<double> main_loaded;  // the editor behind it
  bool done = false;                  // the splash page has played to its end
  int ms = 4000;
};
// The reason for which the splash ends now; none to go on.
std::optional<std::string> ends(const Times& times);

}  // namespace ovr::splash
