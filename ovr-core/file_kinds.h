#pragma once
#include <span>
#include <string_view>

// The kinds of media files that a person can bring in. Whoever lists, picks, serves or reads such
// files by their endings reads it here.
namespace ovr {

struct FileKind {
  std::string_view extension;     // in small letters
  std::string_view kind;          // "video", "audio" or "image"
  std::string_view type;          // for browsers
  bool drawn_by_browsers = true;  // else a picture gets an upright copy
  bool shared_ending = false;     // other programs have files with this ending, which are no media
};
std::span<const FileKind> file_kinds();

// A null pointer for an ending that is none of them.
const FileKind* file_kind(std::string_view extension);

// Whether a file is media by its ending alone.
bool is_media_extension(std::string_view extension);

}  // namespace ovr
