#include <sodium.h>

#include <algorithm>

#include "app/components/new_files.h"
#include "app/components/requests.h"
#include "app/projects/requests.h"
#include "app/projects/update.h"
#include "ovr-core/files.h"
#include "ovr-core/given_folder.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/names.h"
#include "ovr-core/png.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"

namespace ovr {
namespace fs = std::filesystem;
using namespace components;
namespace {

constexpr const char* kWhichKey = "Say which component (\"key\").";
constexpr const char* kNotRemoved = "Could not remove the files.";

Result<std::string> decoded(std::string text, Kind kind) {
  if (text.size() / 4 * 3 > most_bytes(kind) + 3) return fail(too_large(kind));
  std::erase_if(text, [](char c) { return trim(std::string_view(&c, 1)).empty(); });
  while (text.ends_with('=')) text.pop_back();
  std::string bytes(text.size() / 4 * 3 + 3, 0);
  std::size_t size = 0;
  if (sodium_base642bin(reinterpret_cast<unsigned char*>(bytes.data()), bytes.size(), text.data(),
                        text.size(), nullptr, &size, nullptr,
                        sodium_base64_VARIANT_ORIGINAL_NO_PADDING) != 0) {
    return fail("\"dataBase64\" is not valid base64.");
  }
  bytes.resize(size);
  return bytes;
}

// The content that a request brings, as text or as the path of a file.
Result<std::string> given_bytes(const Json& args, Kind kind) {
  const Json* data = member(args, "dataBase64");
  const fs::path from = s(args, "fromPath");
  if (data && data->is_string()) {
    if (!from.empty()) return fail("Give \"dataBase64\" or \"fromPath\", not both.");
    return decoded(data->get<std::string>(), kind);
  }
  if (from.empty()) {
    return fail(
        "Give the file: \"dataBase64\" (its bytes as base64) or \"fromPath\" (a file on this "
        "computer).");
  }
  if (!from.is_absolute())
    return fail("\"fromPath\" must be a full path to a file on this computer.");
  auto file = read_file(from, most_bytes(kind));
  if (file.text) return std::move(*file.text);
  if (file.missing) return fail("That file was not found.");
  if (file.no_file) return fail("\"fromPath\" is not a file.");
  if (file.too_large) return fail(too_large(kind));
  return fail(plain("Could not read that file.", file.error));
}

// Whether a folder has room for one more file. Pictures that were chosen once and that nothing
// shows any more stay on the disk for undo, and take no room.
Result<void> find_room(const App& app, const ProjectDir& project, const Json& stored,
                       const std::string& key, const FileRecord& file) {
  auto files = listing(project, key);
  std::erase_if(files, [&](const auto& other) { return other.path == file.path; });
  files.push_back(file);
  if (!fit(files) && !readers_of(stored, key).empty()) {
    const auto answer = run_op(app, project.project_file(), "component-files", {{"key", key}});
    if (!answer) return fail(answer.error());
    const Json& used = list_in(*answer, "used");
    std::erase_if(files, [&](const auto& other) {
      return other.path != file.path && std::ranges::find(used, Json(other.path)) == used.end();
    });
  }
  if (fit(files)) return {};
  if (file_kind(file.path) == Kind::Font) return fail("A component can have 4 font files at most.");
  const auto pictures = std::ranges::count_if(
      files, [](const auto& one) { return file_kind(one.path) == Kind::Picture; });
  return fail(pictures > 24 ? "A component can have 24 pictures at most."
                            : "The pictures of a component can be 40 MB together at most.");
}

}  // namespace

Result<Json> component_files(App& app, const Json& args) {
  const auto project = store_of(app).dir(s(args, "projectId"));
  if (!project) return fail(project.error());
  const std::string key = s(args, "key");
  if (!valid_key(key)) return fail(kWhichKey);
  return Json{{"key", key}, {"files", listing(*project, key)}};
}

Result<Json> component_put_file(App& app, const Json& args) {
  const Store store = store_of(app);
  const auto project = store.dir(s(args, "projectId"));
  if (!project) return fail(project.error());
  const auto stored = store.open(s(args, "projectId"));
  if (!stored) return fail(stored.error());

  const std::string path = s(args, "path");
  const Kind kind = file_kind(path);
  if (kind == Kind::None) {
    return fail(
        "Give \"path\": \"assets/<name>\" for a picture (png, jpg, webp or svg) or "
        "\"fonts/<name>\" for a font (woff2, ttf or otf), with letters, digits, \".\", \"_\" and "
        "\"-\" only.");
  }
  auto bytes = given_bytes(args, kind);
  if (!bytes) return fail(bytes.error());
  std::vector<NewFile> files = {{path, std::move(*bytes)}};
  if (const auto refused = make_safe(app, files)) return fail(refused->sentence);
  const FileRecord file{path, files[0].bytes.size(), sha_hex(files[0].bytes)};

  Placement placement(*project, "Could not save the file.");
  std::string key = s(args, "key");
  if (key.empty()) {
    auto made = new_key(*project, *stored);
    if (!made) return made;
    key = *made;
  }
  if (!valid_key(key)) return fail(kKeyRule);
  Json answer = file;
  answer["key"] = key;
  if (is_shared(*project, *stored, key, files[0])) return fail(kShared);
  if (auto room = find_room(app, *project, *stored, key, file); !room) return fail(room.error());
  if (auto put = placement.put(key, files); !put) return fail(put.error());
  placement.keep();
  return answer;
}

Result<Json> component_remove_files(App& app, const Json& args) {
  const Store store = store_of(app);
  const auto project = store.dir(s(args, "projectId"));
  if (!project) return fail(project.error());
  const std::string key = s(args, "key");
  if (!valid_key(key)) return fail(kWhichKey);
  const Json* paths = member(args, "paths");
  if (paths && paths->is_null()) paths = nullptr;
  if (paths && !paths->is_array()) return fail("\"paths\" is a list of files.");
  const Placement alone(*project, kNotRemoved);
  const fs::path folder = comp_dir(*project, key);
  std::error_code error;
  int removed = 0;
  if (fs::exists(fs::symlink_status(folder, error)) && paths) {
    // The files of a folder that is linked here are somebody else's.
    const fs::path own = fs::canonical(project->path(), error) / "components" / key;
    for (const auto& path : *paths) {
      const std::string name = path.is_string() ? path.get<std::string>() : "";
      if (file_kind(name) == Kind::None) {
        return fail("\"" + name + "\" is not a file of a component.");
      }
      const auto file = inside(folder, name);
      if (!file || !lies_in(*file, own)) continue;
      if (!fs::remove(*file, error)) return fail(plain(kNotRemoved, error));
      ++removed;
    }
  } else if (fs::exists(fs::symlink_status(folder, error))) {
    const auto stored = store.open(project->id());
    if (!stored) return fail(stored.error());
    if (member(object_in(*stored, "compDefs"), key) || !readers_of(*stored, key).empty()) {
      return fail(
          "A component in this project still uses these files. Remove the component first.");
    }
    removed = static_cast<int>(listing(*project, key).size());
    if ((error = given::remove(project->path(), folder))) return fail(plain(kNotRemoved, error));
  }
  return Json{{"key", key}, {"removed", removed}};
}

std::optional<Served> comp_route(App& app, std::string_view rest) {
  const auto first = rest.find('/'), second = rest.find('/', first + 1);
  if (first == std::string_view::npos || second == std::string_view::npos) return std::nullopt;
  const auto id = rest.substr(0, first), key = rest.substr(first + 1, second - first - 1);
  if (!safe_name(id) || !valid_key(key)) return std::nullopt;
  const ProjectDir project(app.tools().projects_dir / id);
  const auto file = inside(comp_dir(project, key), rest.substr(second + 1));
  if (!file) return std::nullopt;
  return Served{.body = *file};
}

}  // namespace ovr
