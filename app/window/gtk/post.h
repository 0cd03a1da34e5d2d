#pragma once
#include <glib.h>

#include <functional>

namespace ovr::window {

// Runs a function on the window's thread, once its loop runs: `g_main_context_invoke` would run it
// on the caller's until then. Calls come in order.
inline void post(std::function<void()> work) {
  g_idle_add_full(
      G_PRIORITY_DEFAULT,
      [](gpointer data) -> gboolean {
        (*static_cast<std::function<void()>*>(data))();
        return G_SOURCE_REMOVE;
      },
      new std::function<void()>(std::move(work)),
      [](gpointer data) { delete static_cast<std::function<void()>*>(data); });
}

// Runs a function on this thread after some milliseconds; answers the timer's number.
inline guint after(guint ms, std::function<void()> work) {
  return g_timeout_add_full(
      G_PRIORITY_DEFAULT, ms,
      [](gpointer data) -> gboolean {
        (*static_cast<std::function<void()>*>(data))();
        return G_SOURCE_REMOVE;
      },
      new std::function<void()>(std::move(work)),
      [](gpointer data) { delete static_cast<std::function<void()>*>(data); });
}

}  // namespace ovr::window
