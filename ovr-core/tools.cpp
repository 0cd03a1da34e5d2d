#include "ovr-core/tools.h"

#include <sys/stat.h>

#include <algorithm>
#include <charconv>
#include <map>
#include <mutex>

#include "ovr-core/environment.h"
#include "ovr-core/files.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "platform/process.h"

namespace ovr {
namespace fs = std::filesystem;
namespace {

bool is_program(const fs::path& path) {
  struct stat info {};
  return ::stat(path.c_str(), &info) == 0 && S_ISREG(info.st_mode) && (info.st_mode & 0111);
}

std::optional<fs::path> find_node(const std::vector<fs::path>& folders) {
  for (const auto& places : {folders, nvm_folders()}) {
    for (const auto& folder : places) {
      const auto node = folder / "node";
      if (is_program(node) && node_ok(node)) return node;
    }
  }
  return std::nullopt;
}

std::optional<fs::path> find_whisper_model(const fs::path& data_dir) {
  if (const auto named = env("OVR_WHISPER_MODEL"); named && is_file(*named)) return *named;
  if (const auto settings = read_json(data_dir / "settings.json")) {
    const auto named = s(*settings, "whisperModel");
    if (!named.empty() && is_file(named)) return named;
  }
  std::vector<std::pair<int, std::string>> models;  // equal ranks by name: folder order is random
  for (const auto& entry : entries(data_dir / "models")) {
    const std::string name = entry.filename().string();
    if (!name.starts_with("ggml-") || !name.ends_with(".bin")) continue;
    const bool turbo = name.find("large-v3-turbo") != std::string::npos;
    const bool large = name.find("large") != std::string::npos;
    models.emplace_back(turbo ? 0 : large ? 1 : 2, name);
  }
  if (models.empty()) return std::nullopt;
  return data_dir / "models" / std::ranges::min(models).second;
}

}  // namespace

fs::path home() { return env("HOME").value_or("/"); }

std::optional<fs::path> resources_dir() {
  const auto folder = platform::own_path().parent_path().parent_path() / "Resources";
  std::error_code ignored;
  if (!fs::is_directory(folder, ignored)) return std::nullopt;
  return folder;
}

std::optional<fs::path> find(const std::vector<std::string>& names,
                             const std::vector<fs::path>& folders) {
  for (const auto& folder : folders) {
    for (const auto& name : names) {
      if (is_program(folder / name)) return folder / name;
    }
  }
  return std::nullopt;
}

std::vector<fs::path> tool_folders(const fs::path& data_dir) {
  std::vector<fs::path> folders;
  if (const auto own = env("OVR_TOOLS_DIR")) folders.push_back(*own);
  if (const auto resources = resources_dir()) folders.push_back(*resources / "bin");
  folders.push_back(data_dir / "bin");
  folders.push_back("/opt/homebrew/bin");
  folders.push_back("/usr/local/bin");
  folders.push_back(home() / ".local/bin");
  folders.push_back("/usr/bin");
  return folders;
}

std::vector<fs::path> nvm_folders() {
  std::vector<std::pair<std::optional<Version>, fs::path>> found;
  for (const auto& folder : entries(home() / ".nvm/versions/node")) {
    found.emplace_back(parse_version(folder.filename().string()), folder / "bin");
  }
  std::ranges::stable_sort(found, std::greater{}, [](const auto& one) { return one.first; });
  std::vector<fs::path> folders;
  for (auto& one : found) folders.push_back(std::move(one.second));
  return folders;
}

std::optional<Version> parse_version(std::string_view text) {
  text = trim(text);
  while (text.starts_with('v')) text.remove_prefix(1);
  Version version{};
  for (std::size_t i = 0; i < version.size(); ++i) {
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), version[i]);
    if (error != std::errc()) {
      version[i] = 0;
      if (i == 0) return std::nullopt;
    }
    const auto dot = text.find('.');
    if (dot == std::string_view::npos) break;
    text.remove_prefix(dot + 1);
  }
  return version;
}

// The verdict on a program is remembered by its file, size and time: the start page waits for it.
bool node_ok(const fs::path& node) {
  struct stat info {};
  if (::stat(node.c_str(), &info) != 0) return false;
  const auto key = std::tuple(node.string(), info.st_dev, info.st_ino, info.st_size,
                              info.st_mtim.tv_sec, info.st_mtim.tv_nsec);
  static std::mutex mutex;
  static std::map<std::remove_const_t<decltype(key)>, bool> known;
  {
    std::lock_guard lock(mutex);
    if (const auto found = known.find(key); found != known.end()) return found->second;
  }
  const auto answer = quick(Command{.program = node.string(), .args = {"-v"}});
  if (!answer) return false;  // asked again: the start may have failed for the moment only
  const auto version = parse_version(*answer);
  const bool ok = version && ((*version)[0] > 22 || ((*version)[0] == 22 && (*version)[1] >= 19));
  std::lock_guard lock(mutex);
  return known[key] = ok;
}

Tools discover() {
  Tools tools;
  const auto support = env("OVR_APP_SUPPORT");
  tools.data_dir = support ? fs::path(*support) : home() / "Library/Application Support/Ovrel";
  const auto folders = tool_folders(tools.data_dir);
  tools.node = find_node(folders);
  if (tools.node) {
    const auto npm = tools.node->parent_path() / "npm";
    std::error_code ignored;
    if (fs::exists(npm, ignored)) tools.npm = npm;
  }
  tools.engine_dir = tools.data_dir / "engine";
  if (const auto resources = resources_dir()) {
    std::error_code ignored;
    if (fs::is_directory(*resources / "engine/node_modules/hyperframes", ignored)) {
      tools.engine_dir = *resources / "engine";
    }
  }
  tools.ffmpeg = find({"ffmpeg"}, folders);
  tools.ffprobe = find({"ffprobe"}, folders);
  tools.whisper = find({"whisper-cli", "whisper-cpp"}, folders);
  tools.whisper_model = find_whisper_model(tools.data_dir);
  tools.ytdlp = find({"yt-dlp"}, folders);
  tools.matte = find({"ovr-matte"}, folders);
  const auto projects = env("OVR_PROJECTS_DIR");
  tools.projects_dir = projects ? fs::path(*projects) : home() / "Movies/Ovrel/Projects";
  return tools;
}

std::string Tools::child_path() const {
  std::vector<std::string> folders;
  const auto add = [&](const std::string& folder) {
    if (std::ranges::find(folders, folder) == folders.end()) folders.push_back(folder);
  };
  for (const auto* tool : {&node, &ffmpeg, &ffprobe, &whisper, &ytdlp}) {
    if (*tool) add(to_utf8((*tool)->parent_path().string()));
  }
  for (const char* folder :
       {"/opt/homebrew/bin", "/usr/local/bin", "/usr/bin", "/bin", "/usr/sbin", "/sbin"}) {
    add(folder);
  }
  std::string path;
  for (const auto& folder : folders) path += (path.empty() ? "" : ":") + folder;
  return path;
}

Command Tools::command(const fs::path& program) const {
  Command command{.program = program.string()};
  command.env = {{"PATH", child_path()},
                 {"HYPERFRAMES_NO_TELEMETRY", "1"},
                 {"DO_NOT_TRACK", "1"},
                 {"HYPERFRAMES_NO_UPDATE_CHECK", "1"},
                 {"HYPERFRAMES_NO_AUTO_INSTALL", "1"}};
  // Without it the renderer fetches and compiles a recogniser of its own.
  if (whisper) command.env.emplace_back("HYPERFRAMES_WHISPER_PATH", whisper->string());
  return command;
}

Result<Command> Tools::hyperframes() const {
  const auto script = engine_dir / "node_modules/hyperframes/bin/hyperframes.mjs";
  if (!node || !is_file(script)) {
    return fail("The render engine is missing. Go to Home and press Download.");
  }
  return command(*node).arg(script.string());
}

}  // namespace ovr
