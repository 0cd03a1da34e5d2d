/*
 * Answers the requests about sound packs: listing, adding, showing, removing, and using one sound
 * in a project. Nothing about packs is kept in memory, so each request finds the folder with
 * pack_dir or list and reads its pack.json afresh. Adding runs as a job, while the other requests
 * do their work before they answer. A sound goes into a project in two steps: its file is copied
 * into the project's own folder, and that copy is then imported as media, so the project doesn't
 * depend on the pack afterwards.
 */
#include "app/sounds/requests.h"

#include <sodium.h>

#include <algorithm>
#include <set>

#include "app/projects/copy_into.h"
#include "app/projects/import.h"
#include "app/projects/media_files.h"
#include "app/projects/requests.h"
#include "app/requests.h"
#include "app/sounds/add.h"
#include "app/sounds/store.h"
#include "ovr-core/download.h"
#include "ovr-core/environment.h"
#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/random.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-media/library.h"
#include "ovr-media/make_file.h"

namespace ovr {
namespace fs = std::filesystem;
using namespace sounds;
namespace {

constexpr const char* kNoPack = "This sound pack was not found.";
constexpr const char* kNotAdded = "Could not add the sound.";

Json item_json(const Item& item, const std::string& id, const Pack& pack) {
  return {{"id", item.id},
          {"label", item.label},
          {"category", item.category},
          {"duration", item.duration},
          {"file", item.file},
          {"pack", id},
          {"packName", pack.name},
          {"url", "sounds/" + id + "/" + item.file}};
}

Json pack_json(const fs::path& folder, const std::string& id, const Pack& pack) {
  std::uint64_t bytes = 0;
  Json items = Json::array();
  for (const auto& item : pack.items) {
    std::error_code error;
    const auto size = fs::file_size(folder / item.file, error);
    // A file whose size can't be read counts as 0 bytes, so that one missing sound doesn't spoil
    // the whole list.
    bytes += error ? 0 : size;
    items.push_back(item_json(item, id, pack));
  }
  return {{"id", id},
          {"name", pack.name},
          {"added", pack.added},
          {"source", pack.source},
          {"license", pack.license ? Json(*pack.license) : Json()},
          {"count", pack.items.size()},
          {"bytes", bytes},
          {"items", std::move(items)}};
}

// The project's own copy of a sound. A copy that holds something else is never replaced: clips that
// were placed earlier play it.
Result<fs::path> own_copy(const ProjectDir& project, const fs::path& file,
                          const std::string& stem) {
  const fs::path folder = project.path() / "sounds";
  // The folder has to exist before anything is copied into it.
  if (const auto made = project.make(folder); !made) return fail(plain(kNotAdded, made.error()));
  const auto sum = sha256_file(file);
  if (!sum) return fail(kNotAdded);
  fs::path copy = folder / (stem + ".mp3");
  // Other contents under the plain name lead to a second name with the first 8 characters of the
  // new sum, such as "pk--birds--tweet--1a2b3c4d.mp3" beside "pk--birds--tweet.mp3". An old copy
  // whose sum can't be taken is treated as different too.
  if (is_file(copy) && sha256_file(copy) != sum)
    copy = folder / (stem + "--" + sum->substr(0, 8) + ".mp3");
  // A file that is here by now has the same contents or carries their sum in its name, so using a
  // sound twice makes no second copy.
  if (is_file(copy)) return copy;
  if (const auto copied = copy_into(copy, file, {}, Cancel(), kNotAdded); !copied) {
    return fail(copied.error());
  }
  return copy;
}

}  // namespace

Result<Json> sounds_packs(App&, const Json&) {
  const fs::path root = sounds_dir();
  Json packs = Json::array();
  for (const auto& [id, pack] : list(root)) packs.push_back(pack_json(root / id, id, pack));
  return Json{{"folder", to_utf8(root.string())}, {"packs", std::move(packs)}};
}

Result<Json> sounds_add_pack(App& app, const Json& args) {
  const fs::path folder = s(args, "path");
  std::error_code error;
  // A relative path would depend on the folder that the app happens to run in, so it is refused.
  if (!folder.is_absolute() || !fs::is_directory(folder, error)) {
    return fail("Choose a folder with sound files in it.");
  }
  const std::string typed = s(args, "name");
  // A name of nothing but white space counts as not given; another one is passed on as it was
  // typed.
  const std::optional<std::string> name = trim(typed).empty() ? std::nullopt : std::optional(typed);
  // The job captures copies of folder, name and tools, because it may still run after this
  // function has returned and its locals are gone.
  return app.jobs.start("sounds", "", [=, tools = app.tools()](const Ctx& ctx) -> Result<Json> {
    const auto added = add_pack(tools, sounds_dir(), folder, name, ctx.report(), ctx.cancel);
    if (!added) return fail(added.error());
    return Json(*added);
  });
}

Result<Json> sounds_licence(App&, const Json& args) {
  const std::string id = s(args, "id");
  const auto folder = pack_dir(sounds_dir(), id);
  const auto pack = folder ? read_pack(*folder) : std::nullopt;
  if (!pack) return fail(kNoPack);
  if (!pack->license) return fail("This pack came without a licence text.");
  // The name comes out of pack.json, so it is resolved against the pack's folder instead of being
  // joined to it directly.
  const auto file = library::resolve_inside(*folder, *pack->license);
  if (!file) return fail("The licence text is missing.");
  const auto text = read_text(*file);
  if (!text) return fail(text.error());
  return Json{{"pack", id}, {"name", pack->name}, {"file", *pack->license}, {"text", *text}};
}

Result<Json> sounds_reveal(App& app, const Json& args) {
  fs::path folder = sounds_dir();
  // Without an id the folder of all packs is shown, and it is made first, since it may not exist
  // before the first pack is added. A pack's own folder is never made here: pack_dir only finds
  // those that exist.
  if (const std::string id = s(args, "id"); !id.empty()) {
    const auto pack = pack_dir(folder, id);
    if (!pack) return fail(kNoPack);
    folder = *pack;
  } else {
    std::error_code error;
    fs::create_directories(folder, error);
    if (error) return fail(plain("Could not make the sound packs folder.", error));
  }
  return app_reveal(app, Json{{"path", folder.string()}});
}

Result<Json> sounds_remove_pack(App&, const Json& args) {
  const std::string id = s(args, "id");
  const auto folder = pack_dir(sounds_dir(), id);
  if (!folder) return fail(kNoPack);
  const auto pack = read_pack(*folder);
  // A pack whose pack.json can't be read can still be removed; its id then stands in for the name.
  const std::string name = pack ? pack->name : id;
  const auto trash = env("OVR_SOUNDS_TRASH_DIR");
  bool gone = false;
  // The variable replaces the system's Trash with a folder of its own. The random ending keeps a
  // pack that is removed, added and removed again from meeting its earlier self there. A rename
  // can't cross file systems, and such a failure is reported like the others.
  if (trash && !trim(*trash).empty()) {
    std::error_code error;
    fs::create_directories(*trash, error);
    if (!error) fs::rename(*folder, fs::path(*trash) / (id + "-" + random_hex(3)), error);
    gone = !error;
  } else {
    gone = move_to_trash(*folder).has_value();
  }
  if (!gone) return fail("Could not move the pack \"" + name + "\" to the Trash.");
  return Json{{"removed", id}, {"name", name}};
}

Result<Json> sounds_use_in_project(App& app, const Json& args) {
  const auto project = store_of(app).dir(s(args, "projectId"));
  if (!project) return fail(project.error());
  const std::string pack_id = s(args, "pack"), id = s(args, "id");
  const auto folder = pack_dir(sounds_dir(), pack_id);
  if (!folder) return fail("This sound pack was not found. Add it again, then try once more.");
  const auto pack = read_pack(*folder);
  if (!pack) return fail(kNoPack);
  const auto item = std::ranges::find(pack->items, id, &Item::id);
  if (item == pack->items.end()) return fail("This sound is not in the pack.");
  const auto file = library::resolve_inside(*folder, item->file);
  if (!file) return fail("This sound file is missing.");
  // Pack and sound id are both in the name, so sounds with equal ids from two packs get separate
  // copies.
  const auto copy = own_copy(*project, *file, "pk--" + pack_id + "--" + id);
  if (!copy) return fail(copy.error());
  const auto known = media_id(*copy);
  const auto cache = known ? project->cache_dir(*known) : fail("");
  const auto earlier = cache ? read_meta(*cache) : std::nullopt;
  // An earlier import is used again only if it was made from this very copy and its audio file is
  // there and not empty. In the other cases the copy is imported anew.
  if (earlier && earlier->path == *copy && exists_nonempty(*cache / "audio.m4a")) {
    return Json{{"media", *earlier}};
  }
  // An empty label is passed as no name at all, not as an empty one.
  const auto name = item->label.empty() ? std::nullopt : std::optional(item->label);
  const auto media = import_one(app.tools(), *project, *copy, name, {}, Cancel());
  if (!media) return fail(media.error());
  return Json{{"media", *media}};
}

std::optional<Served> sounds_route(App&, std::string_view rest) {
  // Only files that a readable pack lists are found; for others, even if they lie in the folder,
  // the answer is empty.
  const auto file = served_file(sounds_dir(), rest);
  if (!file) return std::nullopt;
  return Served{.body = *file};
}

Json sound_pack_catalogue() {
  Json packs = Json::array();
  for (const auto& [id, pack] : list(sounds_dir())) {
    // The set names each category once and in sorted order, however many sounds share it.
    std::set<std::string> groups;
    for (const auto& item : pack.items) groups.insert(item.category);
    packs.push_back(
        {{"id", id}, {"name", pack.name}, {"count", pack.items.size()}, {"categories", groups}});
  }
  return packs;
}

}  // namespace ovr
