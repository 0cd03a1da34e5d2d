#pragma once
#include <webkit2/webkit2.h>

#include <functional>
#include <string>
#include <vector>

#include "ovr-core/json.h"
#include "ovr-core/result.h"

namespace ovr::window {

// A web view that shows the program's own pages and nothing else.
class Page {
 public:
  struct Events {
    std::function<void(const std::string& url)> loaded = {};
    // The page's process crashed, or was ended since the page did not answer. `again`: the same
    // address did so a moment ago.
    std::function<void(bool again)> died = {};
    std::function<void(const std::vector<std::string>& paths)> dropped = {};
    std::function<void(const std::string& text)> message = {};  // window.ipc of the page
    // Whether the page may show an address that is not its own in a frame.
    std::function<bool(const std::string& url)> framed = {};
  };
  static constexpr GdkRGBA kEditor{14 / 255., 15 / 255., 18 / 255., 1};
  Page(std::string base_url, Events events, GdkRGBA background = kEditor);

  GtkWidget* widget() const { return GTK_WIDGET(view_); }
  void load(const std::string& url) { webkit_web_view_load_uri(view_, url.c_str()); }
  void reload() { webkit_web_view_reload(view_); }
  std::string address() const;
  bool is_loaded() const { return loaded_; }

  void run(const std::string& script);
  // Sends an event of the window to the page.
  void dispatch(const char* name, const Json& detail);
  // Runs the body of an async function with `args` as its parameters. Answers its JSON text, or the
  // page's error.
  void ask(const std::string& body, const Json& args,
           std::function<void(Result<std::string>)> then);
  // The effect of a key that the person presses in the page; `command` is for text fields, when the
  // page itself does nothing with the key.
  void press(const char* key, const char* code, bool shift, const char* command);

 private:
  void watch_loading();
  void watch_answers();
  void ask_for_answer();
  void process_ended();
  bool died_here() const;
  void watch_links();
  void watch_drops();
  void watch_messages();
  bool is_own(const std::string& url) const;
  bool is_framed(const std::string& url) const;

  std::string base_url_;
  Events events_;
  WebKitWebView* view_ = nullptr;
  bool loaded_ = false;
  bool runs_ = false;  // whether its process has begun to load something
  int unanswered_ = 0;
  struct {
    std::string address;
    gint64 at = 0;
  } death_;  // the last one
  bool file_drop_ = false;
};

}  // namespace ovr::window
