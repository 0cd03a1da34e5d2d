/*
 * Drives an update through its states, from looking at the feed to exchanging the installed app,
 * and reports them to the page as JSON. Everything works on one shared Record, whose state decides
 * under the lock which action may begin; the slow work then runs without the lock and sets the
 * next state at its end. The usual path is check, download, install, where the download has a
 * thread of its own and check and install run on the caller's. A second thread repeats the check
 * by itself. Failures during the work land in the record and are shown by status, while a request
 * that comes at the wrong time is refused directly.
 */
#include "app/updates/updater.h"

#include <pthread.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <mutex>
#include <optional>
#include <thread>

#include "app/settings/settings.h"
#include "app/updates/feed.h"
#include "app/updates/fetch.h"
#include "app/updates/folder.h"
#include "app/updates/version.h"
#include "ovr-core/download.h"
#include "ovr-core/environment.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/result.h"

namespace ovr::updates {
namespace {

constexpr std::size_t kFeedSize = 4 << 20;
// Both in seconds: the pause between automatic checks and the delay of a reminder.
constexpr std::int64_t kDay = 86400, kRemind = 4 * 3600;
constexpr const char* kOdd = "Something went wrong. Please try again.";

// The order must match kNames, because status uses the value as an index into it. None stays for
// good when no feed or key is configured.
enum class State {
  None,
  Idle,
  Checking,
  UpToDate,
  Available,
  Downloading,
  Ready,
  Installing,
  Error
};
constexpr const char* kNames[] = {"none",        "idle",  "checking",   "upToDate", "available",
                                  "downloading", "ready", "installing", "error"};

// A saved value of another type reads as null, so the page gets either text or nothing.
Json text_or_null(const Json& group, std::string_view key) {
  const Json* value = member(group, key);
  return value && value->is_string() ? *value : Json();
}

}  // namespace

// Held by shared_ptr, so that the detached threads keep it alive even when the Updater is gone.
// The members above the lock are const and are read without it.
struct Updater::Record {
  const fs::path data;
  const Config config = load_config();
  const std::optional<fs::path> folder = installed_folder();

  std::mutex lock;  // for all below
  // Members are initialised in the order they stand, so config is loaded before this asks it.
  State state = config.configured() ? State::Idle : State::None;
  // Becomes the new version after an install, while running_version stays with the old one.
  // Without a restart, the next check therefore does not offer the same release again.
  std::string installed = running_version();  // the version in the folder
  std::optional<Release> release;             // the newest one found
  std::string error;
  fs::path ready;  // the downloaded, proved app
  double progress = 0;
  Cancel cancel;  // of the running download

  explicit Record(fs::path data) : data(std::move(data)) {}

  fs::path updates() const { return data / "updates"; }
  Json saved() const { return settings::get_key(data / "settings.json", "update"); }
  void save(const Json& values) const {
    const auto done = settings::merge_write(data / "settings.json", "update", values);
    if (!done) log("update: could not save the update settings: " + done.error());
  }

  // Takes the lock itself, and a std::mutex cannot be taken twice by one thread, so no caller may
  // hold it.
  void fail_with(const std::string& sentence) {
    log("update: " + sentence);
    std::lock_guard guard(lock);
    state = State::Error;
    error = sentence;
    progress = 0;
  }
  // Does work that has set a state of its own; an exception must not leave that state for ever.
  template <class F>
  void finish(F&& work) {
    // Any guard inside the work is released while the exception unwinds, so fail_with can take the
    // lock in the handler.
    try {
      work();
    } catch (const std::exception& failure) {
      fail_with(plain(kOdd, failure.what()));
    }
  }

  void take(const Release& found);
  Result<Release> ask() const;
};

// What a release from the feed means for this copy.
void Updater::Record::take(const Release& found) {
  std::lock_guard guard(lock);
  progress = 0;
  if (!is_newer(found.version, installed)) {
    log("update: " + installed + " is the newest version (feed has " + found.version + ")");
    state = State::UpToDate;
    release.reset();
    ready.clear();
  } else if (!ready.empty() && release && release->version == found.version &&
             check_app(ready, found.version)) {
    // A repeated check that finds the same version keeps the finished download, but only while the
    // app on disk still passes check_app. Otherwise the release is offered afresh below.
    state = State::Ready;
    progress = 1;
  } else if (config.download_allowed(found.url)) {
    log("update: version " + found.version + " is available");
    state = State::Available;
    release = found;
    ready.clear();
  } else {
    // An empty address means that the release has no archive to offer and is not worth a line
    // about a refusal.
    if (!found.url.empty()) {
      log("update: refusing a download address outside GitHub: " + bare(found.url));
    }
    state = State::Error;
    // download compares the error with this very sentence to bar a retry, since trying again could
    // not help. The release is still stored, so the page can show what was found.
    error = kNoDownload;
    release = found;
  }
}

Result<Release> Updater::Record::ask() const {
  const std::string address = config.address();
  if (!config.feed_allowed()) {
    return fail(plain(kOffline, "update: refusing the feed address " + address));
  }
  const auto answer = download_text(
      {address, config.feed.has_value(), "application/vnd.github+json"}, kFeedSize, Cancel());
  if (!answer) return fail(kOffline);
  return read_release(*answer);
}

Updater::Updater(fs::path data) : record_(std::make_shared<Record>(std::move(data))) {}

Json Updater::status() const {
  Record& r = *record_;
  // Settings and folder are read before the lock is taken, so no file access holds up the other
  // threads. As status locks the record itself, it must be called with the lock free.
  const Json saved = r.saved();
  const auto blocker = install_blocker(r.folder);
  std::lock_guard guard(r.lock);
  Json latest;
  if (r.release) {
    latest = {{"version", r.release->version},
              {"notes", r.release->notes},
              {"size", r.release->size},
              {"publishedAt", r.release->published}};
  }
  // The version is that of the running code, even after an install without a restart. Progress is
  // rounded to thousandths, so 0.4567 is told as 0.457. An app that is ready but blocked gives
  // canInstall false together with the reason.
  return {{"version", running_version()},
          {"configured", r.config.configured()},
          {"repo", r.config.repo},
          {"autoCheck", flag(saved, "autoCheck", true)},
          {"lastChecked", text_or_null(saved, "lastChecked")},
          {"skipped", text_or_null(saved, "skipped")},
          {"remindAfter", text_or_null(saved, "remindAfter")},
          {"state", kNames[static_cast<int>(r.state)]},
          {"latest", latest},
          {"progress", std::round(r.progress * 1000) / 1000},
          {"error", r.error.empty() ? Json() : Json(r.error)},
          {"canInstall", r.state == State::Ready && !blocker},
          {"blockedReason", blocker ? Json(*blocker) : Json()}};
}

// Runs on the caller's thread until the feed has answered. A failed look-up still answers a
// status, with the error in it; a refusal comes only when another action holds the state.
Result<Json> Updater::check() {
  Record& r = *record_;
  if (!r.config.configured()) return status();
  {
    std::lock_guard guard(r.lock);
    if (r.state == State::Downloading) return fail("An update is downloading now.");
    if (r.state == State::Installing) return fail("The update is being installed.");
    if (r.state == State::Checking) return fail("The app is already looking for updates.");
    // Set under the same lock as the tests above, so two callers cannot both begin.
    r.state = State::Checking;
    r.error.clear();
  }
  r.finish([&] {
    const auto found = r.ask();
    if (!found) return r.fail_with(found.error());
    const std::int64_t now = now_secs();
    // Saved only once the feed was read, so a failed check does not put off the next automatic one
    // by a day. The text is for the page and the number for start_auto.
    r.save({{"lastChecked", iso_from_secs(now)}, {"lastCheckedUnix", now}});
    r.take(*found);
  });
  return status();
}

Result<Json> Updater::download() {
  const auto r = record_;
  Release release;
  Cancel cancel;
  {
    std::lock_guard guard(r->lock);
    if (r->state == State::Ready) return fail("The update is already downloaded.");
    // A download that broke off may be started again without a new check, as the release is still
    // stored.
    const bool again = r->state == State::Error && r->error != kNoDownload;
    if (r->state != State::Downloading) {
      if (!r->release || (r->state != State::Available && !again)) {
        return fail("Check for updates first.");
      }
      release = *r->release;
      r->state = State::Downloading;
      r->progress = 0;
      r->error.clear();
      r->ready.clear();
      r->cancel = cancel;
    }
  }
  // Only the call that claims the download fills `release`. One that finds it already running
  // arrives here with an empty version and gets the status instead of a second thread.
  if (release.version.empty()) return status();  // it is downloading already
  // Captures copies, because the thread outlives this call; its share in the record keeps the lock
  // and the state alive.
  const auto work = [r, release, cancel] {
    pthread_setname_np(pthread_self(), "update-download");
    const auto progress = [&](double done) {
      std::lock_guard guard(r->lock);
      if (r->state == State::Downloading) r->progress = std::clamp(done, 0.0, 1.0);
    };
    r->finish([&] {
      const auto app = fetch_and_check(r->config, release, r->updates(), progress, cancel);
      // A stop by the person is no error: the state returns to Available below, from where the
      // download can begin anew.
      if (!app && app.error() != kCancelled) return r->fail_with(app.error());
      log(app ? "update: version " + release.version + " is downloaded and checked"
              : "update: download stopped");
      std::lock_guard guard(r->lock);
      r->state = app ? State::Ready : State::Available;
      r->ready = app ? *app : fs::path();
      r->progress = app ? 1 : 0;
    });
  };
  try {
    std::thread(work).detach();
  } catch (const std::system_error&) {
    // No thread will ever finish this download, so the state has to leave Downloading here.
    r->fail_with("Could not start the download.");
    return fail("Could not start the download.");
  }
  return status();
}

Json Updater::cancel_download() {
  Record& r = *record_;
  const auto downloading = [&] {
    std::lock_guard guard(r.lock);
    if (r.state == State::Downloading) r.cancel.cancel();
    return r.state == State::Downloading;
  };
  // Asks for the stop and waits for the thread to leave the state, at most 40 times 50 ms, which
  // is two seconds. If it takes longer, the answer still says downloading.
  for (int i = 0; i < 40 && downloading(); ++i) {
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
  }
  return status();
}

Result<Updater::Installed> Updater::install(bool headless) {
  Record& r = *record_;
  fs::path fresh;
  std::string version;
  {
    std::lock_guard guard(r.lock);
    if (r.state != State::Ready || r.ready.empty() || !r.release) {
      return fail("Download the update first.");
    }
    r.state = State::Installing;
    fresh = r.ready;
    version = r.release->version;
  }
  // Goes back to Ready because nothing was touched yet and the download can still be used. After
  // swap has been tried that is no longer so, and failures end in Error.
  const auto refuse = [&](const std::string& sentence) {
    std::lock_guard guard(r.lock);
    r.state = State::Ready;
    return fail(sentence);
  };
  if (const auto blocker = install_blocker(r.folder)) return refuse(*blocker);
  // Tested again because time may have passed since the download and the files could have changed
  // on disk.
  if (const auto right = check_app(fresh, version); !right) return refuse(right.error());

  bool quit = false;
  r.finish([&] {
    const auto swapped = swap(*r.folder, fresh, version, r.updates() / "previous");
    std::error_code ignored;
    fs::remove_all(r.updates() / "new", ignored);
    const bool restart = !headless && env("OVR_UPDATE_NO_RELAUNCH") != "1";
    // The order counts: the waiting shell starts only after a successful swap and only when a
    // restart is wanted.
    quit = swapped && restart && open_after_quit(*r.folder);
    {
      // The downloaded app is gone from its place, whichever way this went.
      std::lock_guard guard(r.lock);
      r.ready.clear();
      if (swapped) {
        r.installed = version;
        r.release.reset();
        r.progress = 0;
        // With a restart ahead the state stays Installing, so check keeps refusing until the
        // process ends.
        if (!restart) r.state = State::UpToDate;
      }
    }
    // The release is still stored here, so the person can download it again from the Error state.
    if (!swapped) return r.fail_with(swapped.error());
    if (quit) return log("update: installed " + version + ", restarting");
    if (!restart) {
      return log("update: installed " + version + " at " + r.folder->string() +
                 "; not restarting (headless or OVR_UPDATE_NO_RELAUNCH)");
    }
    // Reached when the new app is in place but the shell did not start. The state is Error only to
    // show the sentence; the files are already the new ones.
    r.fail_with("The update is installed. Quit Ovrel and open it again to finish.");
  });
  return Installed{status(), quit};
}

Result<Json> Updater::skip(std::string_view text) {
  const auto version = Ver::parse(text);
  if (!version) return fail("Say which version to skip.");
  // Stores the parsed version in its own spelling, not the text as it came.
  record_->save({{"skipped", version->to_string()}});
  return status();
}

Json Updater::unskip() {
  record_->save({{"skipped", nullptr}, {"remindAfter", nullptr}});
  return status();
}

Json Updater::remind_later() {
  // Only the time is kept, 14400 seconds from now. The automatic checks do not look at it; status
  // passes it on to the page.
  record_->save({{"remindAfter", iso_from_secs(now_secs() + kRemind)}});
  return status();
}

Json Updater::set_auto_check(bool on) {
  record_->save({{"autoCheck", on}});
  return status();
}

void Updater::start_auto() {
  if (!record_->config.configured()) return;
  // Holds a copy of the updater that shares the record, so the endless thread does not depend on
  // the original object.
  auto pass = [self = *this](bool first) mutable {
    Record& r = *self.record_;
    const Json saved = r.saved();
    const Json* last = member(saved, "lastCheckedUnix");
    // A clock that was set back counts as 0 seconds since the last check, not as a negative time.
    // Without a usable saved number the whole time since 1970 counts, so a check is due.
    const std::int64_t since =
        last && last->is_number_unsigned()
            ? std::max<std::int64_t>(0, now_secs() - last->get<std::int64_t>())
            : now_secs();
    // The first pass ignores the day's pause and looks at each start, unless automatic checks are
    // off.
    if (!flag(saved, "autoCheck", true) || (!first && since < kDay)) return;
    {
      // An offer or a download waits for the person.
      std::lock_guard guard(r.lock);
      // The lock is released before check is called, which tests the state again itself; whatever
      // began in between makes it refuse, and that is only logged.
      if (r.state != State::Idle && r.state != State::UpToDate && r.state != State::Error) return;
    }
    log(first ? "update: check at start" : "update: automatic check");
    if (const auto done = self.check(); !done) {
      log("update: the check did not run: " + done.error());
    }
  };
  try {
    std::thread([pass]() mutable {
      pthread_setname_np(pthread_self(), "update-auto");
      // Wakes every hour but looks only when a day has passed: at 23 hours the pass returns early,
      // at 24 it checks. After a failure the saved time is unchanged, so an overdue check is tried
      // again an hour later.
      for (bool first = true;; first = false) {
        pass(first);
        std::this_thread::sleep_for(std::chrono::hours(1));
      }
    }).detach();
  } catch (const std::system_error&) {
  }
}

}  // namespace ovr::updates
