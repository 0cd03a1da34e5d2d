#pragma once
#include <gtk/gtk.h>

#include <functional>
#include <map>
#include <string>
#include <vector>

namespace ovr::window {

// The menu bar. Its keys are given to the page first; the window asks for them with `key`.
class Menus {
 public:
  using Chosen = std::function<void(const std::string& id)>;
  explicit Menus(Chosen chosen);

  GtkWidget* widget() const { return bar_; }
  // The item with this key, or none.
  std::string key(const GdkEventKey& event) const;

  bool select_workspace(const std::string& id);  // false for an unknown one
  void set_rulers(bool on);

 private:
  void add(GtkWidget* menu, const struct MenuItem& item);
  void check(GtkWidget* item, bool on);

  Chosen chosen_;
  GtkWidget* bar_;
  std::map<std::string, GtkWidget*> checks_;
  bool setting_ = false;  // a check mark that the program sets is no choice of the person
};

}  // namespace ovr::window
