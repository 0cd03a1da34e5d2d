// Makes a grey matte of the people in a picture or in a piece of a video: white where they are.
//
//   ovr-matte --in <file> --out <file> [--max <pixels>] [--from <seconds>] [--to <seconds>]
//             [--smooth 0] [--upright <file>] [--kind person] [--keep 1]
//
// It prints "progress <fraction>" and, at the end, one line "done …"; a failure is one sentence on
// standard error. With --keep the frames of a video that were finished before a stop stay, and the
// line tells of them.
#include <malloc.h>
#include <signal.h>
#include <sys/stat.h>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <map>
#include <new>
#include <string>

#include "matte/av.h"
#include "matte/fail.h"
#include "matte/reader.h"
#include "matte/run.h"
#include "ovr-core/file_kinds.h"

namespace matte {

std::atomic<bool> stopped = false;

namespace {

namespace fs = std::filesystem;

constexpr const char* kWrong = "The matte helper was started with wrong settings.";
using Options = std::map<std::string, std::string>;

Options read_options(int count, char** texts) {
  Options options;
  for (int i = 1; i < count; i += 2) {
    const std::string name = texts[i];
    if (!name.starts_with("--") || i + 1 >= count) throw Fail(kWrong);
    options[name.substr(2)] = texts[i + 1];
  }
  return options;
}

template <class Number>
Number number(const Options& options, const char* name, Number otherwise) {
  const auto found = options.find(name);
  if (found == options.end()) return otherwise;
  std::string_view text = found->second;
  if (text.starts_with('+')) text.remove_prefix(1);
  Number value{};
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  return error == std::errc() && end == text.data() + text.size() ? value : otherwise;
}

// The same file under two names, whichever links lie between.
bool is_same(const fs::path& a, const fs::path& b) {
  struct stat one {
  }, other{};
  return ::stat(a.c_str(), &one) == 0 && ::stat(b.c_str(), &other) == 0 &&
         one.st_dev == other.st_dev && one.st_ino == other.st_ino;
}

Settings read_settings(const Options& options) {
  Settings settings;
  const auto text = [&](const char* name) {
    const auto found = options.find(name);
    return found == options.end() ? std::string() : found->second;
  };
  settings.in = text("in");
  settings.out = text("out");
  const std::string kind = options.contains("kind") ? text("kind") : "person";
  if (!options.contains("in") || !options.contains("out") ||
      (kind != "person" && kind != "subject")) {
    throw Fail(kWrong);
  }
  settings.longest = static_cast<int>(std::clamp(number(options, "max", 1280L), 64L, 4096L));
  settings.from = number(options, "from", 0.0);
  settings.to = number(options, "to", std::numeric_limits<double>::infinity());
  settings.smooth = text("smooth") != "0";
  settings.keep = text("keep") == "1";
  if (options.contains("upright")) settings.upright = text("upright");
  if (!(settings.from >= 0 && settings.from < settings.to)) {
    throw Fail("The part of the video to use is not valid.");
  }
  std::error_code ignored;
  if (!fs::exists(settings.in, ignored)) throw Fail("The file was not found.");
  if (is_same(settings.in, settings.out) ||
      (settings.upright && is_same(settings.in, *settings.upright))) {
    throw Fail(kWrong);
  }
  if (kind == "subject") throw Fail("Only people can be cut out here.");
  const char* quality = std::getenv("OVR_MATTE_QUALITY");
  settings.balanced = quality && std::string_view(quality) == "balanced";
  // The program lies in Resources/bin.
  settings.nets = fs::read_symlink("/proc/self/exe", ignored).parent_path().parent_path() / "matte";
  return settings;
}

bool is_picture(const fs::path& file) {
  std::string extension = file.extension().string();
  if (!extension.empty()) extension.erase(0, 1);
  for (char& c : extension) c = c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c;
  const ovr::FileKind* kind = ovr::file_kind(extension);
  if (!kind || kind->kind != "image") return false;
  return extension != "gif" || !Reader(file, "This picture could not be read.").is_moving();
}

int fail(const char* sentence, int code) {
  std::fprintf(stderr, "%s\n", sentence);
  return code;
}

int run(int count, char** texts) {
  std::setvbuf(stdout, nullptr, _IOLBF, 0);
  // Pictures come and go with every frame; their memory is kept for the next one.
  ::mallopt(M_MMAP_THRESHOLD, 1 << 30);
  ::mallopt(M_TRIM_THRESHOLD, 1 << 30);
  av_log_set_level(AV_LOG_QUIET);  // the last line of standard error is what a person reads
  try {
    const Settings settings = read_settings(read_options(count, texts));
    struct sigaction action {};
    action.sa_handler = [](int) { stopped = true; };
    ::sigaction(SIGTERM, &action, nullptr);
    ::sigaction(SIGINT, &action, nullptr);
    (is_picture(settings.in) ? matte_picture : matte_video)(settings);
    return 0;
  } catch (const Stopped&) {
    return fail("Stopped.", 143);
  } catch (const Fail& failure) {
    return fail(failure.what(), 1);
  } catch (const std::bad_alloc&) {
    return fail("There is not enough memory to make the matte.", 1);
  }
}

}  // namespace
}  // namespace matte

int main(int count, char** texts) { return matte::run(count, texts); }
