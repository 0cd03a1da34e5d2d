/*
 * Tells the media type from the ending of a file name: first from a table of web page, icon and
 * font types, then from the kinds that file_kind knows, and as plain bytes when neither has it.
 */
#include "app/server/served.h"

#include <array>

#include "ovr-core/file_kinds.h"
#include "ovr-core/text.h"

namespace ovr {

std::string_view content_type(std::string_view name) {
  static constexpr auto types = std::to_array<std::pair<std::string_view, std::string_view>>({
      {"html", "text/html; charset=utf-8"},
      {"htm", "text/html; charset=utf-8"},
      {"js", "text/javascript; charset=utf-8"},
      {"mjs", "text/javascript; charset=utf-8"},
      {"css", "text/css; charset=utf-8"},
      {"json", "application/json; charset=utf-8"},
      {"txt", "text/plain; charset=utf-8"},
      {"svg", "image/svg+xml"},
      {"ico", "image/x-icon"},
      {"woff2", "font/woff2"},
      {"woff", "font/woff"},
      {"ttf", "font/ttf"},
      {"otf", "font/otf"},
      {"ttc", "font/collection"},
      {"otc", "font/collection"},
  });
  // Without a dot, rfind gives npos and adding 1 makes 0, so the whole name counts as the
  // extension.
  const std::string extension = lower_ascii(name.substr(name.rfind('.') + 1));
  for (const auto& [known, type] : types) {
    if (known == extension) return type;
  }
  if (const FileKind* kind = file_kind(extension)) return kind->type;
  return "application/octet-stream";
}

}  // namespace ovr
