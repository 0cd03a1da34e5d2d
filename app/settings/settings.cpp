#include "app/settings/settings.h"

#include <algorithm>
#include <mutex>
#include <string>

#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/result.h"

namespace ovr::settings {
namespace fs = std::filesystem;
namespace {

std::mutex settings_lock;

constexpr std::size_t kLargestCall = 65536;
constexpr const char* kNotSaved = "Could not save the settings.";

const Json& defaults() {
  static const Json table = {{"agent",
                              {{"enabled", false},
                               {"allowEdit", true},
                               {"allowRender", false},
                               {"allowRun", true},
                               {"provider", "claude"}}}};
  return table;
}

Json read_all(const fs::path& file) {
  const auto value = read_json(file);
  return value && value->is_object() ? *value : Json::object();
}

// What a write starts from. Only a missing file is empty: one that cannot be read at this moment
// would otherwise lose everything it holds. A damaged file is replaced, its bytes kept beside it.
Result<Json> read_for_write(const fs::path& file) {
  const auto read = read_file(file);
  if (read.missing) return Json::object();
  if (!read.text) return fail(plain(kNotSaved, read.error));
  const auto value = parse_json(*read.text);
  if (value && value->is_object()) return *value;
  if (auto kept = write_atomic(file.string() + ".bad", *read.text, kNotSaved); !kept) {
    return fail(kept.error());
  }
  return Json::object();
}

}  // namespace

Json get_key(const fs::path& file, std::string_view group) {
  std::lock_guard lock(settings_lock);
  const Json* base = member(defaults(), group);
  Json values = base ? *base : Json::object();
  const Json all = read_all(file);
  const Json* stored = member(all, group);
  if (stored && stored->is_object()) values.update(*stored);
  return values;
}

Result<void> merge_write(const fs::path& file, std::string_view group, const Json& values) {
  std::lock_guard lock(settings_lock);
  std::error_code error;
  fs::create_directories(file.parent_path(), error);
  if (error) return fail(plain(kNotSaved, error));
  // A second program may be changing another group at this moment.
  const Fd folder = lock_folder(file.parent_path());
  auto all = read_for_write(file);
  if (!all) return fail(all.error());
  Json& stored = (*all)[std::string(group)];
  if (!stored.is_object()) stored = Json::object();
  for (const auto& [name, value] : values.items()) {
    if (value.is_null()) {
      stored.erase(name);
    } else {
      stored[name] = value;
    }
  }
  return write_atomic(file, to_text(*all, 2), kNotSaved);
}

Result<Json> set_key(const fs::path& file, std::string_view group, const Json& values) {
  if (group != "agent" && group != "ui") return fail("Unknown settings group.");
  if (!values.is_object()) return fail("The settings must be a list of names and values.");
  if (const Json* provider = group == "agent" ? member(values, "provider") : nullptr;
      provider && !provider->is_null() && *provider != "claude" && *provider != "codex" &&
      *provider != "antigravity") {
    return fail("Choose an AI assistant: claude, codex or antigravity.");
  }
  if (to_text(values).size() > kLargestCall) return fail("These settings are too large to save.");
  if (const auto saved = merge_write(file, group, values); !saved) return fail(saved.error());
  return get_key(file, group);
}

}  // namespace ovr::settings
