#pragma once
#include <filesystem>
#include <memory>
#include <string>

#include "app/app.h"

// The editor's window. Its libraries are big, so it lives in a shared object beside the program,
// which only the window mode loads.
namespace ovr::window {

// Holds the place of the one window app of this data folder. None when another one has it; that
// one is then asked to come forward.
class OnlyOne {
 public:
  static std::unique_ptr<OnlyOne> claim(const std::filesystem::path& data_dir);
  ~OnlyOne();

 private:
  explicit OnlyOne(int fd) : fd_(fd) {}
  int fd_;
};

// Runs the window until it quits; answers the program's exit code.
int run(std::shared_ptr<App> app, const std::string& base_url);

// What the shared object offers.
using RunFunction = int (*)(std::shared_ptr<App>* app, const char* base_url);
inline constexpr const char* kRunSymbol = "ovr_window_run";

}  // namespace ovr::window
