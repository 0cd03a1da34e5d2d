#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "app/server/served.h"
#include "ovr-core/result.h"

namespace ovr {

class App;

// One door of the program on 127.0.0.1: a port, its tokens, and what it answers behind them. The
// program may open several, each with rules of its own.
struct Door {
  // Whether this first part of an address opens the door.
  std::function<bool(std::string_view token)> opens;
  // Answers POST below api/ with JSON text; empty: this door takes no requests, only GET.
  std::function<std::string(std::string_view method, std::string_view body)> api;
  // Answers GET for a decoded and checked path behind a token that opens the door.
  std::function<std::optional<Served>(std::string_view path, std::string_view token)> file;
  // Where "/" leads for the pages behind a token; not set: nowhere.
  std::function<std::string(std::string_view token)> top;
};

class Listener;  // a bound socket

// Port 0 lets the system choose. The error is the finished sentence.
Result<std::shared_ptr<Listener>> bind_local(std::uint16_t port);
std::uint16_t port_of(const Listener& listener);

// Serves on threads of its own until the process ends.
void serve(std::shared_ptr<Listener> listener, Door door);

// The app's own door: every request and every file of routes.cpp, then the page's files.
Door app_door(std::shared_ptr<App> app);

}  // namespace ovr
