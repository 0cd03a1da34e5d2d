#pragma once
#include <atomic>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <future>
#include <memory>
#include <optional>
#include <shared_mutex>
#include <string>
#include <string_view>
#include <variant>

#include "app/jobs/jobs.h"
#include "app/updates/updater.h"
#include "ovr-core/json.h"
#include "ovr-core/result.h"
#include "ovr-core/tools.h"

namespace ovr {

// The answer to a question that the window's thread works on: one value, or none when the
// promise is dropped.
using Reply = std::shared_ptr<std::promise<Json>>;

// Native file panels.
struct OpenPanel {
  std::string kind;  // media, audio, image or cube
  bool multiple = false;
};
struct SavePanel {
  std::string name;
  std::string extension;  // added to the typed name when it lacks it; may be empty
};
struct FolderPanel {};
using DialogReq = std::variant<OpenPanel, SavePanel, FolderPanel>;

// Questions of the test hooks.
struct EvalReq {
  std::string js;
};
struct DescribeReq {};
using DebugReq = std::variant<EvalReq, DescribeReq>;

// A callback that the window installs when it starts; empty without a window.
template <class F>
class Hook {
 public:
  void install(std::function<F> f) {
    std::unique_lock lock(mutex_);
    f_ = std::make_shared<std::function<F>>(std::move(f));
  }
  std::shared_ptr<std::function<F>> get() const {
    std::shared_lock lock(mutex_);
    return f_;
  }

 private:
  mutable std::shared_mutex mutex_;
  std::shared_ptr<std::function<F>> f_;
};

enum class Splash : std::uint8_t { Off = 0, Showing = 1, Done = 2 };

// The application state that every request sees; one per process.
class App {
 public:
  App(std::uint16_t port, std::string token, std::optional<std::filesystem::path> ui_dir,
      Tools tools);

  // The door of the page and the command line: a request's body in, the answer's envelope out.
  Json call(std::string_view method, std::string_view body);
  // The same as text, without taking big answers apart.
  std::string call_text(std::string_view method, std::string_view body);
  // Runs the function that `routes.cpp` names for the method; the assistants' gate asks here too.
  Result<Json> dispatch(std::string_view method, const Json& args);

  Tools tools() const;
  Tools refresh_tools();
  std::filesystem::path settings_file() const;

  Result<Json> dialog(const DialogReq& request);
  Result<Json> debug_call(std::string_view method, const Json& args);

  const std::uint16_t port;
  const std::string token;
  const std::optional<std::filesystem::path> ui_dir;
  const std::filesystem::path stage_dir;
  Jobs jobs;
  updates::Updater updater;
  std::atomic<bool> in_process = false;  // made by the command line or the assistants' server
  std::atomic<Splash> splash = Splash::Off;
  std::atomic<std::uint16_t> compositions_port = 0;  // of the door that they play behind; 0: shut

  // Each answers false when the window is going away.
  Hook<bool(const DialogReq&, Reply)> dialog_hook;
  Hook<void(const Json&)> menu_hook;
  Hook<bool(std::optional<bool>, Reply)> fullscreen_hook;
  Hook<void(const std::string& kind, const std::string& id)> show_hook;
  Hook<bool()> quit_hook;
  Hook<bool(const DebugReq&, Reply)> debug_hook;

 private:
  mutable std::shared_mutex tools_mutex_;
  Tools tools_;
};

// Opens a link in the browser; the log never holds its query.
void open_external(const std::string& url);

// The look files of a project value; empty when it has none.
std::vector<Json> luts_of(const Json& project);

extern const char* const kVersion;

}  // namespace ovr
