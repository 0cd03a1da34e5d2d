#include "ovr-media/library.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <mutex>

#include "ovr-core/environment.h"
#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/text.h"

namespace ovr::library {
namespace fs = std::filesystem;
namespace {

struct Category {
  std::string_view name;
  int order;  // in the sound browser
  std::vector<std::string_view> words;
};
const std::vector<Category>& categories() {  // tried in this order
  static const std::vector<Category> list = {
      {"Whoosh", 0, {"whoosh", "swoosh", "swipe", "swish"}},
      {"Typing", 7, {"typing", "key-press", "keypress", "keyboard", "type"}},
      {"Click", 1, {"click", "tap"}},
      {"Pop", 2, {"pop", "bubble"}},
      {"Impact", 3, {"impact", "hit", "boom", "slam", "thud"}},
      {"Glitch", 4, {"glitch", "error", "static"}},
      {"Riser", 5, {"riser", "rise", "build"}},
      {"Chime", 6, {"chime", "ping", "ding", "bell", "notification", "sparkle", "shimmer"}},
      {"Other", 8, {}}};
  return list;
}

int order_of(std::string_view category) {
  const auto found = std::ranges::find(categories(), category, &Category::name);
  return found == categories().end() ? 99 : found->order;
}

std::string text(const Json& entry, std::string_view key, std::size_t most = 1000) {
  return cut_chars(trim(s(entry, key)), most);
}

double positive(const Json& entry, std::string_view key) {
  const Json* value = member(entry, key);
  const double number = value && value->is_number() ? value->get<double>() : 0;
  return std::isfinite(number) && number >= 0 ? number : 0;
}

// A name of the render engine's list.
bool plain_name(std::string_view name) {
  return !name.empty() && name.size() <= 100 && !name.starts_with('.') &&
         name.find_first_of(std::string_view("\0/\\", 3)) == std::string_view::npos;
}

std::string_view without_mp3(std::string_view name) {
  return name.ends_with(".mp3") ? name.substr(0, name.size() - 4) : name;
}

std::vector<std::pair<Sfx, fs::path>> engine_sfx(const Tools& tools) {
  const fs::path folder =
      tools.engine_dir / "node_modules/hyperframes/dist/skills/media-use/audio/assets/sfx";
  std::vector<std::pair<Sfx, fs::path>> list;
  const auto manifest = read_file(folder / "manifest.json").text;
  for (auto& [sfx, file] : parse_sfx_manifest(manifest.value_or(""))) {
    std::error_code ignored;
    if (fs::is_regular_file(folder / file, ignored))
      list.emplace_back(std::move(sfx), folder / file);
  }
  return list;
}

}  // namespace

void to_json(Json& json, const Background& b) {
  json = {{"name", b.name},         {"label", b.label},   {"kind", b.kind},
          {"category", b.category}, {"file", b.file},     {"thumb", b.thumb},
          {"width", b.width},       {"height", b.height}, {"duration", b.duration}};
}

std::optional<fs::path> dir() {
  std::error_code ignored;
  fs::path folder;
  if (const auto named = env_set("OVR_LIBRARY_DIR")) {
    folder = *named;
  } else if (const auto resources = resources_dir()) {
    folder = *resources / "library";
  }
  if (folder.empty() || !fs::is_directory(folder, ignored)) return std::nullopt;
  return folder;
}

bool valid_name(std::string_view name) {
  return !name.empty() && name.size() <= 100 && std::ranges::all_of(name, [](char c) {
    return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '-';
  });
}

std::optional<fs::path> resolve_inside(const fs::path& folder, std::string_view path) {
  if (path.empty() || path.size() > 400 || path.starts_with('/') ||
      path.find_first_of(std::string_view("\0\\", 2)) != std::string_view::npos) {
    return std::nullopt;
  }
  for (std::string_view rest = path;;) {
    const auto slash = rest.find('/');
    const auto part = rest.substr(0, slash);
    if (part.empty() || part.starts_with('.')) return std::nullopt;
    if (slash == std::string_view::npos) break;
    rest.remove_prefix(slash + 1);
  }
  std::error_code error;
  const fs::path root = fs::canonical(folder, error);
  if (error) return std::nullopt;
  const fs::path file = fs::canonical(root / path, error);
  if (error || !lies_in(file, root) || !fs::is_regular_file(file, error)) return std::nullopt;
  return file;
}

Library parse(const fs::path& folder, std::string_view json) {
  std::error_code error;
  Library library{fs::canonical(folder, error), {}, {}};
  if (error) library.dir = folder;
  const auto value = parse_json(json);
  if (!value) return library;
  for (const auto& entry : list_in(*value, "sfx")) {
    const std::string name = text(entry, "name");
    const auto file = resolve_inside(library.dir, text(entry, "file"));
    const bool known = std::ranges::any_of(
        library.sfx, [&](const auto& other) { return other.first.name == name; });
    if (!valid_name(name) || !file || known) continue;
    Sfx sfx{name, text(entry, "label", 80), text(entry, "category", 40),
            positive(entry, "duration"), text(entry, "description", 200)};
    if (sfx.label.empty()) sfx.label = sfx_label(name);
    if (sfx.category.empty()) sfx.category = sfx_category(name);
    library.sfx.emplace_back(std::move(sfx), *file);
  }
  for (const auto& entry : list_in(*value, "backgrounds")) {
    Background b{.name = text(entry, "name"),
                 .label = text(entry, "label", 80),
                 .kind = text(entry, "kind"),
                 .category = text(entry, "category", 40),
                 .file = text(entry, "file"),
                 .thumb = text(entry, "thumb")};
    const bool known = std::ranges::find(library.backgrounds, b.name, &Background::name) !=
                       library.backgrounds.end();
    const bool kind = b.kind == "image" || b.kind == "video" || b.kind == "color";
    if (!valid_name(b.name) || known || !kind || !resolve_inside(library.dir, b.file)) continue;
    if (!resolve_inside(library.dir, b.thumb)) b.thumb = b.kind == "video" ? "" : b.file;
    if (b.label.empty()) b.label = sfx_label(b.name);
    b.width = static_cast<std::uint32_t>(std::min(positive(entry, "width"), 100000.0));
    b.height = static_cast<std::uint32_t>(std::min(positive(entry, "height"), 100000.0));
    b.duration = positive(entry, "duration");
    library.backgrounds.push_back(std::move(b));
  }
  return library;
}

Library load() {
  const auto folder = dir();
  if (!folder) return {};
  const fs::path file = *folder / "library.json";
  std::error_code a, b;
  const auto key = std::tuple(file, fs::last_write_time(file, a), fs::file_size(file, b));
  static std::mutex mutex;
  static std::optional<std::pair<std::remove_const_t<decltype(key)>, Library>> kept;
  std::lock_guard lock(mutex);
  if (!kept || kept->first != key) {
    kept.emplace(key, parse(*folder, read_file(file).text.value_or("")));
  }
  return kept->second;
}

std::optional<fs::path> served_file(std::string_view path) {
  const Library library = load();
  const auto file = library.dir.empty() ? std::nullopt : resolve_inside(library.dir, path);
  if (!file) return std::nullopt;
  const auto is_this = [&](std::string_view other) {
    return resolve_inside(library.dir, other) == file;
  };
  const bool listed =
      std::ranges::any_of(library.sfx, [&](const auto& sfx) { return sfx.second == *file; }) ||
      std::ranges::any_of(library.backgrounds,
                          [&](const Background& b) { return is_this(b.file) || is_this(b.thumb); });
  if (!listed) return std::nullopt;
  return file;
}

std::vector<Sfx> all_sfx(const Tools& tools) {
  std::vector<Sfx> list;
  for (auto& [sfx, file] : engine_sfx(tools)) list.push_back(std::move(sfx));
  const std::size_t own = list.size();
  for (auto& [sfx, file] : load().sfx) {
    const auto end = list.begin() + static_cast<std::ptrdiff_t>(own);
    if (std::find_if(list.begin(), end, [&](const Sfx& s) { return s.name == sfx.name; }) == end) {
      list.push_back(std::move(sfx));
    }
  }
  return list;
}

std::optional<fs::path> sfx_path(const Tools& tools, std::string_view given) {
  const std::string_view name = without_mp3(given);
  if (!plain_name(given)) return std::nullopt;
  for (const auto& list : {engine_sfx(tools), load().sfx}) {
    for (const auto& [sfx, file] : list) {
      if (sfx.name == name) return file;
    }
  }
  return std::nullopt;
}

std::string sfx_label(std::string_view name) {
  std::string label;
  bool first = true;
  for (const char c : name) {
    if (c == '-' || c == '_' || c == ' ') {
      first = true;
      continue;
    }
    if (first && !label.empty()) label += ' ';
    label += first && c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c;
    first = false;
  }
  return label;
}

std::string sfx_category(std::string_view name) {
  const std::string lower = lower_ascii(name);
  for (const auto& category : categories()) {
    if (std::ranges::any_of(category.words, [&](std::string_view word) {
          return lower.find(word) != std::string::npos;
        })) {
      return std::string(category.name);
    }
  }
  return "Other";
}

std::vector<std::pair<Sfx, std::string>> parse_sfx_manifest(std::string_view json) {
  std::vector<std::pair<Sfx, std::string>> list;
  const auto manifest = parse_json(json);
  if (!manifest || !manifest->is_object()) return list;
  for (const auto& [name, entry] : manifest->items()) {
    const std::string file = s(entry, "file");
    if (!plain_name(name) || !plain_name(file)) continue;
    std::string description = s(entry, "description");
    for (const std::string_view dash : {" — ", " - "}) {
      description = description.substr(0, description.find(dash));
    }
    const Json* duration = member(entry, "duration");
    list.emplace_back(Sfx{name, sfx_label(name), sfx_category(name),
                          duration && duration->is_number() ? duration->get<double>() : 0,
                          std::string(trim(description))},
                      file);
  }
  std::ranges::stable_sort(list, {}, [](const auto& entry) {
    return std::pair(order_of(entry.first.category), entry.first.name);
  });
  return list;
}

}  // namespace ovr::library
