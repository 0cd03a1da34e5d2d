#include "app/assistants/providers.h"

#include <algorithm>
#include <array>

#define TOML_EXCEPTIONS 0
#include <toml++/toml.h>

#include "app/settings/settings.h"
#include "ovr-core/environment.h"
#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/result.h"
#include "platform/process.h"

namespace fs = std::filesystem;

namespace ovr::assistants {
namespace {

// Picks the entries out of {mcpServers: {ovrel: {command}}, projects: {folder: {mcpServers}}} while
// it is read: Claude Code also keeps servers for single folders, and beside them all that was asked
// there.
class Servers : public nlohmann::json_sax<Json> {
 public:
  std::vector<Entry> found;

  bool null() override { return true; }
  bool boolean(bool) override { return true; }
  bool number_integer(number_integer_t) override { return true; }
  bool number_unsigned(number_unsigned_t) override { return true; }
  bool number_float(number_float_t, const string_t&) override { return true; }
  bool binary(binary_t&) override { return true; }
  bool string(string_t& text) override {
    if (const auto in = entry(1); in && keys_[depth_ - 1] == "command") found.back().command = text;
    return true;
  }
  bool key(string_t& name) override {
    if (depth_ > keys_.size()) return true;
    keys_[depth_ - 1] = name;
    if (const auto everywhere = entry(0)) found.push_back({"", *everywhere});
    return true;
  }
  bool start_object(std::size_t) override { return enter(); }
  bool end_object() override { return depth_-- > 0; }
  bool start_array(std::size_t) override { return enter(); }
  bool end_array() override { return depth_-- > 0; }
  bool parse_error(std::size_t, const std::string&, const nlohmann::detail::exception&) override {
    return false;
  }

 private:
  bool enter() {
    if (depth_++ < keys_.size()) keys_[depth_ - 1].clear();
    return true;
  }
  // Whether the place is `below` levels inside an entry of this program, and if so, whether that
  // entry counts in every folder.
  std::optional<bool> entry(std::size_t below) const {
    const std::size_t at = depth_ - below;
    if (at == 2 && keys_[0] == "mcpServers" && keys_[1] == kServer) return true;
    if (at == 4 && keys_[0] == "projects" && keys_[2] == "mcpServers" && keys_[3] == kServer) {
      return false;
    }
    return std::nullopt;
  }

  std::size_t depth_ = 0;
  std::array<std::string, 5> keys_;  // the names that lead to the place, outermost first
};

std::vector<Entry> json_entries(const fs::path& file) {
  const auto text = read_file(file).text;
  Servers servers;
  if (!text || !read_json_parts(*text, servers)) return {};
  return servers.found;
}

std::vector<Entry> toml_entries(const fs::path& file) {
  const auto text = read_file(file).text;
  if (!text) return {};
  const toml::parse_result settings = toml::parse(*text);
  if (!settings) return {};
  const auto entry = settings["mcp_servers"][kServer];
  if (!entry) return {};
  return {{entry["command"].value_or(std::string()), true}};
}

fs::path config_home(const fs::path& home) {
  const auto named = env_set("XDG_CONFIG_HOME");
  return named && fs::path(*named).is_absolute() ? fs::path(*named) : home / ".config";
}

bool is_folder(const fs::path& path) {
  std::error_code ignored;
  return fs::is_directory(path, ignored);
}

bool installed(const Provider& provider) {
  return (!provider.command.empty() && find_cmd(provider.command)) ||
         (!provider.folder.empty() && is_folder(provider.folder));
}

}  // namespace

std::vector<Provider> providers() {
  const fs::path home = ovr::home();
  const fs::path desktop = config_home(home) / "Claude";
  return {
      {"claude-code", "claude", "Claude Code", "claude", {}, home / ".claude.json", json_entries},
      {"claude-desktop", "claude", "Claude Desktop", "", desktop,
       desktop / "claude_desktop_config.json", json_entries},
      {"codex", "codex", "Codex", "codex", home / ".codex", home / ".codex/config.toml",
       toml_entries},
      {"antigravity", "antigravity", "Antigravity", "antigravity", home / ".gemini/antigravity",
       home / ".gemini/config/mcp_config.json", json_entries},
  };
}

std::optional<fs::path> find_cmd(std::string_view name) {
  const fs::path home = ovr::home();
  std::vector<fs::path> folders = {
      home / ".local/bin",
      home / ("." + std::string(name)) / "local",
      "/home/linuxbrew/.linuxbrew/bin",
      "/usr/local/bin",
      "/usr/bin",
      home / ".npm-global/bin",
      home / ".bun/bin",
      home / ".volta/bin",
  };
  std::ranges::copy(nvm_folders(), std::back_inserter(folders));
  for (const auto& folder : folders) {
    if (is_file(folder / name)) return folder / name;
  }
  return std::nullopt;
}

bool lists_us(const Provider& provider) {
  return std::ranges::any_of(provider.entries(provider.file), [](const Entry& entry) {
    return !entry.command.starts_with('/') || is_file(entry.command);
  });
}

bool starts(const Provider& provider, const fs::path& exe) {
  return std::ranges::any_of(provider.entries(provider.file), [&](const Entry& entry) {
    return entry.everywhere && fs::path(entry.command) == exe;
  });
}

fs::path cli_link() { return home() / ".local/bin" / kServer; }

bool cli_installed() {
  std::error_code error;
  return fs::read_symlink(cli_link(), error) == platform::own_path() && !error;
}

Result<Json> agent_status(App& app, const Json&) {
  const Json group = settings::get_key(app.settings_file(), "agent");
  Json families = Json::object();
  Json answer = {{"enabled", flag(group, "enabled")}, {"cliInstalled", cli_installed()}};
  for (const auto& provider : providers()) {
    const bool found = installed(provider), connected = lists_us(provider);
    Json& family = families[std::string(provider.family)];
    family["found"] = flag(family, "found") || found;
    family["connected"] = flag(family, "connected") || connected;
    if (provider.target == "claude-code") answer["claudeCodeFound"] = found;
    if (provider.target == "claude-code") answer["claudeCodeConnected"] = connected;
    if (provider.target == "claude-desktop") answer["claudeDesktopConnected"] = connected;
  }
  const std::string chosen = s(group, "provider");
  answer["provider"] = families.contains(chosen) ? chosen : "claude";
  answer["providers"] = std::move(families);
  return answer;
}

}  // namespace ovr::assistants
