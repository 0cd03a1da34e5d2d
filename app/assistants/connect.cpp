#include "app/assistants/connect.h"

#include <algorithm>
#include <vector>

#include "app/assistants/providers.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "platform/process.h"

namespace fs = std::filesystem;

namespace ovr::assistants {
namespace {

constexpr double kPatience = 60;  // seconds for an assistant's command line

constexpr const char* kTip =
    "To edit like your Za-Rerezav videos, ask: 'Use my Za-Rerezav references in Ovrel.'";

// How one assistant takes an entry.
struct Way {
  std::string_view target;
  std::string_view note;     // for the person
  std::string_view absent;   // the same while its command line is missing; empty: the same note
  std::string_view refusal;  // when it should be run and cannot
  std::string_view scope;    // options of its `mcp add`, so that it counts in every folder
  std::string (*block)(const fs::path& exe);
};

std::string json_block(const fs::path& exe) {
  const Json entry = {{"command", to_utf8(exe.string())}, {"args", {"mcp"}}};
  return to_text(Json{{"mcpServers", {{kServer, entry}}}}, 2);
}

std::string toml_text(std::string_view text) {
  constexpr std::string_view hex = "0123456789ABCDEF";
  std::string quoted = "\"";
  for (const char c : text) {
    if (c == '"' || c == '\\') {
      quoted += std::string("\\") + c;
    } else if (c == '\t') {
      quoted += "\\t";
    } else if (c == '\n') {
      quoted += "\\n";
    } else if (static_cast<unsigned char>(c) < 0x20) {
      quoted += std::string("\\u00") + hex[c >> 4] + hex[c & 15];
    } else {
      quoted += c;
    }
  }
  return quoted + "\"";
}

std::string toml_block(const fs::path& exe) {
  return "[mcp_servers." + std::string(kServer) +
         "]\ncommand = " + toml_text(to_utf8(exe.string())) + "\nargs = [\"mcp\"]\n";
}

constexpr Way kWays[] = {
    {"claude-code",
     "Run this command in a terminal, or press Run it to let Ovrel do that.",
     {},
     "Claude Code was not found on this computer. Install it first, or copy the command and run it "
     "yourself.",
     "--scope user",
     nullptr},
    {"claude-desktop",
     "Add this to the file (merge it with what is there), then quit and reopen Claude Desktop.",
     {},
     {},
     {},
     json_block},
    {"codex",
     "ChatGPT connects through Codex: its command line and its editor extension share this "
     "setting. The ChatGPT app itself cannot start programs on this computer.",
     "The Codex command line was not found. Install Codex, or paste the block into the file. "
     "ChatGPT connects through Codex; the ChatGPT app itself cannot start programs on this "
     "computer.",
     "Codex was not found on this computer. Install it first, or paste the block into the file.",
     {},
     toml_block},
    {"antigravity",
     "Add this to the file (merge it into \"mcpServers\" if the file already has servers), or in "
     "Antigravity open the agent panel menu, Manage MCP servers, View raw config, and paste it "
     "there. Then reload the servers.",
     {},
     "Antigravity has no command to add a server. Paste the block into its settings file.",
     {},
     json_block},
};

// The arguments of an assistant's command line: mcp add|remove [--scope user] ovrel [-- <file> mcp]
std::vector<std::string> arguments(const Way& way, const char* verb, const fs::path* exe) {
  std::vector<std::string> words = {"mcp", verb};
  if (!way.scope.empty()) {
    for (const auto word : split(way.scope, ' ')) words.emplace_back(word);
  }
  words.emplace_back(kServer);
  if (exe) words.insert(words.end(), {"--", exe->string(), "mcp"});
  return words;
}

std::string shell_line(const Way& way, const std::string& program, const fs::path& exe) {
  std::string line = program;
  for (const auto& word : arguments(way, "add", &exe)) line += " " + sh(word);
  return line;
}

struct Ended {
  bool well = false;
  std::string text;  // what it said, in lower case
};

Result<Ended> ask(const App& app, const Provider& provider, const fs::path& cli,
                  std::vector<std::string> args) {
  const std::string name(provider.name);
  Command command{.program = cli.string(), .args = std::move(args), .limit = kPatience};
  // Some of them are scripts for Node.js, which lies beside them or where this program found it.
  command.env = {{"PATH", cli.parent_path().string() +
                              ":/home/linuxbrew/.linuxbrew/bin:/usr/local/bin:/usr/bin:/bin:"
                              "/usr/sbin:/sbin:" +
                              app.tools().child_path()}};
  const auto output = run(command, Cancel());
  if (!output && output.error() == kNotStarted) return fail("Could not start " + name + ".");
  if (!output) return fail(name + " could not add Ovrel. Copy the command and run it yourself.");
  const std::string said(trim(output->out + output->err));
  log(name + " mcp " + command.args[1] + ": " + to_utf8(said));
  return Ended{output->code == 0, lower_ascii(said)};
}

Result<void> add(const App& app, const Way& way, const Provider& provider, const fs::path& cli,
                 const fs::path& exe) {
  log("running " + cli.string() + " mcp add " + kServer + " -- " + exe.string() + " mcp");
  const auto once = ask(app, provider, cli, arguments(way, "add", &exe));
  if (!once) return fail(once.error());
  if (once->well) return {};
  if (once->text.contains("already")) {
    if (starts(provider, exe)) return {};
    // It lists a copy that has moved, and keeps it until somebody takes it away.
    const auto removed = ask(app, provider, cli, arguments(way, "remove", nullptr));
    if (!removed) return fail(removed.error());
    const auto again = ask(app, provider, cli, arguments(way, "add", &exe));
    if (!again) return fail(again.error());
    if (again->well) return {};
  }
  return fail(std::string(provider.name) +
              " could not add Ovrel. Copy the command and run it yourself.");
}

// A link that this program made, from whichever folder it ran.
bool is_ours(const fs::path& target, const fs::path& exe) {
  return target == exe || target.string().ends_with("/Ovrel/bin/ovrel");
}

}  // namespace

std::string sh(std::string_view text) {
  const auto plain = [](char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') ||
           std::string_view("@%+-./:_").contains(c);
  };
  if (!text.empty() && std::ranges::all_of(text, plain)) return std::string(text);
  std::string quoted = "'";
  for (const char c : text) quoted += c == '\'' ? std::string("'\\''") : std::string(1, c);
  return quoted + "'";
}

Result<void> install_cli(const fs::path& link, const fs::path& exe) {
  std::error_code error;
  fs::create_directories(link.parent_path(), error);
  if (error) return fail(plain("Could not make the folder for the command.", error));
  if (fs::exists(fs::symlink_status(link, error))) {
    const fs::path target = fs::read_symlink(link, error);
    if (error || !is_ours(target, exe)) {
      return fail("Another program named ovrel is already there, so it was left alone.");
    }
    fs::remove(link, error);
  }
  fs::create_symlink(exe, link, error);
  if (error) return fail(plain("Could not add the command.", error));
  return {};
}

Result<Json> agent_connect(App& app, const Json& args) {
  const std::string target = s(args, "target");
  const fs::path exe = platform::own_path();
  if (target == "cli") {
    if (const auto done = install_cli(cli_link(), exe); !done) return fail(done.error());
    return Json{
        {"target", "cli"},
        {"file", cli_link().string()},
        {"ran", true},
        {"note",
         "The ovrel command is ready in a terminal (the folder ~/.local/bin must be in your "
         "PATH)."}};
  }
  const auto way = std::ranges::find(kWays, target, &Way::target);
  if (way == std::end(kWays)) {
    return fail(
        "Choose what to connect: claude-code, claude-desktop, codex or antigravity, or cli.");
  }
  const auto all = providers();
  const Provider& provider = *std::ranges::find(all, target, &Provider::target);
  // Antigravity has a program, but it takes no servers.
  const bool takes = target == "claude-code" || target == "codex";
  const auto cli = takes ? find_cmd(provider.command) : std::nullopt;

  Json answer = {{"target", target},
                 {"ran", false},
                 {"file", to_utf8(provider.file.string())},
                 {"zarerezav", kTip}};
  answer["note"] = takes && !cli && !way->absent.empty() ? way->absent : way->note;
  if (way->block) answer["block"] = way->block(exe);
  if (takes) {
    const std::string program = cli ? sh(cli->string()) : std::string(provider.command);
    answer["command"] = to_utf8(shell_line(*way, program, exe));
    if (target == "claude-code") answer["copy"] = answer["command"];
  }
  if (flag(args, "run") && !way->refusal.empty()) {
    if (!cli) return fail(std::string(way->refusal));
    if (const auto added = add(app, *way, provider, *cli, exe); !added) return fail(added.error());
    answer["ran"] = true;
  }
  return answer;
}

}  // namespace ovr::assistants
