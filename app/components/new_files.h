#pragma once
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "app/app.h"
#include "app/components/files.h"
#include "ovr-core/files.h"
#include "ovr-core/turns.h"

// How pictures and fonts come into the component folders of a project; whoever brings some does it
// through here.
namespace ovr::components {

// A file on its way: its path in the component's folder, and its whole content.
struct NewFile {
  std::string path, bytes;
};

// A file that cannot be taken, and the sentence for the person.
struct Refused {
  std::string path, sentence;
};

// Refuses files that are not what their names say, and makes SVG pictures safe to show.
std::optional<Refused> make_safe(const App& app, std::vector<NewFile>& files);
// The second half of it, for all pictures in one go.
std::optional<Refused> clean_svgs(const App& app, std::span<NewFile> files);

// Whether a new file would change what another definition shows: separate ones share a folder.
bool is_shared(const ProjectDir& project, const Json& stored, std::string_view folder,
               const NewFile& file);
inline constexpr const char* kShared =
    "Another component uses this picture. Give the new one another name.";

// The files of a component as they lie in a folder, fit to be copied elsewhere.
Result<std::vector<NewFile>> read_files(const std::filesystem::path& folder,
                                        const std::vector<std::string>& paths);

// Writes files into a folder that nobody else knows yet, and waits until they are on the disk.
Result<void> write_files(const std::filesystem::path& folder, std::span<const NewFile> files,
                         const std::string& failed);

// Removes the folders that a `Placement` made whose process was killed before the project named
// them. `stored` reads the project.
void remove_unnamed(const ProjectDir& project, const std::function<Json()>& stored);

// Puts new files into the folders of a project's components, while nobody else does. Unless `keep`
// is called, all is as it was when this ends: also the files that were replaced.
class Placement {
 public:
  // `failed` is the sentence when files cannot be written.
  Placement(const ProjectDir& project, std::string failed);
  Placement(const Placement&) = delete;
  Placement& operator=(const Placement&) = delete;
  ~Placement();

  // A folder that is new appears with all its files at once.
  Result<void> put(std::string_view key, std::span<const NewFile> files);
  void keep() { steps_.clear(); }

 private:
  struct Step {
    std::filesystem::path place, old;  // without an old one the place was free
  };

  Result<void> put_one(const std::filesystem::path& made, const std::filesystem::path& place);

  ProjectDir project_;
  std::string failed_;
  FolderLock lock_;
  Unfinished aside_;  // new files until they are in place, then those that they replaced
  int calls_ = 0;
  std::vector<Step> steps_;
};

}  // namespace ovr::components
