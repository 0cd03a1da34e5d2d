#include "app/sounds/add.h"

#include <sys/stat.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <map>
#include <mutex>
#include <set>

#include "app/sounds/convert.h"
#include "app/sounds/store.h"
#include "app/sounds/text.h"
#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/names.h"
#include "ovr-core/parallel.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-core/walk.h"

namespace ovr::sounds {
namespace {

constexpr std::size_t kAtOnce = 4;
constexpr std::uintmax_t kTextMax = 204800;
constexpr std::string_view kKinds[] = {"wav", "mp3", "m4a", "aac", "aif", "aiff", "flac", "ogg"};

// One sound on its way into the pack.
struct Plan {
  fs::path from;
  Item item;
  const Item* old = nullptr;  // the same sound in the pack as it was
  enum { Waiting, Unchanged, Added, Updated, Kept, Skipped } end = Waiting;
};

std::string last_part(const fs::path& path) { return to_utf8(path.filename().string()); }

std::string pack_name(const std::optional<std::string>& typed, const Pack* old,
                      const fs::path& folder) {
  std::string name;
  for (const auto part : split(typed.value_or(""), ' ')) {
    if (!trim(part).empty()) name += (name.empty() ? "" : " ") + std::string(trim(part));
  }
  if (name.empty()) name = old ? old->name : last_part(folder);
  name = trim(cut_chars(name, 80));
  return name.empty() ? "Sound pack" : name;
}

std::string free_id(const fs::path& root, const std::string& name) {
  const std::string slugged = slug(name, 60), base = slugged.empty() ? "pack" : slugged;
  std::error_code error;
  std::string id = base;
  for (int n = 2; fs::exists(fs::symlink_status(root / id, error)); ++n) {
    id = base + "-" + std::to_string(n);
  }
  return id;
}

std::vector<Found> sounds_in(const fs::path& folder, const std::vector<fs::path>& left_out) {
  std::vector<Found> found;
  for (auto& one : walk({folder}).files) {
    const bool sound = std::ranges::find(kKinds, extension_of(one.path)) != std::end(kKinds);
    // Ovrel's own copies are no sources, wherever the person keeps them.
    const bool own = std::ranges::any_of(
        left_out, [&](const fs::path& place) { return lies_in(one.path, place); });
    if (sound && !own) found.push_back(std::move(one));
  }
  return found;
}

std::vector<Plan> make_plan(const std::vector<Found>& found, const fs::path& folder,
                            const Pack* old) {
  std::vector<std::string> stems;
  std::vector<Chain> below;
  for (const auto& one : found) {
    stems.push_back(to_utf8(one.path.stem().string()));
    below.emplace_back(one.folders.begin() + 1, one.folders.end());
  }
  const auto groups = categories(below);
  const std::string prefix = pack_prefix(stems);

  std::map<std::string, const Item*> known;  // by the path of their source
  std::set<std::string> taken;
  for (const auto& item : old ? old->items : std::vector<Item>()) taken.insert(item.id);
  if (old) {
    for (const auto& item : old->items) {
      if (!item.source.empty()) known.emplace(item.source, &item);
    }
  }
  std::vector<Plan> plan;
  for (std::size_t i = 0; i < found.size(); ++i) {
    Plan one{.from = found[i].path, .item = {}};
    one.item.source = to_utf8(found[i].path.lexically_relative(folder).string());
    one.item.label = clean_label(stems[i], found[i].folders, prefix);
    one.item.category = groups[i];
    if (const auto before = known.find(one.item.source); before != known.end()) {
      one.old = before->second;
      one.item.id = one.old->id;
    } else {
      std::string words;
      for (const auto& name : below[i]) words += name + " ";
      const std::string slugged = slug(words + stems[i], 90);
      const std::string base = slugged.empty() ? "sound" : slugged;
      one.item.id = base;
      for (int n = 2; !taken.insert(one.item.id).second; ++n) {
        one.item.id = base + "-" + std::to_string(n);
      }
    }
    one.item.file = one.item.id + ".mp3";
    struct stat info {};
    if (::stat(one.from.c_str(), &info) == 0) {
      one.item.size = static_cast<std::uint64_t>(info.st_size);
      one.item.changed = static_cast<std::uint64_t>(std::max<time_t>(0, info.st_mtime));
    }
    plan.push_back(std::move(one));
  }
  return plan;
}

/** Whether a source was written again in the second in which its copy was made. */
bool changed_since(const fs::path& source, const fs::path& copy) {
  std::error_code failed, also;
  const auto later = fs::last_write_time(source, failed) - fs::last_write_time(copy, also);
  return !failed && !also && later > later.zero() && later < std::chrono::seconds(1);
}

void make_one(const Tools& tools, const fs::path& pack, Plan& one, const Cancel& cancel) {
  const fs::path target = pack / one.item.file;
  const bool there = is_file(target);
  if (one.old && there && one.old->duration > 0 && one.old->size == one.item.size &&
      one.old->changed == one.item.changed && !changed_since(one.from, target)) {
    one.item.duration = one.old->duration;
    one.end = Plan::Unchanged;
    return;
  }
  const auto length = convert_sound(tools, one.from, target, cancel);
  if (length) {
    one.item.duration = *length;
    one.end = one.old ? Plan::Updated : Plan::Added;
    return;
  }
  if (cancel.is_cancelled()) return;
  log("sound pack: skipped " + one.from.string() + ": " + length.error());
  if (one.old && there) {
    // What cannot be read this time is still a good sound; the next run tries again.
    one.item = *one.old;
    one.end = Plan::Kept;
  } else {
    one.end = Plan::Skipped;
  }
}

// A file itself: a link could lead to any text of the person's.
bool is_plain(const fs::path& path) {
  std::error_code ignored;
  return fs::symlink_status(path, ignored).type() == fs::file_type::regular;
}

// Takes away what no longer belongs to the pack; answers how many sounds that were.
std::uint64_t clean(const fs::path& folder, const Pack& pack) {
  std::set<std::string> files;
  for (const auto& item : pack.items) files.insert(item.file);
  std::uint64_t removed = 0;
  for (const auto& path : entries(folder)) {
    const std::string name = path.filename().string();
    if (!is_plain(path) || files.contains(name) ||
        !(name.ends_with(".mp3") || name.starts_with('.')))
      continue;
    removed += !name.starts_with('.');
    std::error_code ignored;
    fs::remove(path, ignored);
  }
  return removed;
}

}  // namespace

void to_json(Json& json, const Added& a) {
  json = {{"pack", a.pack},       {"name", a.name},
          {"total", a.total},     {"added", a.added},
          {"updated", a.updated}, {"unchanged", a.unchanged},
          {"removed", a.removed}, {"skipped", a.skipped},
          {"bytes", a.bytes},     {"license", a.license ? Json(*a.license) : Json()}};
}

Result<Added> add_pack(const Tools& tools, const fs::path& root, const fs::path& given,
                       const std::optional<std::string>& typed, const Report& progress,
                       const Cancel& cancel) {
  std::error_code error;
  if (!given.is_absolute() || !fs::is_directory(given, error)) {
    return fail("Choose a folder with sound files in it.");
  }
  const fs::path folder = fs::canonical(given, error);
  if (error) return fail("This folder could not be read.");
  const fs::path own = fs::weakly_canonical(root, error);
  if (lies_in(folder, own)) {
    return fail(
        "This folder is already inside your sound packs. Choose the folder the sounds came from.");
  }
  progress(0, "Looking through the folder…");
  const auto found = sounds_in(folder, {own, fs::weakly_canonical(tools.projects_dir, error)});
  if (found.empty()) {
    return fail(
        "No sound files were found in this folder. Ovrel reads wav, mp3, m4a, aac, aif, flac and "
        "ogg.");
  }
  fs::create_directories(root, error);
  if (error) return fail(plain("Could not make the sound packs folder.", error));
  const std::string source = to_utf8(folder.string());
  const auto packs = list(root);
  const auto before =
      std::ranges::find(packs, source, [](const auto& one) { return one.second.source; });
  const Pack* old = before == packs.end() ? nullptr : &before->second;

  Pack pack{
      .name = pack_name(typed, old, folder), .added = old ? old->added : "", .source = source};
  if (pack.added.empty()) pack.added = now_iso();
  const std::string id = old ? before->first : free_id(root, pack.name);
  const fs::path place = root / id;
  fs::create_directories(place, error);
  if (error) return fail(plain("Could not make the folder for this pack.", error));
  // A new pack that comes to nothing leaves no folder.
  struct Keep {
    std::optional<fs::path> remove;
    ~Keep() {
      std::error_code ignored;
      if (remove) fs::remove_all(*remove, ignored);
    }
  } keep{old ? std::nullopt : std::optional(place)};

  std::vector<Plan> plan = make_plan(found, folder, old);
  std::atomic<std::size_t> next = 0;
  std::mutex lock;  // for the bar, which must not go back
  std::size_t begun = 0;
  in_parallel(std::min(kAtOnce, plan.size()), [&](std::size_t) {
    for (std::size_t i = next++; i < plan.size() && !cancel.is_cancelled(); i = next++) {
      {
        std::lock_guard guard(lock);
        progress(static_cast<double>(begun) / static_cast<double>(plan.size()),
                 "Adding " + std::to_string(begun + 1) + " of " + std::to_string(plan.size()) +
                     " sounds…");
        ++begun;
      }
      make_one(tools, place, plan[i], cancel);
    }
  });
  if (cancel.is_cancelled()) return fail(kCancelled);

  Added answer{.pack = id, .name = pack.name};
  for (auto& one : plan) {
    answer.added += one.end == Plan::Added;
    answer.updated += one.end == Plan::Updated;
    answer.unchanged += one.end == Plan::Unchanged || one.end == Plan::Kept;
    answer.skipped += one.end == Plan::Skipped;
    if (one.end != Plan::Skipped) pack.items.push_back(std::move(one.item));
  }
  if (pack.items.empty()) return fail("None of the files in this folder could be read as sounds.");
  for (const auto& text : find_texts(folder)) {
    const std::string name = last_part(text);
    fs::remove(place / name, error);
    if (fs::copy_file(text, place / name, error) && !pack.license) {
      pack.license = name;
    }
  }
  // Files go after nothing names them any more, never before.
  if (const auto saved = write_pack(place, pack); !saved) return fail(saved.error());
  keep.remove.reset();
  answer.removed = clean(place, pack);
  progress(1, "Done");
  answer.total = pack.items.size();
  answer.license = pack.license;
  for (const auto& item : pack.items) {
    const auto size = fs::file_size(place / item.file, error);
    answer.bytes += error ? 0 : size;
  }
  return answer;
}

std::vector<fs::path> find_texts(const fs::path& folder) {
  constexpr std::string_view kinds[] = {"", "md", "txt", "text", "markdown"};
  std::vector<std::pair<int, fs::path>> texts;
  for (const auto& path : entries(folder)) {
    const std::string name = path.filename().string(), lower = lower_text(last_part(path));
    const bool license = lower.starts_with("license") || lower.starts_with("licence");
    std::error_code error;
    const bool fits = (license || lower.starts_with("readme")) && name.size() <= 100 &&
                      !name.contains('\\') &&
                      std::ranges::find(kinds, extension_of(path)) != std::end(kinds) &&
                      is_plain(path) && fs::file_size(path, error) <= kTextMax;
    if (fits) texts.emplace_back(license ? 0 : 1, path);
  }
  std::ranges::sort(texts);
  std::vector<fs::path> paths;
  for (auto& [group, path] : texts) paths.push_back(std::move(path));
  return paths;
}

Result<std::string> read_text(const fs::path& path) {
  std::error_code error;
  const auto size = fs::file_size(path, error);
  if (error) return fail("The licence text is missing.");
  if (size > kTextMax) return fail("The licence text is too long to show here.");
  const auto text = read_file(path).text;
  if (!text) return fail("The licence text could not be read.");
  return to_utf8(*text);
}

}  // namespace ovr::sounds
