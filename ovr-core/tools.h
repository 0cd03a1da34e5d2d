#pragma once
#include <array>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "ovr-core/proc.h"
#include "ovr-core/result.h"

namespace ovr {

using Version = std::array<std::uint32_t, 3>;

// Where the program's folders are and which outside programs it found.
struct Tools {
  std::filesystem::path data_dir, engine_dir, projects_dir;
  std::optional<std::filesystem::path> ffmpeg, ffprobe, node, npm, whisper, whisper_model, ytdlp,
      matte;

  // A command whose search path leads to the found tools and which keeps the renderer quiet.
  Command command(const std::filesystem::path& program) const;
  std::string child_path() const;
  // Where Node.js keeps compiled modules; without it, it compiles hundreds at each start.
  std::filesystem::path node_cache() const { return data_dir / "node-cache"; }
  // The renderer's command line; callers append its sub-command.
  Result<Command> hyperframes() const;
};

Tools discover();

std::filesystem::path home();
std::optional<std::filesystem::path> resources_dir();  // of the app folder; none outside one
std::optional<std::filesystem::path> find(const std::vector<std::string>& names,
                                          const std::vector<std::filesystem::path>& folders);
// The folders that are searched for tools, in order.
std::vector<std::filesystem::path> tool_folders(const std::filesystem::path& data_dir);
// The program folders of every Node.js that nvm installed, newest first.
std::vector<std::filesystem::path> nvm_folders();
std::optional<Version> parse_version(std::string_view text);
bool node_ok(const std::filesystem::path& node);  // 22.19 or newer

}  // namespace ovr
