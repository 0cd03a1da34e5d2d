#pragma once
#include <string_view>

#include "app/app.h"
#include "app/server/served.h"

namespace ovr {

// Answers one request of the API. `args` may be any JSON value.
using Route = Result<Json> (*)(App& app, const Json& args);

// Answers a GET for a file; `rest` is the decoded path behind the route's own prefix.
using FileRoute = std::optional<Served> (*)(App& app, std::string_view rest);

// Null when no table has the name. Both tables stand in routes.cpp.
Route find_route(std::string_view method);

struct FileRow {
  std::string_view prefix;  // ends with "/" for a folder, else the whole path
  FileRoute answer;
};
const FileRow* find_file_route(std::string_view path);

}  // namespace ovr
