#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>

#include "ovr-core/names.h"
#include "ovr-media/denoise.h"
#include "ovr-media/make_file.h"
#include "ovr-media/prepared.h"

namespace ovr {
namespace fs = std::filesystem;
namespace {

// Tens of percent; halves go away from zero.
int percent_of(std::optional<double> strength) {
  if (!strength || !std::isfinite(*strength)) return 100;
  return static_cast<int>(std::round(std::clamp(*strength, 0.0, 1.0) * 10)) * 10;
}

std::string sound_extension(const Media& media) {
  if (media.kind == "audio") return "m4a";
  const std::string extension = extension_of(media.path);
  return extension == "mp4" || extension == "m4v" || extension == "mov" ? extension : "mkv";
}

}  // namespace

std::string Tag::text() const {
  std::string text = level.value_or("");
  if (look) text += (text.empty() ? "lut-" : ".lut-") + *look + "-" + std::to_string(percent);
  return text;
}

std::optional<Tag> prepared_tag(std::string_view level, std::string_view look,
                                std::optional<double> strength) {
  Tag tag;
  if (denoise::is_level(level)) tag.level = level;
  tag.percent = percent_of(strength);
  if (look_id_ok(look) && tag.percent > 0) tag.look = look;
  if (!tag.level && !tag.look) return std::nullopt;
  return tag;
}

std::optional<Tag> parse_tag(std::string_view text) {
  Tag tag;
  const auto dot = text.find('.');
  if (const auto first = text.substr(0, dot); denoise::is_level(first)) {
    tag.level = first;
    if (dot == std::string_view::npos) return tag;
    text.remove_prefix(dot + 1);
  }
  const auto dash = text.rfind('-');
  if (!text.starts_with("lut-") || dash < 4 || dash == std::string_view::npos) return std::nullopt;
  const auto id = text.substr(4, dash - 4), percent = text.substr(dash + 1);
  const auto [end, error] =
      std::from_chars(percent.data(), percent.data() + percent.size(), tag.percent);
  if (error != std::errc() || end != percent.data() + percent.size() || percent.front() == '0' ||
      tag.percent < 10 || tag.percent > 100 || tag.percent % 10 != 0 || !look_id_ok(id)) {
    return std::nullopt;
  }
  tag.look = id;
  return tag;
}

bool prepared_possible(const Media& media, const Tag& tag) {
  if (tag.look) return media.kind == "video" || media.kind == "image";
  return (media.kind == "video" || media.kind == "audio") && media.has_audio;
}

fs::path prepared_path(const ProjectDir& project, const Media& media, const Tag& tag) {
  const std::string extension = media.kind == "image"               ? "png"
                                : media.kind == "video" && tag.look ? "mp4"
                                                                    : sound_extension(media);
  return project.clean_dir() / (media.id + "." + tag.text() + "." + extension);
}

fs::path prepared_preview_path(const ProjectDir& project, const Media& media, const Tag& tag) {
  if (media.kind != "video") return prepared_path(project, media, tag);
  return project.in_cache(media.id, "clean-" + tag.text() + ".mp4");
}

bool served_name(std::string_view media_id, std::string_view file) {
  static constexpr std::array<std::string_view, 6> extensions = {"mp4", "m4v", "mov",
                                                                 "mkv", "m4a", "png"};
  if (!file.starts_with(media_id) || file.substr(media_id.size(), 1) != ".") return false;
  file.remove_prefix(media_id.size() + 1);
  const auto dot = file.rfind('.');
  return dot != std::string_view::npos &&
         std::ranges::find(extensions, file.substr(dot + 1)) != extensions.end() &&
         parse_tag(file.substr(0, dot)).has_value();
}

namespace {

// The copy whose sound one with a look takes over, if any.
std::optional<Tag> sound_of(const Media& media, const Tag& tag) {
  if (!tag.look || !tag.level || media.kind != "video" || !media.has_audio) return std::nullopt;
  return Tag{.level = tag.level};
}

bool copy_ready(const ProjectDir& project, const Media& media, const Tag& tag) {
  const fs::path copy = prepared_path(project, media, tag);
  std::vector<fs::path> made_from{media.path};
  if (tag.look) made_from.push_back(project.in_luts(*tag.look));
  if (const auto sound = sound_of(media, tag)) {
    made_from.push_back(prepared_path(project, media, *sound));
  }
  return is_fresh(copy, made_from);
}

}  // namespace

std::vector<fs::path> preview_made_from(const ProjectDir& project, const Media& media,
                                        const Tag& tag) {
  std::vector<fs::path> files{project.in_cache(media.id, "proxy.mp4")};
  if (!tag.look) files.push_back(prepared_path(project, media, tag));
  if (tag.look) files.push_back(project.in_luts(*tag.look));
  if (const auto sound = sound_of(media, tag)) {
    files.push_back(prepared_path(project, media, *sound));
  }
  return files;
}

bool prepared_preview_ready(const ProjectDir& project, const Media& media, const Tag& tag) {
  const bool own =
      media.kind == "video" && exists_nonempty(project.in_cache(media.id, "proxy.mp4"));
  if (!own) return copy_ready(project, media, tag);
  if (!tag.look && !copy_ready(project, media, tag)) return false;
  if (const auto sound = sound_of(media, tag); sound && !copy_ready(project, media, *sound)) {
    return false;
  }
  return is_fresh(prepared_preview_path(project, media, tag),
                  preview_made_from(project, media, tag));
}

bool prepared_ready(const ProjectDir& project, const Media& media, const Tag& tag) {
  return copy_ready(project, media, tag) && prepared_preview_ready(project, media, tag);
}

}  // namespace ovr
