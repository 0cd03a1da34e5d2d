#include "ovr-media/cache_files.h"

#include <algorithm>
#include <optional>
#include <string>

#include "ovr-media/alpha.h"
#include "ovr-media/cutout/names.h"
#include "ovr-media/denoise.h"
#include "ovr-media/prepared.h"
#include "ovr-media/reverse.h"

namespace ovr::cache {
namespace {

bool is_tag(std::string_view part) { return parse_tag(part).has_value(); }
bool is_span(std::string_view part) { return reverse::span_in(part).has_value(); }

bool is_video_cutout(std::string_view part) {
  return cutout::parse_copy("cut-" + std::string(part) + ".mov").has_value();
}
bool is_picture_cutout(std::string_view part) {
  return cutout::parse_copy("cut-" + std::string(part) + ".png").has_value();
}

const std::vector<Kind>& kinds() {
  static const std::vector<Kind> rows = {
      {.name = "meta.json"},
      {.name = "fingerprint.txt"},
      // For the preview.
      {.name = alpha::kProxy, .served = {"proxy", "proxy-hq"}, .travels = true},
      {.name = "proxy-1920.mp4", .served = {"proxy-hq"}, .travels = true, .cleared = true},
      {.name = "proxy.mp4", .served = {"proxy", "proxy-hq"}, .travels = true},
      {.name = "audio.m4a", .served = {"proxy", "proxy-hq"}, .travels = true},
      {.name = "upright.png", .served = {"proxy", "proxy-hq"}, .travels = true},
      {.name = "upright.jpg", .served = {"proxy", "proxy-hq"}, .travels = true},
      {.name = "thumbs.jpg", .served = {"thumbs"}, .travels = true},
      {.name = "thumbs.json", .served = {"thumbsMeta"}, .travels = true},
      {.name = "wave.json", .served = {"wave"}, .travels = true},
      {.name = "speech.json", .served = {"speech"}, .travels = true},
      {.name = "sound.wav", .served = {"sound"}, .travels = true},
      {.name = "sound-*.wav", .valid = denoise::is_level, .served = {"sound-*"}},
      {.name = "clean-*.mp4", .valid = is_tag, .served = {"clean-*"}},
      {.name = "rev-*.mp4", .valid = is_span, .served = {"rev-*", "rev-*.mp4"}, .travels = true},
      {.name = "rev-*.m4a", .valid = is_span, .served = {"rev-*", "rev-*.m4a"}, .travels = true},
      {.name = "cut-*.mov", .valid = is_video_cutout, .served = {"cut-*.mov"}, .travels = true},
      {.name = "cut-*.png", .valid = is_picture_cutout, .served = {"cut-*.png"}, .travels = true},
      // For films.
      {.name = "master-*.mp4", .cleared = true},
      {.name = "master.m4a", .cleared = true},
      {.name = "rev-*.master.mp4"},
      {.name = "rev-*.master.m4a"},
      {.name = "cut-*.master.mov"},
      {.name = "cut-*.master.png"},
      {.name = "matte-*", .valid = cutout::is_kind},  // a folder
      // The sound that speech was read from.
      {.name = "audio.wav", .cleared = true, .folder = "transcribe"},
  };
  return rows;
}

// What stands for the "*" of a pattern; nothing when the text is another one.
std::optional<std::string_view> part_in(std::string_view pattern, std::string_view text) {
  const auto star = pattern.find('*');
  if (star == std::string_view::npos) {
    return pattern == text ? std::optional(std::string_view()) : std::nullopt;
  }
  const std::string_view begin = pattern.substr(0, star), end = pattern.substr(star + 1);
  if (text.size() <= begin.size() + end.size() || !text.starts_with(begin) ||
      !text.ends_with(end)) {
    return std::nullopt;
  }
  return text.substr(begin.size(), text.size() - begin.size() - end.size());
}

std::optional<std::string_view> match(const Kind& kind, std::string_view pattern,
                                      std::string_view text) {
  const auto part = part_in(pattern, text);
  if (part && kind.valid && !kind.valid(*part)) return std::nullopt;
  return part;
}

}  // namespace

const Kind* kind_of(std::string_view folder, std::string_view name) {
  const auto found = std::ranges::find_if(kinds(), [&](const Kind& kind) {
    return (kind.folder.empty() || kind.folder == folder) && match(kind, kind.name, name);
  });
  return found == kinds().end() ? nullptr : &*found;
}

std::vector<std::string> files_for(std::string_view served) {
  std::vector<std::string> files;
  for (const Kind& kind : kinds()) {
    for (const std::string_view pattern : kind.served) {
      const auto part = match(kind, pattern, served);
      if (!part) continue;
      std::string file(kind.name);
      if (const auto star = file.find('*'); star != std::string::npos) file.replace(star, 1, *part);
      files.push_back(std::move(file));
    }
  }
  return files;
}

}  // namespace ovr::cache
