/*
 * Shows a borderless page in a window of its own while the main page loads, and reports once that
 * it is over. The loading of both pages and the page's "done" message are noted in times_, and a
 * timer hands these to splash::ends every 50 ms. Either that verdict or an outside call of end()
 * hides the window and calls the function from the constructor. The object must outlive that call,
 * so its owner destroys it later.
 */
#include "app/window/gtk/splash_window.h"

#include <cmath>

#include "app/app.h"
#include "app/updates/folder.h"
#include "ovr-core/log.h"

namespace ovr::window {
namespace {

// The checks with && make this do nothing on a page that does not define the function.
constexpr const char* kReady = "window.__splashReady&&window.__splashReady()";

std::string whole(double ms) { return std::to_string(static_cast<long long>(ms)); }

}  // namespace

SplashWindow::SplashWindow(const std::string& base_url, int ms,
                           std::function<void(const std::string&)> ended)
    : ended_(std::move(ended)), window_(gtk_window_new(GTK_WINDOW_TOPLEVEL)) {
  times_.ms = ms;
  GtkWindow* window = GTK_WINDOW(window_);
  gtk_window_set_title(window, "Ovrel splash");
  gtk_window_set_default_size(window, 880, 540);
  gtk_window_set_decorated(window, FALSE);
  gtk_window_set_resizable(window, FALSE);
  gtk_window_set_keep_above(window, TRUE);
  gtk_window_set_skip_taskbar_hint(window, TRUE);
  gtk_window_set_accept_focus(window, FALSE);
  gtk_window_set_type_hint(window, GDK_WINDOW_TYPE_HINT_SPLASHSCREEN);
  gtk_window_set_position(window, GTK_WIN_POS_CENTER_ALWAYS);
  // Round corners need a compositor; without one the corners are black.
  GdkScreen* screen = gtk_widget_get_screen(window_);
  GdkVisual* visual = gdk_screen_get_rgba_visual(screen);
  // Both are needed: a visual with alpha alone shows nothing through if no compositor blends it.
  const bool see_through = visual && gdk_screen_is_composited(screen);
  if (see_through) {
    gtk_widget_set_visual(window_, visual);
  } else {
    // Until the page has painted for the first time, the theme's grey would be seen.
    g_signal_connect(window_, "draw",
                     G_CALLBACK(+[](GtkWidget*, cairo_t* context, gpointer) -> gboolean {
                       cairo_set_source_rgb(context, 0, 0, 0);
                       cairo_paint(context);
                       return FALSE;
                     }),
                     nullptr);
  }
  gtk_widget_set_app_paintable(window_, TRUE);
  page_ = std::make_unique<Page>(
      base_url,
      Page::Events{.loaded =
                       [this](const std::string&) {
                         // Only the first load counts. The window is first shown here, so nobody
                         // sees it empty.
                         if (times_.page_loaded) return;
                         times_.page_loaded = now();
                         gtk_widget_show_all(window_);
                         log("splash: page loaded after " + whole(now()) + " ms, window shown");
                         // Whichever page loads second triggers the script: here if the main page
                         // was first, in main_loaded() if the splash was. So it runs once, and
                         // never before the splash page is there.
                         if (times_.main_loaded) page_->run(kReady);
                       },
                   .message =
                       [this](const std::string& text) {
                         // Only noted; the next tick, at most about 50 ms later, acts on it.
                         if (splash::is_done_message(text)) times_.done = true;
                       }},
      GdkRGBA{0, 0, 0, see_through ? 0. : 1.});
  gtk_widget_set_size_request(page_->widget(), 880, 540);
  gtk_container_add(GTK_CONTAINER(window_), page_->widget());
  page_->load(splash::url(base_url, updates::running_version(), ms));
  timer_ = g_timeout_add(
      50,
      [](gpointer self) -> gboolean {
        static_cast<SplashWindow*>(self)->tick();
        // The timer goes on after the end, until the destructor removes it. Its ticks do no harm,
        // as end() returns at once then.
        return G_SOURCE_CONTINUE;
      },
      this);
}

SplashWindow::~SplashWindow() {
  // Removed first, because the timer holds a bare pointer to this object.
  if (timer_) g_source_remove(timer_);
  gtk_widget_destroy(window_);
}

double SplashWindow::now() const {
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - started_)
      .count();
}

void SplashWindow::main_loaded() {
  if (times_.main_loaded) return;
  times_.main_loaded = now();
  if (times_.page_loaded) page_->run(kReady);
}

void SplashWindow::tick() {
  times_.now = now();
  if (const auto reason = splash::ends(times_)) end(*reason);
}

void SplashWindow::end(const std::string& reason) {
  if (!ended_) return;
  gtk_widget_hide(window_);
  // Taken out before the call, so that a second end(), even from within the function, does
  // nothing.
  const auto ended = std::exchange(ended_, nullptr);
  log("splash: done after " + whole(now()) + " ms (" + reason + "), main window shown");
  ended(reason);
}

}  // namespace ovr::window
