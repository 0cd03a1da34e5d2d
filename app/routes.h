#pragma once
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "app/app.h"
#include "app/server/served.h"

namespace ovr {

// Answers one request of the API. `args` may be any JSON value.
using Route = Result<Json> (*)(App& app, const Json& args);

// Answers with finished JSON text, for what is too big to be parsed and written again.
using TextRoute = Result<std::shared_ptr<const std::string>> (*)(App& app, const Json& args);

// Which of the person's settings lets an AI assistant ask for something.
enum class Access {
  None,  // never
  Read,
  Edit,
  Render,
  Run
};

// A name of the API: one row is all that a new request needs.
struct RouteRow {
  std::string_view name;
  Route answer;
  Access access = Access::None;
  TextRoute text = nullptr;  // beside `answer`, for the page
};

// Answers a GET for a file; `rest` is the decoded path behind the row's prefix. Nothing is 404.
using FileRoute = std::optional<Served> (*)(App& app, std::string_view rest);

struct FileRow {
  std::string_view prefix;  // ends with "/" for a folder, else it is the whole path
  FileRoute answer;
};

// Both tables stand in routes.cpp, the one list of every request and who answers it.
std::span<const RouteRow> routes();
const RouteRow* find_route(std::string_view name);  // null: "Unknown request"
const FileRow* find_file_route(std::string_view path);

}  // namespace ovr
