#include "app/projects/update.h"

#include <sys/stat.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <cstring>
#include <mutex>

#include "app/projects/requests.h"
#include "ovr-core/files.h"
#include "ovr-core/helpers.h"
#include "ovr-core/log.h"
#include "ovr-core/turns.h"
#include "ovr-media/make_file.h"
#include "ovr-media/run_stage.h"

namespace ovr {
namespace fs = std::filesystem;
namespace {

constexpr const char* kFailed = "Could not change the project.";
constexpr const char* kChangedMeanwhile = "changed meanwhile";
constexpr std::size_t kLongestArgument = 65536;

constexpr std::array<std::string_view, 74> kAllowed = {"set-motion",
                                                       "replace-media",
                                                       "replace-item-media",
                                                       "apply-keep",
                                                       "set-captions",
                                                       "set-words",
                                                       "add-title",
                                                       "add-text",
                                                       "add-sound",
                                                       "set-transition",
                                                       "set-effect",
                                                       "split",
                                                       "remove-clip",
                                                       "set-caption-groups",
                                                       "clear-caption-groups",
                                                       "set-filter",
                                                       "add-track",
                                                       "set-track",
                                                       "remove-track",
                                                       "move-track",
                                                       "set-key",
                                                       "remove-key",
                                                       "set-ease",
                                                       "add-shape",
                                                       "set-item",
                                                       "group",
                                                       "ungroup",
                                                       "unlink",
                                                       "add-marker",
                                                       "remove-marker",
                                                       "nest",
                                                       "un-nest",
                                                       "add-sequence",
                                                       "set-sequence",
                                                       "remove-sequence",
                                                       "place-sequence",
                                                       "set-caption-line",
                                                       "remove-caption-line",
                                                       "set-translation",
                                                       "clear-translation",
                                                       "set-denoise",
                                                       "move-captions",
                                                       "move-clip",
                                                       "move-item",
                                                       "move-items",
                                                       "insert-items",
                                                       "close-gaps",
                                                       "set-gap-track",
                                                       "set-render-range",
                                                       "add-adjustment",
                                                       "set-adjustment",
                                                       "set-grade",
                                                       "set-lut",
                                                       "set-text-fx",
                                                       "set-blend",
                                                       "set-blur",
                                                       "set-blur-edge",
                                                       "set-fit",
                                                       "set-fx-off",
                                                       "remove-fx",
                                                       "set-cutout",
                                                       "pop-out",
                                                       "paste-effects",
                                                       "set-look",
                                                       "set-overlay",
                                                       "add-overlay",
                                                       "add-clip",
                                                       "remove-item",
                                                       "put-component",
                                                       "add-component",
                                                       "set-component",
                                                       "remove-component-def",
                                                       "separate-component",
                                                       "paste-component-settings"};

// Operations of the program itself, which a caller has to name.
constexpr std::array<std::string_view, 3> kOwn = {"add-component-defs", "update-component",
                                                  "add-imported-sequence"};

std::string_view hint_for(std::string_view name) {
  struct Hint {
    std::vector<std::string_view> names;
    std::string_view text;
  };
  static const std::vector<Hint> hints = {
      {{"delete", "remove", "delete-item", "remove-title", "remove-shape", "remove-sound",
        "remove-overlay", "remove-adjustment"},
       " Use remove-item {id} (main clips: remove-clip {clip})."},
      {{"add-broll", "add-video", "add-image", "add-b-roll", "add-picture", "place-media"},
       " Use add-overlay {media, start, duration?, track?} for a video layer, or add-clip {media} "
       "for "
       "the main layer."},
      {{"move-layer", "reorder-track"}, " Use move-track {id, to | above | below}."}};
  for (const auto& hint : hints) {
    if (std::ranges::find(hint.names, name) != hint.names.end()) return hint.text;
  }
  return {};
}

// Refuses what an update may not run, and what needs something that is not there yet.
Result<void> check_ops(const Json& ops, std::span<const std::string_view> extra) {
  const auto has = [](const auto& list, std::string_view name) {
    return std::ranges::find(list, name) != std::end(list);
  };
  for (const auto& entry : ops) {
    const std::string name = s(entry, "op");
    if (!has(kAllowed, name) && !(has(kOwn, name) && has(extra, name))) {
      std::string known;
      for (const auto& allowed : kAllowed)
        known += (known.empty() ? "" : ", ") + std::string(allowed);
      return fail("Unknown project operation: " + name + "." + std::string(hint_for(name)) +
                  " Known: " + known + ".");
    }
    const Json* args = member(entry, "args");
    if (args && !s(*args, "font").empty() &&
        (name == "add-text" || name == "add-title" || name == "set-item")) {
      return fail(not_yet("Fonts of this Mac are"));
    }
  }
  return {};
}

// The new content of the project, and the operations' answers under `ops`.
struct Updated {
  Json project, ops;
};

// Files of a folder that is gone soon need no flush to disk.
bool put(const fs::path& file, std::string_view text) {
  return !replace_file(file, temporary_for(file), text);
}

Result<Updated> work_out(const App& app, const Json& request, const std::string& before,
                         const Json& ops) {
  const Json* patch = member(request, "patch");
  if (patch && !patch->is_null() && !patch->is_object()) {
    return fail("The patch must be an object.");
  }
  if (patch && patch->is_null() && !ops.empty()) patch = nullptr;
  Updated updated{.ops = Json::array()};
  if (patch || ops.empty()) {
    auto project = parse_json(before);
    if (!project) return fail(kFailed);
    updated.project = std::move(*project);
    if (patch && patch->is_object()) merge_patch(updated.project, *patch);
    if (!updated.project.is_object()) return fail("The project is not valid.");
    updated.project["id"] = s(request, "projectId");
    if (!patch) return updated;
  }

  const auto dir = WorkDir::make("ops", kFailed);
  if (!dir) return fail(dir.error());
  const fs::path file = dir->path() / "project.json", old = dir->path() / "before.json";
  Json args = {{"ops", ops}};
  if (patch) args["before"] = old.string();
  if (!put(file, patch ? to_text(updated.project) : before) || (patch && !put(old, before))) {
    return fail(kFailed);
  }
  const auto answer = run_op(app, file, "update", args);
  if (!answer) return fail(answer.error());
  const auto text = read_file(file);
  auto project = text.text ? parse_json(*text.text) : std::nullopt;
  if (!project || s(*project, "id") != s(request, "projectId")) {
    return fail(plain(kFailed, text.text ? "the copy came back damaged" : text.error));
  }
  updated.project = std::move(*project);
  if (const Json* done = member(*answer, "ops")) updated.ops = *done;
  return updated;
}

}  // namespace

std::span<const std::string_view> allowed_ops() { return kAllowed; }

void merge_patch(Json& target, const Json& patch) { target.merge_patch(patch); }

Result<Json> run_op(const App& app, const fs::path& project_file, std::string_view op,
                    const Json& args) {
  Args command = {project_file.string(), std::string(op)};
  std::optional<Unfinished> argument_file;
  if (!args.is_null()) {
    std::string text = to_text(args);
    if (text.size() > kLongestArgument) {
      argument_file.emplace(project_file.parent_path() / (".arg-" + random_hex(4) + ".json"));
      if (!put(argument_file->path, text)) return fail(kFailed);
      text = "@" + argument_file->path.string();
    }
    command.push_back(std::move(text));
  }
  auto answer = run_stage(app.tools(), app.stage_dir, "ops.mjs", command, Cancel());
  if (!answer || flag(*answer, "ok")) return answer;
  const std::string error = s(*answer, "error");
  return fail(error.empty() ? kFailed : error);
}

Result<Json> project_update_with(App& app, const Json& request,
                                 std::span<const std::string_view> extra) {
  const std::string id = s(request, "projectId");
  const Store store = store_of(app);
  const Json* list = member(request, "ops");
  const Json ops = list && list->is_array() ? *list : Json::array();
  if (const auto dir = store.dir(id); !dir) return fail(dir.error());
  if (auto good = check_ops(ops, extra); !good) return fail(good.error());

  // Updates of one project wait for each other, apart from the lock of its file: they take long.
  static Turns updates;
  const auto turn = updates.take(id);
  Json answers;
  const auto change = [&](const Store::Text& before) -> Result<Json> {
    auto updated = work_out(app, request, *before.json, ops);
    if (!updated) return fail(updated.error());
    answers = std::move(updated->ops);
    return std::move(updated->project);
  };
  const auto saved = [&]() -> Result<Stamps> {
    for (int attempt = 0; attempt < 2; ++attempt) {
      const auto before = store.open_text(id);
      if (!before) return fail(before.error());
      auto project = change(*before);
      if (!project) return fail(project.error());
      auto written = store.write(id, [&](const Result<Store::Text>& now) -> Result<Json> {
        if (!now) return fail(now.error());
        if (now->json != before->json && *now->json != *before->json)
          return fail(kChangedMeanwhile);
        return std::move(*project);
      });
      if (written || written.error() != kChangedMeanwhile) return written;
    }
    // Others were quicker each time: now they wait until this change is made.
    return store.write(id, [&](const Result<Store::Text>& now) -> Result<Json> {
      return now ? change(*now) : fail(now.error());
    });
  }();
  if (!saved) return fail(saved.error());
  return Json{{"modified", saved->modified}, {"ops", answers}};
}

}  // namespace ovr
