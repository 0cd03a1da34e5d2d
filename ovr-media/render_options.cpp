#include "ovr-media/render_options.h"

#include <algorithm>
#include <array>

#include "ovr-core/environment.h"
#include "ovr-core/file_kinds.h"
#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/names.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"

namespace ovr::render {
namespace fs = std::filesystem;
namespace {

bool is_taken(const fs::path& path) {
  std::error_code ignored;
  return fs::exists(fs::symlink_status(path, ignored));
}

}  // namespace

fs::path free_path(const fs::path& wanted) {
  fs::path path = wanted;
  for (int n = 2; is_taken(path); ++n) {
    path = wanted.parent_path() /
           (wanted.stem().string() + " " + std::to_string(n) + wanted.extension().string());
  }
  return path;
}

bool Options::sound_only() const { return lower_ascii(trim(format)) == "mp3"; }
bool Options::whole_video() const { return lower_ascii(trim(range)) == "all"; }
std::uint32_t Options::rate() const { return std::min(fps, 120u); }

bool Options::in_4k() const {
  const std::string wanted = lower_ascii(resolution);
  return wanted == "4k" || wanted == "uhd" || wanted == "2160p";
}

bool Options::replaces() const { return replace && !trim(out_path).empty(); }

std::vector<std::string> Options::unknown_choices() const {
  std::vector<std::string> sentences;
  if (quality != "draft" && quality != "standard" && quality != "high") {
    sentences.push_back("There is no quality \"" + quality +
                        "\" (draft, standard, high): standard is used.");
  }
  const std::string size = lower_ascii(resolution);
  if (size != "720p" && size != "1080p" && !in_4k()) {
    sentences.push_back("There is no resolution \"" + resolution +
                        "\" (720p, 1080p, 4k): the size of the frame is used.");
  }
  return sentences;
}

std::optional<Options> read_options(const Json& value) {
  Options options;
  if (!value.is_object()) return std::nullopt;
  bool fits = true;
  const auto text = [&](std::string_view key, std::string& into, bool may_be_null = false) {
    const Json* found = member(value, key);
    if (!found || (may_be_null && found->is_null())) return;
    fits &= found->is_string();
    if (found->is_string()) into = found->get<std::string>();
  };
  text("quality", options.quality);
  text("resolution", options.resolution);
  text("outPath", options.out_path, true);
  text("format", options.format);
  text("audioQuality", options.audio_quality);
  text("sequence", options.sequence, true);
  text("range", options.range);
  if (const Json* fps = member(value, "fps")) {
    fits &= fps->is_number_unsigned() && fps->get<std::uint64_t>() <= UINT32_MAX;
    if (fits) options.fps = fps->get<std::uint32_t>();
  }
  if (const Json* replace = member(value, "replace")) {
    fits &= replace->is_boolean();
    if (fits) options.replace = replace->get<bool>();
  }
  if (!fits) return std::nullopt;
  options.sequence = trim(options.sequence);
  if (options.sequence == "main") options.sequence.clear();
  return options;
}

Result<int> mp3_kbps(std::string_view audio_quality) {
  const std::string quality = lower_ascii(trim(audio_quality));
  if (quality == "best") return 320;
  if (quality == "good" || quality.empty()) return 192;
  if (quality == "small") return 128;
  return fail("The sound quality must be best, good or small.");
}

Result<void> check(const Options& options) {
  const std::string format = lower_ascii(trim(options.format));
  if (!format.empty() && format != "mp4" && format != "mp3") {
    return fail("The export format must be MP4 or MP3.");
  }
  if (options.sound_only()) {
    if (const auto kbps = mp3_kbps(options.audio_quality); !kbps) return fail(kbps.error());
  }
  const auto id_letter = [](char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '-' ||
           c == '_';
  };
  if (options.sequence.size() > 64 || !std::ranges::all_of(options.sequence, id_letter)) {
    return fail("That sequence is not in the project.");
  }
  const std::string range = lower_ascii(trim(options.range));
  if (!range.empty() && range != "marked" && range != "all") {
    return fail("The range must be \"marked\" (the marked part) or \"all\" (the whole video).");
  }
  return {};
}

void to_json(Json& json, const Saved& saved) {
  json = {{"path", saved.path}, {"size", saved.size}, {"duration", saved.duration}};
}

fs::path default_out_path(const fs::path& project, std::string_view name,
                          std::string_view extension) {
  std::string base = as_file_name(name);
  if (base.empty()) base = "Video";
  base += " " + local_time("%Y-%m-%d %H.%M.%S") + "." + std::string(extension);
  return free_path(project / "exports" / base);
}

fs::path out_path_for(const Options& options, const fs::path& project, std::string_view name) {
  const bool sound = options.sound_only();
  const std::string given(trim(options.out_path));
  if (given.empty()) return default_out_path(project, name, sound ? "mp3" : "mp4");
  fs::path path = given;
  const std::string extension = extension_of(path), own = sound ? "mp3" : "mp4";
  const FileKind* kind = file_kind(extension);
  if (extension == (sound ? "mp4" : "mp3")) {
    path.replace_extension(own);
  } else if (sound ? extension != own : !kind || kind->kind != "video") {
    path += "." + own;
  }
  return options.replace ? path : free_path(path);
}

Result<void> may_write(const fs::path& path, const std::vector<fs::path>& used) {
  std::error_code error;
  const fs::path real = fs::weakly_canonical(path, error);
  for (const auto& file : used) {
    std::error_code ignored;
    const fs::path place = fs::weakly_canonical(file, ignored);  // also of a folder yet to be made
    if (fs::equivalent(path, file, ignored) || (!place.empty() && lies_in(real, place))) {
      return fail("The project uses this file. Choose another name.");
    }
  }
  return {};
}

Result<void> may_replace(const fs::path& path) {
  static constexpr std::array<std::string_view, 6> films = {"mp4", "m4v",  "mov",
                                                            "mkv", "webm", "mp3"};
  if (!is_taken(path) || std::ranges::find(films, extension_of(path)) != films.end()) return {};
  return fail("There is already another kind of file with this name. Choose another name.");
}

Result<void> may_replace(const Options& options, const fs::path& target) {
  if (options.replaces()) {
    if (auto may = may_replace(fs::path(trim(options.out_path))); !may) return may;
  }
  return may_replace(target);
}

}  // namespace ovr::render
