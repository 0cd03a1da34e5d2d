#include "app/app.h"
#include "app/routes.h"
#include "app/server/server.h"
#include "app/server/ui_source.h"

namespace ovr {
namespace {

// Shown when the page's own files are missing.
constexpr const char* kNoPage = R"(<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8" />
    <title>Ovrel</title>
    <style>
      body {
        display: grid; place-content: center; height: 100vh; margin: 0; text-align: center;
        background: #0E0F12; color: #E8EAF0; font: 15px system-ui, sans-serif;
      }
      h1 { margin: 0; font-size: 20px; font-weight: 600; }
      p { margin: 8px 0 0; color: #9AA0AD; }
    </style>
  </head>
  <body>
    <h1>The editor screen is not built yet</h1>
    <p>Add the files to the ui folder and start Ovrel again.</p>
  </body>
</html>
)";

constexpr const char* kPolicy = "Content-Security-Policy";
// The page runs only what came with the program. Compositions play in a frame from their own port.
constexpr const char* kForThePage =
    "default-src 'self'; style-src 'self' 'unsafe-inline'; img-src 'self' data: blob:; "
    "media-src 'self' blob:; font-src 'self' data:; frame-src http://127.0.0.1:*; "
    "object-src 'none'; base-uri 'self'; form-action 'none'; frame-ancestors 'none'";
// Other files may be anybody's: a picture or page with a script, opened by itself, could otherwise
// do all that the person can. Browsers play a video only for an origin, and run nothing in it.
constexpr const char* kForOtherFiles = "sandbox; default-src 'none'; style-src 'unsafe-inline'";
constexpr const char* kForRecordings =
    "sandbox allow-same-origin; default-src 'none'; style-src 'unsafe-inline'; media-src 'self'";

void guard(Served& served) {
  if (const auto* path = std::get_if<std::filesystem::path>(&served.body);
      served.type.empty() && path)
    served.type = content_type(path->filename().string());
  const bool recording = served.type.starts_with("video/") || served.type.starts_with("audio/");
  served.headers.emplace_back(kPolicy, recording ? kForRecordings : kForOtherFiles);
  served.headers.emplace_back("X-Content-Type-Options", "nosniff");
}

std::optional<Served> page_file(const UiSource& ui, std::string path) {
  if (path.empty() || path.ends_with('/')) path += "index.html";
  auto bytes = ui.read(path);
  if (!bytes && path == "index.html") bytes = kNoPage;
  if (!bytes) return std::nullopt;
  return Served{std::move(*bytes),
                "no-store",
                std::string(content_type(path)),
                // The page's address holds the token, which no other site may read.
                {{kPolicy, kForThePage}, {"Referrer-Policy", "no-referrer"}}};
}

}  // namespace

Door app_door(std::shared_ptr<App> app) {
  Door door;
  door.opens = [app](std::string_view token) { return token == app->token; };
  door.api = [app](std::string_view method, std::string_view body) {
    return app->call_text(method, body);
  };
  door.file = [app, ui = UiSource{app->ui_dir}](std::string_view path,
                                                std::string_view) -> std::optional<Served> {
    // What a route does not find is missing, whatever the page's files hold.
    if (const FileRow* row = find_file_route(path)) {
      auto served = row->answer(*app, path.substr(row->prefix.size()));
      if (served) guard(*served);
      return served;
    }
    return page_file(ui, std::string(path));
  };
  return door;
}

}  // namespace ovr
