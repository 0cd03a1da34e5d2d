/*
 * Finds, reads and writes sound packs, treating what is on disk as possibly wrong. pack_dir turns
 * an id into a real folder directly below the root, and read_pack turns that folder's pack.json
 * into a Pack whose items have been checked. list and served_file are built on these two, so a
 * pack that fails there is neither listed nor served. Nothing is cached: a changed pack.json
 * counts from the next call on.
 */
#include "app/sounds/store.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "ovr-core/environment.h"
#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-core/tools.h"
#include "ovr-media/library.h"

namespace ovr::sounds {
namespace {

// JSON in which no object has a name twice: readers would not agree on what it says.
std::optional<Json> strict_json(const std::string& text) {
  // Holds one set of names for each object that is open at the moment, the innermost last. In
  // {"a":1,"a":2} the second insert fails and marks the text as doubled, while {"a":{"a":1}} is
  // fine, since the inner object has its own set.
  std::vector<std::set<std::string>> names;
  bool doubled = false;
  const auto watch = [&](int, Json::parse_event_t event, Json& value) {
    if (event == Json::parse_event_t::object_start) names.emplace_back();
    if (event == Json::parse_event_t::object_end) names.pop_back();
    if (event == Json::parse_event_t::key) {
      doubled |= !names.back().insert(value.get<std::string>()).second;
    }
    // True tells the parser to keep the value; the watcher only looks and filters nothing.
    return true;
  };
  // With false as the last argument broken JSON gives a discarded value instead of an exception.
  Json json = Json::parse(text, watch, false);
  if (json.is_discarded() || doubled) return std::nullopt;
  return json;
}

// Takes a member when it has the right type; a wrong one spoils the whole file.
class Reader {
 public:
  // Keeps a reference, so the JSON must outlive the reader. Something that isn't an object starts
  // out as bad. A missing member is no error and leaves the target at its default.
  explicit Reader(const Json& object) : object_(object), good(object.is_object()) {}

  void text(const char* name, std::string& into) {
    const Json* value = member(object_, name);
    if (value && !value->is_string())
      good = false;
    else if (value)
      into = value->get<std::string>();
  }
  void number(const char* name, double& into) {
    const Json* value = member(object_, name);
    if (value && !value->is_number())
      good = false;
    else if (value)
      into = value->get<double>();
  }
  // Takes whole numbers from 0 up; -1 and 1.5 count as the wrong type.
  void count(const char* name, std::uint64_t& into) {
    const Json* value = member(object_, name);
    if (value && !value->is_number_unsigned())
      good = false;
    else if (value)
      into = value->get<std::uint64_t>();
  }

 private:
  const Json& object_;

 public:
  // Once false it stays false, so it is enough to look at it after the last member was read.
  bool good;
};

std::optional<Item> read_item(const Json& json) {
  Item item;
  Reader read(json);
  read.text("id", item.id);
  read.text("label", item.label);
  read.text("category", item.category);
  read.number("duration", item.duration);
  read.text("file", item.file);
  read.count("srcSize", item.size);
  read.count("srcMtime", item.changed);
  read.text("src", item.source);
  return read.good ? std::optional(item) : std::nullopt;
}

// Case matters, so "a.MP3" is refused. Without a slash the name can't lead into a folder below the
// pack.
bool is_sound_name(std::string_view name) {
  return name.size() >= 4 && name.ends_with(".mp3") && !name.contains('/');
}

}  // namespace

fs::path sounds_dir() {
  const auto named = env("OVR_SOUNDS_DIR");
  // A variable that is blank or not valid UTF-8 is ignored in favour of the folder in the home
  // directory.
  if (named && is_utf8(*named) && !trim(*named).empty()) return *named;
  return home() / "Movies/Ovrel/Sounds";
}

std::optional<fs::path> pack_dir(const fs::path& root, std::string_view id) {
  if (!library::valid_name(id)) return std::nullopt;
  std::error_code error;
  // Both paths are made canonical before they are compared, so links are followed first: a link in
  // the root that points to a folder elsewhere has another parent and is refused. A root that
  // doesn't exist gives no folder either.
  const fs::path real = fs::canonical(root, error);
  const fs::path folder = error ? fs::path() : fs::canonical(real / id, error);
  if (error || folder.parent_path() != real || !fs::is_directory(folder, error))
    return std::nullopt;
  return folder;
}

std::optional<Pack> read_pack(const fs::path& folder) {
  const auto text = read_file(folder / "pack.json").text;
  const auto json = text && is_utf8(*text) ? strict_json(*text) : std::nullopt;
  if (!json) return std::nullopt;
  Pack pack;
  Reader read(*json);
  read.text("name", pack.name);
  read.text("added", pack.added);
  read.text("source", pack.source);
  const Json* license = member(*json, "license");
  const Json* items = member(*json, "items");
  // Wrong types reject the whole pack, whereas an item with a bad id or file name is only left out
  // further down.
  if (!read.good || (license && !license->is_null() && !license->is_string()) ||
      (items && !items->is_array())) {
    return std::nullopt;
  }
  std::set<std::string> ids;
  for (const auto& one : list_in(*json, "items")) {
    auto item = read_item(one);
    if (!item) return std::nullopt;
    if (!library::valid_name(item->id) || !is_sound_name(item->file)) continue;
    // The first item with an id wins. The id is taken before the file is looked for, so a later
    // item with the same id is left out even when the first one's file is missing.
    if (!ids.insert(item->id).second || !library::resolve_inside(folder, item->file)) continue;
    if (!std::isfinite(item->duration) || item->duration < 0) item->duration = 0;
    item->label = cut_chars(item->label, 80);
    item->category = cut_chars(item->category, 60);
    pack.items.push_back(std::move(*item));
  }
  const std::string name = license && license->is_string() ? license->get<std::string>() : "";
  // The length 3 is given because the text begins with a zero byte, at which it would otherwise
  // end as empty.
  const bool plain = !name.empty() && name.size() <= 100 && !name.starts_with('.') &&
                     name.find_first_of(std::string_view("\0/\\", 3)) == std::string::npos;
  // A licence that isn't a plain name of an existing file is dropped, and the pack stays usable
  // without it.
  if (plain && is_file(folder / name)) pack.license = name;
  return pack;
}

Result<void> write_pack(const fs::path& folder, const Pack& pack) {
  OrderedJson items = OrderedJson::array();
  for (const auto& item : pack.items) {
    items.push_back({{"id", item.id},
                     {"label", item.label},
                     {"category", item.category},
                     {"duration", item.duration},
                     {"file", item.file},
                     {"srcSize", item.size},
                     {"srcMtime", item.changed},
                     {"src", item.source}});
  }
  // The ordered JSON keeps the members in the order written here. A missing licence is written as
  // null, which read_pack accepts.
  OrderedJson json = {{"name", pack.name}, {"added", pack.added}, {"source", pack.source}};
  json["license"] = pack.license ? OrderedJson(*pack.license) : OrderedJson();
  json["items"] = std::move(items);
  return write_atomic(folder / "pack.json", to_text(json, 2) + "\n",
                      "Could not save the sound pack.");
}

std::vector<std::pair<std::string, Pack>> list(const fs::path& root) {
  std::vector<std::pair<std::string, Pack>> packs;
  for (const auto& entry : entries(root)) {
    const std::string id = to_utf8(entry.filename().string());
    const auto folder = pack_dir(root, id);
    if (auto pack = folder ? read_pack(*folder) : std::nullopt) {
      packs.emplace_back(id, std::move(*pack));
    }
  }
  // Names are compared without regard to case, and the id decides between equal ones, so the order
  // doesn't depend on how the folder is read.
  std::ranges::sort(
      packs, {}, [](const auto& one) { return std::pair(lower_text(one.second.name), one.first); });
  return packs;
}

// Splits "birds/tweet.mp3" at the first slash; a second slash would fall into the file name, where
// is_sound_name refuses it. The file must be listed in pack.json as well as exist.
std::optional<fs::path> served_file(const fs::path& root, std::string_view path) {
  const auto slash = path.find('/');
  if (slash == std::string_view::npos || !is_sound_name(path.substr(slash + 1)))
    return std::nullopt;
  const auto folder = pack_dir(root, path.substr(0, slash));
  const auto pack = folder ? read_pack(*folder) : std::nullopt;
  if (!pack ||
      std::ranges::find(pack->items, path.substr(slash + 1), &Item::file) == pack->items.end()) {
    return std::nullopt;
  }
  const auto file = library::resolve_inside(*folder, path.substr(slash + 1));
  // After links are resolved the file must still lie directly in the pack's folder, not deeper.
  return file && file->parent_path() == *folder ? file : std::nullopt;
}

}  // namespace ovr::sounds
