#pragma once
#include <filesystem>
#include <optional>
#include <string>

#include "app/app.h"
#include "ovr-core/project_dir.h"

// Which file a request is about that an assistant names by media id or by path.
namespace ovr::checks {

struct Input {
  std::filesystem::path path;
  std::string key;                    // short, and safe in a file's name
  std::optional<ProjectDir> project;  // that the file belongs to
  std::optional<std::string> media;   // its id, when it was named by one

  Json stamp() const;  // tells one state of the file from another
};

// Reads {projectId?, compositionId?, media?, path?}. Only files of projects and
// compositions are given out.
Result<Input> input(const App& app, const Json& request, bool video_only);

}  // namespace ovr::checks
