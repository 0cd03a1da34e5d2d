#pragma once
#include <filesystem>
#include <span>
#include <string>
#include <string_view>

#include "app/app.h"

// Changing a project outside the page: the editor's own rules, run by Node.js on a copy, checked,
// and only then saved.
namespace ovr {

// Runs one operation of ops.mjs on a project file; answers its whole answer.
Result<Json> run_op(const App& app, const std::filesystem::path& project_file, std::string_view op,
                    const Json& args = nullptr);

// `request` is {projectId, patch?, ops?}. `extra` names operations that only the program itself may
// run. Answers {modified, ops}. The file changes only when everything succeeded.
Result<Json> project_update_with(App& app, const Json& request,
                                 std::span<const std::string_view> extra = {});

// RFC 7386.
void merge_patch(Json& target, const Json& patch);

// The operations that assistants may run.
std::span<const std::string_view> allowed_ops();

// A fresh folder of this person's own for throw-away copies; removed with its owner.
class WorkDir {
 public:
  static Result<WorkDir> make(std::string_view kind, const std::string& sentence);
  WorkDir(WorkDir&& other) noexcept : path_(std::move(other.path_)) { other.path_.clear(); }
  ~WorkDir();
  const std::filesystem::path& path() const { return path_; }

 private:
  explicit WorkDir(std::filesystem::path path) : path_(std::move(path)) {}
  std::filesystem::path path_;
};

}  // namespace ovr
