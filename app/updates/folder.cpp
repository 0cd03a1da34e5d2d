/*
 * Handles the app as a folder on disk: it finds and identifies the installed copy, unpacks a new
 * one, exchanges the two and starts the result. An update passes through unpack, which accepts
 * just one exact layout, and then swap, which brings the new app beside the old one under a hidden
 * name before exchanging them. That hidden name carries the process id, by which clear_leftovers
 * later tells an abandoned copy from one still in use. open_after_quit comes last, since its shell
 * waits for this process to end.
 */
#include "app/updates/folder.h"

#include <unistd.h>

#include "app/app.h"
#include "app/updates/version.h"
#include "ovr-core/download.h"
#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/proc.h"
#include "ovr-core/random.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-media/make_file.h"
#include "platform/process.h"

namespace ovr::updates {
namespace {

constexpr const char* kId = "ovrel";
constexpr const char* kName = "Ovrel";
constexpr std::string_view kPlaced = "Ovrel-update-";  // then the id of the process
constexpr const char* kMove = "Move Ovrel to your Applications folder first, then try again.";
constexpr const char* kLeft = "Could not install the update. Ovrel was left as it was.";

// Waits for the old process for at most two minutes.
constexpr const char* kOpenLater =
    R"(i=0; while kill -0 "$1" 2>/dev/null; do i=$((i+1)); [ "$i" -gt 600 ] && exit 0; sleep 0.2; done; exec "$2/bin/ovrel")";

void remove_tree(const fs::path& path) {
  std::error_code ignored;
  fs::remove_all(path, ignored);
}

// Moves a folder, onto another volume too.
std::error_code move(const fs::path& from, const fs::path& to) {
  std::error_code error;
  fs::rename(from, to, error);
  // Success leaves here too, with an empty error; only a rename across volumes goes on to the
  // copy.
  if (error != std::errc::cross_device_link) return error;
  // The copy grows beside the target under a name of its own and is renamed when complete, so the
  // target never appears half filled. A target that is already hidden gets a second dot here,
  // which clear_leftovers expects.
  const Unfinished copy(to.parent_path() / ("." + to.filename().string() + "-" + random_hex(3)));
  const auto copied = run(
      {.program = "/bin/cp", .args = {"-a", "--", from.string(), copy.path.string()}}, Cancel());
  if (!copied || copied->code != 0) return std::make_error_code(std::errc::io_error);
  fs::rename(copy.path, to, error);
  // The source goes only after the copy has its final name, so a failure before that still leaves
  // it whole.
  if (!error) remove_tree(from);
  return error;
}

// Answers nothing, because the new app is already in place and losing the backup must not turn the
// update into a failure. If the old app cannot be kept it is deleted, so that it does not stay
// beside the new one.
void keep_previous(const fs::path& old, const fs::path& previous) {
  std::error_code error;
  fs::remove_all(previous, error);  // with the half of a copy that was ended in the middle
  if (!error) fs::create_directories(previous, error);
  if (!error) error = move(old, previous / kName);
  if (!error) return log("update: kept the previous version at " + (previous / kName).string());
  log("update: could not keep the previous version: " + error.message());
  remove_tree(old);
}

}  // namespace

AppInfo app_info(const fs::path& folder) {
  const auto json = read_json(folder / "app.json");
  return json ? AppInfo{s(*json, "id"), s(*json, "version")} : AppInfo{};
}

std::optional<fs::path> installed_folder() {
  // Two steps up from the program: /opt/Ovrel/bin/ovrel gives /opt/Ovrel.
  const fs::path folder = platform::own_path().parent_path().parent_path();
  if (!is_file(folder / "app.json")) return std::nullopt;
  return folder;
}

std::string running_version() {
  // Read once and then held, so after a swap this still tells the version of the code that runs,
  // although app.json already names the new one. That needs a first call before the swap, which
  // the updater makes when its record is built.
  static const std::string version = [] {
    const auto folder = installed_folder();
    const std::string told = folder ? app_info(*folder).version : "";
    return Ver::parse(told) ? told : std::string(kVersion);
  }();
  return version;
}

std::optional<std::string> install_blocker(const std::optional<fs::path>& folder) {
  if (!folder) return "Updates work only in the installed Ovrel app.";
  // The parent must be writable because names in it are exchanged, and the folder itself because
  // moving a directory to another parent changes its ".." entry.
  for (const auto& place : {folder->parent_path(), *folder}) {
    if (::access(place.c_str(), W_OK) != 0) return kMove;
  }
  return std::nullopt;
}

Result<void> check_app(const fs::path& app, const std::string& version) {
  // An app.json that cannot be read gives empty strings, so it is refused at the id.
  const AppInfo info = app_info(app);
  if (info.id != kId) {
    return fail(plain("The download is not an Ovrel app.",
                      "update: app id " + to_text(Json(info.id)) + " is not \"ovrel\""));
  }
  if (!is_same(info.version, version)) {
    return fail(plain(kDamaged, "update: app version " + to_text(Json(info.version)) + " is not " +
                                    to_text(Json(version))));
  }
  return {};
}

Result<fs::path> unpack(const fs::path& archive, const fs::path& place,
                        const std::string& version) {
  // Emptied first, so that what is found afterwards came from this archive alone.
  remove_tree(place);
  std::error_code error;
  fs::create_directories(place, error);
  if (error) return fail(plain(kNotSaved, error));
  if (const auto done = unpack_archive(archive, place, Cancel()); !done) {
    return fail(done.error() == kNotStarted ? kNotSaved : done.error());
  }
  const auto found = entries(place);
  const fs::path app = place / kName;
  // symlink_status does not follow links, so an `Ovrel` that is a link to a directory is refused
  // even though the two files can be found through it.
  const bool whole = found.size() == 1 && found[0] == app && is_file(app / "app.json") &&
                     is_file(app / "bin/ovrel") &&
                     fs::symlink_status(app, error).type() == fs::file_type::directory;
  if (!whole) {
    std::string names;
    for (const auto& path : found) names += " " + to_text(Json(to_utf8(path.filename().string())));
    return fail(plain(kDamaged, "update: unexpected layout of the archive:" + names));
  }
  if (const auto right = check_app(app, version); !right) return fail(right.error());
  return app;
}

Result<void> swap(const fs::path& folder, const fs::path& fresh, const std::string& version,
                  const fs::path& previous) {
  // First onto the same volume, so that the exchange is one step.
  const fs::path placed = folder.parent_path() / ("." + std::string(kPlaced) +
                                                  std::to_string(::getpid()) + "-" + random_hex(4));
  if (const auto error = move(fresh, placed)) {
    remove_tree(placed);
    return fail(plain(kLeft, "update: could not place the new app next to " + folder.string() +
                                 ": " + error.message()));
  }
  if (const auto error = exchange(placed, folder)) {
    remove_tree(placed);
    return fail(plain(kLeft, "update: could not put the new app in place: " + error.message()));
  }
  // The old app lies at `placed` now.
  if (const std::string found = app_info(folder).version; !is_same(found, version)) {
    log("update: the placed app says version " + to_text(Json(found)) +
        "; putting the old one back");
    // If the way back fails as well, `placed` is kept on purpose: it holds the old app, and the
    // sentence tells the person where it is.
    if (const auto error = exchange(placed, folder)) {
      return fail(plain("Could not install the update. The old app is at " + placed.string() + ".",
                        "update: could not put the old app back: " + error.message()));
    }
    // After the second exchange the rejected new app lies at `placed`, and that is what is
    // removed.
    remove_tree(placed);
    return fail(kLeft);
  }
  keep_previous(placed, previous);
  return {};
}

void clear_leftovers(const fs::path& folder) {
  for (const auto& path : entries(folder.parent_path())) {
    const std::string name = path.filename().string();
    // A copy that was on its way from another disk has a second dot.
    const auto start = name.find_first_not_of('.');
    if (start == 0 || start > 2 || !name.substr(start).starts_with(kPlaced)) continue;
    const std::string process = name.substr(start + kPlaced.size());
    if (path == folder || process_lives(process)) continue;
    log("update: removing what was left at " + to_utf8(path.string()));
    remove_tree(path);
  }
}

// The script gets the process id as $1 and the folder as $2, so a path with blanks needs no
// quoting in its text. It tests 600 times with 0.2 seconds between, which makes 120 seconds, and
// then gives up without opening anything.
bool open_after_quit(const fs::path& folder) {
  return platform::open_detached(
      "/bin/sh", {"-c", kOpenLater, "ovrel-relaunch", std::to_string(::getpid()), folder.string()});
}

}  // namespace ovr::updates
