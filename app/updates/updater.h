#pragma once
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>

#include "ovr-core/json.h"
#include "ovr-core/result.h"

namespace ovr::updates {

// Everything that the process knows of new versions: it looks for them, downloads one when the
// person says so, and puts it in place. Copies share one record.
class Updater {
 public:
  explicit Updater(std::filesystem::path data);

  // Each of these answers the state for the page.
  Json status() const;
  Result<Json> check();
  Result<Json> download();
  Json cancel_download();
  // `quit`: the new version opens as soon as this process has ended.
  struct Installed {
    Json status;
    bool quit = false;
  };
  Result<Installed> install(bool headless);
  Result<Json> skip(std::string_view version);
  Json unskip();
  Json remind_later();
  Json set_auto_check(bool on);

  // Looks for new versions at the start and then about once a day, while the person allows it.
  void start_auto();

 private:
  struct Record;
  std::shared_ptr<Record> record_;
};

}  // namespace ovr::updates
