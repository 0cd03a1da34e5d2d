/*
 * Reads the splash settings, builds the address of its page and judges from a set of times when
 * the splash ends. Nothing is kept between calls: the caller fills in Times anew and asks ends()
 * until it names a reason.
 */
#include "app/window/splash.h"

#include <algorithm>
#include <cmath>

#include "ovr-core/environment.h"
#include "ovr-core/json.h"
#include "ovr-core/numbers.h"
#include "ovr-core/text.h"

namespace ovr::splash {

Settings from_env() {
  Settings settings;
  const std::string wish = lower_ascii(trim(env("OVR_SPLASH").value_or("")));
  settings.show =
      env("OVR_HEADLESS") != "1" && wish != "0" && wish != "no" && wish != "off" && wish != "false";
  // Without a number the default length stays; 100 becomes 500 and 60000 becomes 20000.
  if (const auto ms = read_number(trim(env("OVR_SPLASH_MS").value_or("")))) {
    settings.ms = static_cast<int>(std::lround(std::clamp(*ms, 500.0, 20000.0)));
  }
  return settings;
}

std::string url(std::string_view base_url, std::string_view version, int ms) {
  std::string plain;
  // Dropping other characters keeps the version from adding a parameter: "1.2&ms=9" becomes
  // "1.2ms9".
  for (const char c : version) {
    if (std::isalnum(static_cast<unsigned char>(c)) || c == '-' || c == '.') plain += c;
  }
  return std::string(base_url) + "splash.html?v=" + plain + "&ms=" + std::to_string(ms);
}

bool is_done_message(std::string_view text) {
  const auto json = parse_json(text);
  return json && s(*json, "splash") == "done";
}

std::optional<std::string> ends(const Times& t) {
  const auto reason = [&](const char* otherwise) {
    return t.main_loaded && t.done ? "the editor is ready" : otherwise;
  };
  if (!t.page_loaded) {
    if (t.now > 2499) return reason("its page did not load");
    return std::nullopt;
  }
  const double shown = t.now - *t.page_loaded;
  if (shown >= std::max(t.ms + 1500, 12000)) return reason("time limit");
  if (!t.main_loaded) return std::nullopt;
  if (t.done) return "the editor is ready";
  // With the page at 300, the editor at 2300 and ms at 4000, the gap is 2350, so the end comes at
  // 4000 + 1000 = 5000 after the page loaded.
  const double ready_gap = std::max(0.0, *t.main_loaded - *t.page_loaded) + 350;
  if (shown >= std::max<double>(ready_gap, t.ms) + 1000) return "time limit";
  return std::nullopt;
}

}  // namespace ovr::splash
