#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "ovr-core/json.h"
#include "ovr-core/result.h"

namespace ovr::render {

// What an export makes.
struct Options {
  std::string quality = "standard";    // draft, standard or high
  std::string resolution = "1080p";    // 720p, 4k; everything else keeps the frame's own size
  std::uint32_t fps = 0;               // 0: the project's own
  std::string out_path;                // empty: a new file in the project's exports
  std::string format = "mp4";          // or mp3
  std::string audio_quality = "good";  // of an MP3: best, good or small
  std::string sequence;                // empty: the main timeline
  std::string range;                   // "all": the whole length, also when a part is marked
  bool replace = true;                 // whether a file at out_path may be replaced

  bool sound_only() const;
  bool whole_video() const;
  bool in_4k() const;
  std::uint32_t rate() const;  // the same as `fps`, as far as films of projects can have it
  bool replaces() const;       // an earlier export at out_path
  // A sentence for each choice that does not exist, with what is made instead.
  std::vector<std::string> unknown_choices() const;
};

// None when the value does not fit.
std::optional<Options> read_options(const Json& value);
Result<void> check(const Options& options);
Result<int> mp3_kbps(std::string_view audio_quality);

struct Saved {
  std::string path;
  std::uintmax_t size = 0;
  double duration = 0;
};
void to_json(Json& json, const Saved& saved);

// The first of "name", "name 2", "name 3" … that is free.
std::filesystem::path free_path(const std::filesystem::path& wanted);

// The file that an export writes, under the final name.
std::filesystem::path out_path_for(const Options& options, const std::filesystem::path& project,
                                   std::string_view name);
std::filesystem::path default_out_path(const std::filesystem::path& project, std::string_view name,
                                       std::string_view extension);

// Refuses to write over the files that a film is made from, and into the folders that hold them.
Result<void> may_write(const std::filesystem::path& path,
                       const std::vector<std::filesystem::path>& used);

// Refuses to replace a file that can not be an earlier export, such as a document.
Result<void> may_replace(const std::filesystem::path& path);
// The same for the film's place, and for the name that the person chose, which may lack its ending.
Result<void> may_replace(const Options& options, const std::filesystem::path& target);

}  // namespace ovr::render
