#include "ovr-core/file_kinds.h"

#include <algorithm>

namespace ovr {

std::span<const FileKind> file_kinds() {
  static constexpr FileKind kinds[] = {
      {"mp4", "video", "video/mp4"},
      {"m4v", "video", "video/mp4"},
      {"mov", "video", "video/quicktime"},
      {"webm", "video", "video/webm"},
      {"mkv", "video", "video/x-matroska"},
      {"avi", "video", "video/x-msvideo"},
      {"mts", "video", "video/mp2t"},
      {"m2ts", "video", "video/mp2t"},
      {.extension = "ts", .kind = "video", .type = "video/mp2t", .shared_ending = true},
      {"mpg", "video", "video/mpeg"},
      {"mpeg", "video", "video/mpeg"},
      {"vob", "video", "video/mpeg"},
      {"wmv", "video", "video/x-ms-wmv"},
      {"flv", "video", "video/x-flv"},
      {"3gp", "video", "video/3gpp"},
      {"ogv", "video", "video/ogg"},
      {"mxf", "video", "application/mxf"},
      {"dv", "video", "video/x-dv"},
      {"mp3", "audio", "audio/mpeg"},
      {"wav", "audio", "audio/wav"},
      {"m4a", "audio", "audio/mp4"},
      {"aac", "audio", "audio/mp4"},
      {"flac", "audio", "audio/flac"},
      {"ogg", "audio", "audio/ogg"},
      {"opus", "audio", "audio/ogg"},
      {"wma", "audio", "audio/x-ms-wma"},
      {"aif", "audio", "audio/aiff"},
      {"aiff", "audio", "audio/aiff"},
      {"jpg", "image", "image/jpeg"},
      {"jpeg", "image", "image/jpeg"},
      {"png", "image", "image/png"},
      {"webp", "image", "image/webp"},
      {"gif", "image", "image/gif"},
      {"avif", "image", "image/avif"},
      {"bmp", "image", "image/bmp"},
      {"heic", "image", "image/heic", false},
      {"heif", "image", "image/heic", false},
      {"tif", "image", "image/tiff", false},
      {"tiff", "image", "image/tiff", false},
  };
  return kinds;
}

const FileKind* file_kind(std::string_view extension) {
  const auto kind = std::ranges::find(file_kinds(), extension, &FileKind::extension);
  return kind == file_kinds().end() ? nullptr : &*kind;
}

bool is_media_extension(std::string_view extension) {
  const FileKind* kind = file_kind(extension);
  return kind && !kind->shared_ending;
}

}  // namespace ovr
