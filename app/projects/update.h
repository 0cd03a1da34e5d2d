#pragma once
#include <filesystem>
#include <string_view>

#include "app/app.h"
#include "app/projects/store.h"

// Changing a project outside the page: the editor's own rules, run by Node.js on a copy, checked,
// and only then saved.
namespace ovr {

// Runs one operation of ops.mjs on a project file; answers its whole answer.
Result<Json> run_op(const App& app, const std::filesystem::path& project_file, std::string_view op,
                    const Json& args = nullptr);

// The same for an operation that needs no file, on the text of a project or on none; `failed` is
// the sentence when it cannot begin.
Result<Json> run_op_alone(const App& app, std::string_view op, const Json& args,
                          const std::string& failed, std::string_view project = "{}");

// Whose operations a request holds. Some are the program's own, for what it has prepared.
enum class By { Assistant, Program };

// `request` is {projectId, patch?, ops?, read?}. Answers {modified, ops, summary, notes?,
// changes?}: what each operation answered, and what the film is like now in a line. `read` is what
// the change was made from, a version or prints of the parts that it replaces; it is refused when
// it would undo what was done since. `changes` are then those of the prints, after a version all of
// them. The file changes only when everything succeeded.
Result<Json> project_update_with(App& app, const Json& request, By by = By::Assistant,
                                 const Patience& patience = {});

// RFC 7386.
void merge_patch(Json& target, const Json& patch);

}  // namespace ovr
