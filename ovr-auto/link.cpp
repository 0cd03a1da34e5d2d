#include "ovr-auto/link.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "ovr-core/files.h"
#include "ovr-core/hash.h"
#include "ovr-core/log.h"
#include "ovr-core/numbers.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"

namespace ovr::link {
namespace fs = std::filesystem;
namespace {

// H.264 with M4A sound before all else: it needs no conversion.
constexpr const char* kFormats =
    "bv*[vcodec^=avc1][height<=1080]+ba[ext=m4a]/b[vcodec^=avc1][height<=1080][ext=mp4]/"
    "bv*[height<=1080]+ba/b[height<=1080]/b";

bool is_control(char32_t c) { return c < 0x20 || (c >= 0x7F && c <= 0x9F); }

// Follows yt-dlp's lines. It downloads picture and sound one after the other, each from 0 to 100 %.
class Lines {
 public:
  explicit Lines(Report report) : report_(only_forward(std::move(report))) {}

  void read(std::string_view line) {
    if (line.find("[download] Destination:") != std::string_view::npos) {
      if (percent_ > 0) second_ = true;
      percent_ = 0;
    } else if (line.starts_with("[Merger]") || line.starts_with("[VideoConvertor]") ||
               line.starts_with("[FixupM3u8]")) {
      report_(0.97, "Putting the video together…");
    } else if (line = trim(line); line.starts_with("[download]")) {
      line = line.substr(10);
      const auto percent = read_number(trim(line.substr(0, line.find('%'))));
      if (percent && *percent >= 0 && *percent <= 100) step(*percent);
    }
  }

 private:
  void step(double percent) {
    // It is mostly silent about where the second file begins.
    if (percent_ >= 99 && percent < 50) second_ = true;
    percent_ = percent;
    const double fraction = second_ ? 0.85 + percent / 100 * 0.1 : percent / 100 * 0.85;
    report_(fraction, "Downloading… " + number_text(std::round(percent), 0) + " %");
  }

  Report report_;
  double percent_ = 0;
  bool second_ = false;
};

// The file that yt-dlp names last.
std::optional<fs::path> printed_file(std::string_view out) {
  const auto lines = split(out, '\n');
  for (auto line = lines.rbegin(); line != lines.rend(); ++line) {
    const std::string_view path = trim(*line);
    if (path.starts_with('/') && is_file(path)) return path;
  }
  return std::nullopt;
}

// Removes what a download began. Only a finished file has nothing but its extension behind the
// video's id: "Title [id].mp4", but "Title [id].f137.mp4.part".
void drop_parts(const fs::path& folder) {
  for (const auto& path : entries(folder)) {
    const std::string name = path.filename().string();
    const auto id = name.rfind(']');
    if (id == std::string::npos || std::ranges::count(name.substr(id), '.') < 2) continue;
    std::error_code ignored;
    fs::remove(path, ignored);
  }
}

}  // namespace

Result<std::string> check_url(std::string_view text) {
  const auto bad = [] { return fail("Please paste a full web link to a video page."); };
  const std::string url = to_utf8(trim_text(text)), lower = lower_ascii(url);
  if (std::ranges::any_of(characters(url), [](char32_t c) { return is_white(c) || is_control(c); }))
    return bad();
  std::string_view host = lower;
  if (!host.starts_with("https://") && !host.starts_with("http://")) return bad();
  host.remove_prefix(host.find("//") + 2);
  host = host.substr(0, host.find_first_of("/?#"));
  if (host.find('.') == std::string_view::npos && !host.starts_with("localhost")) return bad();
  return url;
}

std::string folder_name(std::string_view url) {
  Fnv1a hash;
  hash.feed(url.data(), url.size());
  return hash.hex();
}

Result<fs::path> download(const Tools& tools, std::string_view text, const fs::path& folder,
                          const Report& report, const Cancel& cancel) {
  const auto url = check_url(text);
  if (!url) return fail(url.error());
  if (!tools.ytdlp)
    return fail("The link download tool is missing. Go to Home and press Download.");
  std::error_code error;
  fs::create_directories(folder, error);
  if (error) return fail(plain("Could not save the download on this computer.", error));

  Command command = tools.command(*tools.ytdlp);
  command.folder = folder;
  // First of all: a person's own settings of the tool would change what it does.
  command.add({"--ignore-config",
               "--no-playlist",
               "--newline",
               "--progress",
               "--no-colors",
               "--no-mtime",
               "--no-overwrites",
               "--restrict-filenames",
               "--trim-filenames",
               "120",
               "-f",
               kFormats,
               "-S",
               "vcodec:h264,res:1080,acodec:m4a",
               "--merge-output-format",
               "mp4",
               "--print",
               "after_move:filepath",
               "--no-simulate",
               "-P",
               folder.string(),
               "-o",
               "%(title).80B [%(id)s].%(ext)s"});
  if (tools.ffmpeg) command.add({"--ffmpeg-location", tools.ffmpeg->string()});
  command.add({"--", *url});

  report(0, "Starting the download…");
  Lines lines(report);
  const auto output = run(command, cancel, [&](Stream stream, std::string_view line) {
    if (stream == Stream::Out) lines.read(line);
  });
  if (!output) {
    if (output.error() == kDiskFull) drop_parts(folder);
    return fail(output.error());
  }
  const auto file = printed_file(output->out);
  if (!file || output->code != 0) return fail(plain(explain_error(output->err), trim(output->err)));
  report(1, "Downloaded");
  return *file;
}

std::string explain_error(std::string_view error) {
  const std::string text = lower_text(error);
  const auto has = [&](std::initializer_list<std::string_view> parts) {
    return std::ranges::any_of(
        parts, [&](std::string_view part) { return text.find(part) != std::string::npos; });
  };
  if (has({"private video", "this video is private"}))
    return "This video is private, so it cannot be downloaded.";
  if (has({"sign in", "login", "log in", "members-only", "registered users"}))
    return "This video needs a sign-in to watch, so it cannot be downloaded.";
  if (has({"unsupported url", "no suitable extractor"}))
    return "This website is not supported. Try a link to a single video page.";
  if (has({"video unavailable", "http error 404", "has been removed"}))
    return "This video is not available any more.";
  if (has({"getaddrinfo", "nodename nor servname", "network is unreachable", "timed out",
           "connection refused", "failed to resolve", "unable to download webpage"}))
    return "Could not reach the website. Check your internet connection and try again.";
  if (has({"available in your country"}) || (has({"geo"}) && has({"restrict"})))
    return "This video is not available in your country.";
  if (has({"requested format is not available"}))
    return "No downloadable video was found at this link.";
  return "The download did not work. Check the link and try again.";
}

}  // namespace ovr::link
