/*
 * Turns a web link into the copy of a video that gets analysed. download makes a scratch folder,
 * lets fetch_and_copy fill it, and passes the outcome through noted; a step that fails ends the
 * chain with its own sentence. The title lives only in the file name that the downloader chose, so
 * it has to be read before renamed replaces that name. One progress bar spans the whole chain: the
 * fetch reports into its first 0.7 and the copy into the rest.
 */
#include "app/references/download.h"

#include <algorithm>

#include "app/references/copy.h"
#include "ovr-auto/link.h"
#include "ovr-core/environment.h"
#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/names.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"

namespace ovr::references {
namespace fs = std::filesystem;
namespace {

constexpr const char* kNotSaved = "Could not save the download on this computer.";
constexpr double kShare = 0.7;  // of the bar, for the download

bool is_instagram(const std::string& link) {
  const std::string lower = lower_ascii(link);
  const auto scheme = lower.find("://");
  if (scheme == std::string::npos) return false;
  std::string_view host = std::string_view(lower).substr(scheme + 3);
  host = host.substr(0, host.find_first_of("/?#"));
  return host == "instagram.com" || host.ends_with(".instagram.com") || host == "instagr.am";
}

// Tests put a file of their own, or an error of the downloader, in the place of the network.
std::optional<Result<fs::path>> test_file(const fs::path& folder, const Report& report) {
  // An empty answer sends fetch to the network, so neither variable below has an effect unless the
  // hooks are switched on.
  if (env("OVR_TEST_HOOKS") != "1") return std::nullopt;
  if (const auto given = env("OVR_TEST_LINK_FILE")) {
    const fs::path source(*given);
    const auto extension = source.has_extension() ? source.extension().string() : ".mp4";
    const fs::path file = folder / ("Test_video_from_a_link [x1]" + extension);
    std::error_code error;
    fs::copy_file(source, file, error);
    if (error) return fail(plain(link::explain_error(""), error));
    report(kShare, "Downloaded");
    return file;
  }
  if (const auto given = env("OVR_TEST_LINK_ERROR")) return fail(link::explain_error(*given));
  return std::nullopt;
}

Result<fs::path> fetch(const Tools& tools, const std::string& link, const fs::path& folder,
                       const Report& report, const Cancel& cancel) {
  if (auto test = test_file(folder, report)) return *test;
  return link::download(
      tools, link, folder, [&](double done, std::string_view text) { report(kShare * done, text); },
      cancel);
}

// The downloaded file under a name that no title can spoil.
Result<fs::path> renamed(const fs::path& file) {
  std::string extension = extension_of(file);
  // Anything but lower-case ASCII letters and digits, or no extension at all, becomes mp4. Only
  // the name changes, not what is in the file.
  const bool plain_name = !extension.empty() && std::ranges::all_of(extension, [](char c) {
    return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9');
  });
  if (!plain_name) extension = "mp4";
  const fs::path source = file.parent_path() / ("source." + extension);
  std::error_code error;
  fs::rename(file, source, error);
  if (error) return fail(plain(kNotSaved, error));
  return source;
}

Result<Json> fetch_and_copy(const Tools& tools, const Folder& folder, const std::string& link,
                            const Report& report, const Cancel& cancel) {
  report(0, "Downloading…");
  const auto file = fetch(tools, link, folder.downloads(), report, cancel);
  if (!file) return fail(explained(link, file.error()));
  const std::string name = title_of(*file);
  const auto source = renamed(*file);
  if (!source) return fail(source.error());
  // Written before the copy starts, so the record already has the title while the copy is under
  // way.
  if (auto named = folder.update_info({{"name", name}}); !named) return named;
  // Maps the copy's own 0 to 1 onto the rest of the bar: half a copy shows as 0.7 + 0.3 * 0.5 =
  // 0.85.
  return make_copy(
      tools, folder, *source,
      [&](double done, std::string_view text) { report(kShare + (1 - kShare) * done, text); },
      cancel);
}

}  // namespace

// "My_clip [live] [x1].mp4" becomes "My clip [live]": the search runs from the end, so only the
// last bracket goes, and only if the name ends with it. A name that has nothing left after
// trimming gets kLinkName.
std::string title_of(const fs::path& file) {
  std::string title = to_utf8(file.stem().string());
  // The downloader puts the video's id in brackets at the end.
  if (const auto id = title.rfind(" ["); title.ends_with(']') && id != std::string::npos) {
    title.resize(id);
  }
  std::ranges::replace(title, '_', ' ');
  constexpr std::size_t longest = 120;
  title = cut_chars(trim(title), longest);
  return title.empty() ? kLinkName : title;
}

std::string explained(const std::string& link, const std::string& sentence) {
  // These parts are looked for in the sentence as it is written, capitals included, so a change to
  // the wording of the downloader's failures has to be followed here.
  const bool hidden = std::ranges::any_of(
      std::initializer_list<std::string_view>{"sign-in", "private", "did not work",
                                              "No downloadable"},
      [&](std::string_view part) { return sentence.contains(part); });
  if (!hidden || !is_instagram(link)) return sentence;
  return "Instagram asks for a sign-in for this video. Save it from the app and drag the file in.";
}

Result<Json> download(const Tools& tools, const Folder& folder, const std::string& link,
                      const Report& report, const Cancel& cancel) {
  const Unfinished scratch(folder.downloads());
  std::error_code error;
  // create_directory makes one level only and fails when its parent is missing; create_directories
  // would bring a removed video's folder back. A scratch folder that already exists is no error.
  fs::create_directory(scratch.path, error);  // never the folder of a video that was removed
  if (error) return fail(plain(kNotSaved, error));

  return noted(folder, fetch_and_copy(tools, folder, link, report, cancel));
}

}  // namespace ovr::references
