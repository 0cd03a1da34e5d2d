#include "app/components/new_files.h"

#include <fcntl.h>

#include <algorithm>
#include <ranges>

#include "ovr-core/download.h"
#include "ovr-core/files.h"
#include "ovr-core/given_folder.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/names.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-media/make_file.h"
#include "ovr-media/run_stage.h"

namespace ovr::components {
namespace fs = std::filesystem;
namespace {

constexpr const char* kNotRead = "Could not read the SVG file.";
const std::string kNewFolder = "new-";  // then the key: a note that its folder was not there before
constexpr double kCleaningLimit = 20;   // seconds

void flush(const fs::path& path) {
  const Fd file(::open(path.c_str(), O_RDONLY | O_CLOEXEC));
  if (file) ::fsync(file.get());
}

bool is_there(const fs::path& path) {
  std::error_code error;
  return fs::exists(fs::symlink_status(path, error));
}

}  // namespace

std::optional<Refused> make_safe(const App& app, std::vector<NewFile>& files) {
  for (const auto& [path, bytes] : files) {
    const std::string extension = extension_of(path);
    if (bytes.empty()) return Refused{path, "The file is empty."};
    if (bytes.size() > most_bytes(file_kind(path))) {
      return Refused{path, too_large(file_kind(path))};
    }
    if (!looks_like(bytes, extension)) {
      return Refused{path, "This file is not a " + upper_text(extension) + " file."};
    }
  }
  return clean_svgs(app, files);
}

bool is_shared(const ProjectDir& project, const Json& stored, std::string_view folder,
               const NewFile& file) {
  const auto users = std::ranges::count_if(readers_of(stored, folder), [&](const Json* def) {
    return std::ranges::any_of(list_in(*def, "files"),
                               [&](const Json& one) { return s(one, "path") == file.path; });
  });
  if (users < 2) return false;
  const auto old = inside(comp_dir(project, folder), file.path);
  return old && sha256_file(*old) != sha_hex(file.bytes);
}

std::optional<Refused> clean_svgs(const App& app, std::span<NewFile> files) {
  std::vector<NewFile*> svgs;
  for (auto& file : files) {
    if (extension_of(file.path) == "svg") svgs.push_back(&file);
  }
  if (svgs.empty()) return std::nullopt;
  const std::string& first = svgs.front()->path;
  const auto dir = WorkDir::make("svg", kNotRead);
  if (!dir) return Refused{first, dir.error()};

  const auto copy = [&](std::size_t i) { return dir->path() / (std::to_string(i) + ".svg"); };
  const auto write = [&](const fs::path& file, std::string_view bytes) {
    return replace_file(file, temporary_for(file), bytes);
  };
  Json pictures = Json::array();
  for (std::size_t i = 0; i < svgs.size(); ++i) {
    const auto& [path, bytes] = *svgs[i];
    if (!is_utf8(bytes)) {
      return Refused{path, "This SVG file is not plain text (UTF-8)."};
    }
    if (const auto error = write(copy(i), bytes)) return Refused{path, plain(kNotRead, error)};
    pictures.push_back({{"file", copy(i).string()}, {"path", path}});
  }
  const fs::path project = dir->path() / "project.json", args = dir->path() / "args.json";
  auto error = write(project, "{}");
  if (!error) error = write(args, to_text(Json{{"pictures", pictures}}));
  if (error) return Refused{first, plain(kNotRead, error)};

  const auto answer = run_stage(app.tools(), app.stage_dir, "ops.mjs",
                                {project.string(), "clean-pictures", "@" + args.string()}, Cancel(),
                                kCleaningLimit);
  if (!answer) return Refused{first, answer.error()};
  if (!flag(*answer, "ok")) return Refused{first, kNotRead};
  if (const Json& refused = object_in(*answer, "refused"); !refused.empty()) {
    std::string sentence = "The SVG file was not added.";
    for (const auto& problem : list_in(refused, "problems")) {
      if (problem.is_string()) sentence += " " + problem.get<std::string>();
    }
    return Refused{s(refused, "path"), sentence};
  }
  for (std::size_t i = 0; i < svgs.size(); ++i) {
    auto clean = read_file(copy(i), most_bytes(Kind::Picture));
    if (clean.too_large) return Refused{svgs[i]->path, too_large(Kind::Picture)};
    if (!clean.text) return Refused{svgs[i]->path, plain(kNotRead, clean.error)};
    svgs[i]->bytes = std::move(*clean.text);
  }
  return std::nullopt;
}

Result<std::vector<NewFile>> read_files(const fs::path& folder,
                                        const std::vector<std::string>& paths) {
  std::vector<NewFile> files;
  for (const auto& path : paths) {
    const Kind kind = file_kind(path);
    if (kind == Kind::None) return fail("\"" + path + "\" is not a file of a component.");
    const auto source = inside(folder, path);
    if (!source) return fail("A file of the component is missing or too large: " + path + ".");
    auto read = read_file(*source, most_bytes(kind));
    if (read.too_large) return fail("A file of the component is too large: " + path + ".");
    if (!read.text) return fail(plain("Could not copy the files of the component.", read.error));
    if (const std::string extension = extension_of(path); !looks_like(*read.text, extension)) {
      return fail("A file of the component is not a " + upper_text(extension) + " file: " + path +
                  ".");
    }
    files.push_back({path, std::move(*read.text)});
  }
  return files;
}

Result<void> write_files(const fs::path& folder, std::span<const NewFile> files,
                         const std::string& failed) {
  for (const auto& [path, bytes] : files) {
    const fs::path file = folder / path;
    std::error_code error;
    fs::create_directories(file.parent_path(), error);
    if (!error) error = replace_file(file, temporary_for(file), bytes);
    if (error) return fail(plain(failed, error));
  }
  // In a round of its own: the first flush takes most of the others along.
  for (const auto& file : files) flush(folder / file.path);
  return {};
}

void remove_unnamed(const ProjectDir& project, const std::function<Json()>& stored) {
  for (const auto& aside : given::entries(project.path(), project.components_dir())) {
    if (!is_leftover(aside)) continue;
    for (const auto& note : given::entries(project.path(), aside)) {
      const std::string name = note.filename().string();
      if (!name.starts_with(kNewFolder)) continue;
      const std::string key = name.substr(kNewFolder.size());
      const Json json = stored();
      if (!json.is_object() || !valid_key(key) || !readers_of(json, key).empty()) continue;
      given::remove(project.path(), comp_dir(project, key));
    }
  }
}

Placement::Placement(const ProjectDir& project, std::string failed)
    : project_(project),
      failed_(std::move(failed)),
      lock_(project.components_dir()),
      aside_(temporary_for(project.components_dir() / "copy")) {}

Placement::~Placement() {
  std::error_code ignored;
  for (const auto& [place, old] : steps_ | std::views::reverse) {
    if (!old.empty()) {
      if (const auto error = exchange(old, place)) {
        log("could not put back " + to_utf8(place.string()) + ": " + error.message());
      }
      continue;
    }
    fs::remove_all(place, ignored);
    // Folders that were made for it go too; one with other files in it stays.
    for (fs::path folder = place.parent_path(); folder != project_.components_dir();
         folder = folder.parent_path()) {
      if (!fs::remove(folder, ignored)) break;
    }
  }
}

Result<void> Placement::put(std::string_view key, std::span<const NewFile> files) {
  if (files.empty()) return {};
  const fs::path made = aside_.path / std::to_string(calls_++), folder = comp_dir(project_, key);
  if (auto done = project_.make(aside_.path, failed_); !done) return done;
  if (auto done = write_files(made, files, failed_); !done) return done;
  if (!is_there(folder)) {
    const fs::path note = aside_.path / (kNewFolder + std::string(key));
    if (const auto error = replace_file(note, temporary_for(note), "")) {
      return fail(plain(failed_, error));
    }
    return put_one(made, folder);
  }
  for (const auto& file : files) {
    const fs::path place = folder / file.path;
    if (auto done = project_.make(place.parent_path(), failed_); !done) return done;
    if (auto done = put_one(made / file.path, place); !done) return done;
  }
  return {};
}

Result<void> Placement::put_one(const fs::path& made, const fs::path& place) {
  std::error_code error;
  const bool replaces = is_there(place);
  if (replaces && !fs::is_regular_file(fs::symlink_status(place, error))) {
    return fail("Could not save the file: something else has that name.");
  }
  if ((error = exchange(made, place))) return fail(plain(failed_, error));
  steps_.push_back({place, replaces ? made : fs::path()});
  flush(place.parent_path());
  return {};
}

}  // namespace ovr::components
