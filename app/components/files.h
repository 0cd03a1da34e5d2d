#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "ovr-core/json.h"
#include "ovr-core/project_dir.h"

// The pictures and fonts of components, in a project or in the person's library: which names they
// may have, how large they may be, and what lies in a folder.
namespace ovr::components {

// "k-" and 2 to 32 of a to z and 0 to 9.
bool valid_key(std::string_view text);
inline constexpr const char* kKeyRule =
    "A component key is \"k-\" and 2 to 32 lower-case letters or digits, like \"k-title2\".";

enum class Kind { None, Picture, Font };
// What a relative path names: "assets/…" a picture, "fonts/…" a font, anything else nothing.
Kind file_kind(std::string_view path);
std::uint64_t most_bytes(Kind kind);
std::string too_large(Kind kind);  // the sentence
// Whether the first bytes are those of a file with this extension. SVG pictures are text, which
// only cleaning judges.
bool looks_like(std::string_view bytes, std::string_view extension);

struct FileRecord {
  std::string path;  // below the component's folder
  std::uint64_t bytes = 0;
  std::string sha;  // SHA-256 of the content
};
void to_json(Json& json, const FileRecord& file);

// The files of a component's folder that may be used, sorted by path.
std::vector<FileRecord> listing_in(const std::filesystem::path& folder);
// How many there are, with those that may not be used.
std::size_t count_files(const std::filesystem::path& folder);
std::vector<FileRecord> listing(const ProjectDir& project, std::string_view key);
// Whether this is no more than one component may have.
bool fit(const std::vector<FileRecord>& files);

std::string sha_hex(std::string_view bytes);

// The real file behind a path in a folder; nothing for one that lies elsewhere or is too large.
std::optional<std::filesystem::path> inside(const std::filesystem::path& folder,
                                            std::string_view path);

// The folder of the files of `key`, and the key that a stored definition reads its files from.
std::filesystem::path comp_dir(const ProjectDir& project, std::string_view key);
std::string folder_key(std::string_view key, const Json& def);
// The definitions that read their files from the folder of a key.
std::vector<const Json*> readers_of(const Json& stored, std::string_view folder);
// A key that no definition and no folder of the project has.
Result<std::string> new_key(const ProjectDir& project, const Json& stored);

// Lets the operation that stores a definition know the files on disk, unless its arguments name
// any.
void fill_files(const ProjectDir& project, const Json& stored, Json& args);

}  // namespace ovr::components
