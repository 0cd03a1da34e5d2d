#pragma once
#include <filesystem>

#include "ovr-core/json.h"
#include "ovr-core/project_dir.h"
#include "ovr-media/compose.h"

// From a project to a page that shows it as its film does.
namespace ovr::render {

// The project as it is now, however it is edited while somebody works with it: in a hidden file of
// its folder, which goes with this object.
class Snapshot {
 public:
  static Result<Snapshot> take(const ProjectDir& dir);
  Snapshot(Snapshot&& other) noexcept;
  Snapshot& operator=(Snapshot&&) = delete;
  ~Snapshot();

  const std::filesystem::path& file() const { return file_; }
  const Json& project() const { return project_; }

 private:
  Snapshot(std::filesystem::path file, Json project)
      : file_(std::move(file)), project_(std::move(project)) {}
  std::filesystem::path file_;
  Json project_;
};

// Writes the page of a snapshot, whose file becomes that of `job`, after making every copy that the
// page reads. Refuses at once when a file is gone, or when a page for sound alone has none. Nothing
// but the last sentence, "Preparing the video…", is reported when no copy is needed.
Result<Composed> film_page(const Tools& tools, const ProjectDir& dir, const Snapshot& snapshot,
                           ComposeJob job, const Report& report, const Cancel& cancel);

}  // namespace ovr::render
