#pragma once
#include <gtk/gtk.h>

#include <chrono>
#include <functional>
#include <memory>
#include <string>

#include "app/window/gtk/page.h"
#include "app/window/splash.h"

namespace ovr::window {

// The small window that shows while the editor loads hidden behind it.
class SplashWindow {
 public:
  // `ended` gets the reason, once.
  SplashWindow(const std::string& base_url, int ms, std::function<void(const std::string&)> ended);
  ~SplashWindow();

  void main_loaded();  // the editor's page stands
  void end(const std::string& reason);

 private:
  double now() const;
  void tick();

  std::chrono::steady_clock::time_point started_ = std::chrono::steady_clock::now();
  std::function<void(const std::string&)> ended_;
  splash::Times times_;
  GtkWidget* window_;
  std::unique_ptr<Page> page_;
  guint timer_ = 0;
};

}  // namespace ovr::window
