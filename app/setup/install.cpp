#include "app/setup/install.h"

#include <algorithm>
#include <cmath>

#include "app/setup/missing.h"
#include "app/setup/sources.h"
#include "ovr-core/download.h"
#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/names.h"
#include "ovr-core/random.h"
#include "ovr-core/result.h"
#include "ovr-media/engine.h"

namespace fs = std::filesystem;

namespace ovr::setup {
namespace {

constexpr const char* kNotSaved = "Could not save the download on this computer.";
constexpr const char* kNotReached =
    "Could not reach the download server. Check the internet connection and try again.";
constexpr const char* kNoneFits = "No suitable download was found for this computer.";
constexpr std::size_t kListSize = 4 << 20;
constexpr Version kOldestNode = {22, 19, 0};

#ifdef __aarch64__
constexpr const char* kNodeSystem = "linux-arm64";
constexpr const char* kYtdlp = "yt-dlp_linux_aarch64";
#else
constexpr const char* kNodeSystem = "linux-x64";
constexpr const char* kYtdlp = "yt-dlp_linux";
#endif

int percent(double fraction) {
  return static_cast<int>(std::lround(std::clamp(fraction, 0.0, 1.0) * 100));
}

// One tool's part of the job.
struct Step {
  fs::path data;  // the folder where tools are found
  Sources from;
  Bar bar;
  const Cancel& cancel;

  // "Downloading the caption tools… 12 %"
  void tell(std::string_view sentence, double shown, double reached) const {
    Bar told = bar;
    told.sentence = std::string(sentence) + " " + std::to_string(percent(shown)) + " %";
    told.at(std::clamp(reached, 0.0, 1.0));
  }
  void say(std::string_view sentence, double reached) const {
    Bar told = bar;
    told.sentence = sentence;
    told.at(reached);
  }
};

// The newest release with long support that this program can use, or nothing.
std::string choose_node(const Json& index) {
  std::string chosen;
  Version newest = {};
  if (!index.is_array()) return chosen;
  for (const auto& release : index) {
    const Json* lts = member(release, "lts");
    const std::string name = s(release, "version");
    const auto version = parse_version(name);
    const Json& files = list_in(release, "files");
    if (!lts || lts->is_null() || *lts == false || !version || *version < kOldestNode) continue;
    if (std::ranges::find(files, kNodeSystem) == files.end() || *version <= newest) continue;
    // It becomes part of an address and of a path.
    if (!safe_name(name)) continue;
    newest = *version;
    chosen = name;
  }
  return chosen;
}

Result<void> unpack_node(const Step& step, const fs::path& archive) {
  const std::string name = archive.filename().string();
  const Unfinished work(step.data / (".node-new-" + random_hex(4)));
  std::error_code error;
  fs::create_directories(work.path, error);
  if (error) return fail(plain(kNotSaved, error));
  const auto unpacked = unpack_archive(archive, work.path, step.cancel);
  if (!unpacked && unpacked.error() != kDamaged) return unpacked;
  const fs::path made = work.path / name.substr(0, name.size() - std::string(".tar.gz").size());
  if (!unpacked || !is_file(made / "bin/node")) {
    return fail(plain("Could not unpack the download. Please try again.",
                      "no Node.js came out of " + name));
  }
  if (const auto wrong = exchange(made, step.data / "node")) {
    return fail(plain(kNotSaved, "could not move node into place: " + wrong.message()));
  }
  return {};
}

Result<void> link_node(const fs::path& data) {
  std::error_code error;
  fs::create_directories(data / "bin", error);
  for (const std::string name : {"node", "npm", "npx"}) {
    const fs::path fresh = data / "bin" / (".link-" + random_hex(4));
    if (!error) fs::create_symlink("../node/bin/" + name, fresh, error);
    if (!error) fs::rename(fresh, data / "bin" / name, error);
    if (error) return fail(plain(kNotSaved, "could not link " + name + ": " + error.message()));
  }
  return {};
}

Result<void> get_node(const Step& step) {
  step.tell("Downloading the render engine…", 0, 0);
  const std::string& base = step.from.node;
  const auto index = download_text({base + "/index.json"}, kListSize, step.cancel);
  if (!index) return fail(index.error());
  const auto releases = parse_json(*index);
  if (!releases) return fail(kNotReached);
  const std::string version = choose_node(*releases);
  if (version.empty()) return fail(kNoneFits);
  const std::string name = "node-" + version + "-" + kNodeSystem + ".tar.gz";
  const std::string folder = base + "/" + version + "/";
  const auto sums = download_text({folder + "SHASUMS256.txt"}, kListSize, step.cancel);
  if (!sums) return fail(sums.error());
  const auto sum = sum_for(*sums, name);
  if (!sum) return fail(kNoneFits);
  log("installing Node.js " + version + " (" + name + ") into " + step.data.string());
  const fs::path archive = step.data / "downloads" / name;
  const auto got = download(
      {folder + name}, archive, *sum,
      [&](double done) { step.tell("Downloading the render engine…", done * 0.9, done * 0.27); },
      step.cancel);
  if (!got) return got;
  step.say("Unpacking the render engine…", 0.276);
  const auto unpacked = unpack_node(step, archive);
  std::error_code ignored;
  if (unpacked || unpacked.error() == kDiskFull) fs::remove(archive, ignored);
  if (!unpacked) return unpacked;
  return link_node(step.data);
}

Result<void> get_engine(const Step& step) {
  Tools tools = discover();
  if (!tools.node || !tools.npm) {
    if (const auto got = get_node(step); !got) return got;
    tools = discover();
    if (!tools.node || !tools.npm) {
      return fail(plain("Could not set up the render engine. Please try again.",
                        "node is still not found after installing it"));
    }
  }
  const auto report = [&](double done, std::string_view sentence) {
    const auto end = sentence.find_last_not_of(".…");
    const double reached = 0.3 + 0.7 * done;
    step.tell(std::string(sentence.substr(0, end + 1)) + "…", reached, reached);
  };
  return engine::install(tools, report, step.cancel);
}

Result<void> get_model(const Step& step) {
  const fs::path target = step.data / "models/ggml-large-v3-turbo-q5_0.bin";
  log("downloading the whisper model into " + target.string());
  return download(
      {step.from.model}, target, step.from.model_hash,
      [&](double done) { step.tell("Downloading the caption tools…", done, done); }, step.cancel);
}

// The release that ".../releases/latest" leads to; empty when the address names none.
std::string tag_in(std::string_view address) {
  constexpr std::string_view mark = "/releases/tag/";
  const auto at = address.find(mark);
  if (at == std::string_view::npos) return {};
  const auto tag = address.substr(at + mark.size());
  const std::string name(tag.substr(0, tag.find_first_of("/?#")));
  return safe_name(name) ? name : std::string();
}

Result<void> get_ytdlp(const Step& step) {
  constexpr const char* sentence = "Downloading the link download tool…";
  step.tell(sentence, 0, 0);
  const std::string page = step.from.ytdlp + "/latest";
  const auto address = final_address({page}, step.cancel);
  if (!address) return fail(address.error());
  const std::string tag = tag_in(*address);
  if (tag.empty()) return fail(plain(kNotReached, "no release tag in " + *address));
  const std::string folder = step.from.ytdlp + "/download/" + tag + "/";
  const auto sums = download_text({folder + "SHA2-256SUMS"}, kListSize, step.cancel);
  if (!sums) return fail(sums.error());
  const auto sum = sum_for(*sums, kYtdlp);
  if (!sum) return fail(kNoneFits);
  log("installing yt-dlp " + tag + " into " + step.data.string());
  const fs::path target = step.data / "bin/yt-dlp";
  const auto got = download(
      {folder + kYtdlp}, target, *sum, [&](double done) { step.tell(sentence, done, done); },
      step.cancel);
  if (!got) return got;
  std::error_code error;
  fs::permissions(target, fs::perms(0755), error);
  if (error) return fail(plain(kNotSaved, error));
  return {};
}

struct Tool {
  std::string_view id;
  int weight;  // its part of the job's progress
  Result<void> (*get)(const Step& step);
};
constexpr Tool kTools[] = {
    {"engine", 4, get_engine}, {"captions", 3, get_model}, {"links", 1, get_ytdlp}};

const Tool& tool_of(const Missing& entry) {
  return *std::ranges::find(kTools, entry.id, &Tool::id);
}

// Hundreds of megabytes that a killed setup left behind.
void clear_leftovers(const fs::path& data) {
  for (const auto& path : entries(data)) {
    const std::string name = path.filename().string();
    if (!name.starts_with(".node-new-") && !name.starts_with(".old-")) continue;
    std::error_code ignored;
    fs::remove_all(path, ignored);
  }
}

Result<Json> install(const Report& report, const Cancel& cancel) {
  const fs::path data = discover().data_dir;
  const auto all = missing(discover());
  clear_leftovers(data);
  int total = 0, done = 0;
  for (const auto& entry : all) total += entry.installable ? tool_of(entry).weight : 0;
  if (total == 0 && !all.empty()) return fail(all.front().message);
  Json installed = Json::array();
  for (const auto& entry : all) {
    if (!entry.installable) continue;
    const Tool& tool = tool_of(entry);
    const double from = static_cast<double>(done) / total;
    done += tool.weight;
    const Step step{data, sources(), {report, from, static_cast<double>(done) / total}, cancel};
    if (const auto got = tool.get(step); !got) return fail(got.error());
    installed.push_back(entry.id);
  }
  report(1, "Done.");
  return Json{{"installed", installed}, {"missing", missing(discover())}};
}

}  // namespace
}  // namespace ovr::setup

namespace ovr {

Result<Json> app_setup_missing(App& app, const Json&) {
  return app.jobs.start("setup", "", [](const Ctx& ctx) -> Result<Json> {
    return setup::install(ctx.report(), ctx.cancel);
  });
}

}  // namespace ovr
