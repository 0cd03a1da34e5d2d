#pragma once
#include <gtk/gtk.h>

#include <deque>

#include "app/app.h"

namespace ovr::window {

// Native file panels, one at a time. None runs a loop of its own, so that a quit can close it.
class Panels {
 public:
  explicit Panels(GtkWindow* parent) : parent_(parent) {}
  ~Panels() { close_all(); }

  void ask(const DialogReq& request, Reply reply);
  void close_all();  // whoever waits is told that the app is closing

 private:
  struct Asked {
    DialogReq request;
    Reply reply;
  };
  void show_next();
  void answer(int response);
  bool may_replace(const std::string& path);

  GtkWindow* parent_;
  GtkWidget* shown_ = nullptr;
  std::string extension_;      // of the open save panel
  std::string folder_;         // where something was chosen last
  std::deque<Asked> waiting_;  // the first one is on show
};

}  // namespace ovr::window
