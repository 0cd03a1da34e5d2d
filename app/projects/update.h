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

}  // namespace ovr
