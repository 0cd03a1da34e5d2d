#include "app/routes.h"

#include <algorithm>
#include <unordered_map>

#include "app/assistants/guide.h"
#include "app/assistants/project_requests.h"
#include "app/assistants/requests.h"
#include "app/assistants/show.h"
#include "app/exports/requests.h"
#include "app/projects/copies.h"
#include "app/projects/import.h"
#include "app/projects/library_requests.h"
#include "app/projects/looks.h"
#include "app/projects/media_files.h"
#include "app/projects/relink.h"
#include "app/projects/requests.h"
#include "app/projects/sequence_import.h"
#include "app/projects/storage.h"
#include "app/requests.h"

namespace ovr {
namespace {

constexpr std::string_view kCaptions = "Captions from speech are";
constexpr std::string_view kComponents = "Components are";
constexpr std::string_view kCompositions = "HTML compositions are";
constexpr std::string_view kCutouts = "Background removal is";
constexpr std::string_view kDownloads = "Downloads of missing tools are";
constexpr std::string_view kFonts = "Fonts of this Mac are";
constexpr std::string_view kMusic = "Beat finding is";
constexpr std::string_view kPauses = "Pause cutting is";
constexpr std::string_view kReferences = "Reference videos are";
constexpr std::string_view kReviews = "Review checks are";
constexpr std::string_view kSounds = "Sound packs are";
constexpr std::string_view kUpdates = "Updates are";

// Every request, by area.
constexpr RouteRow kRoutes[] = {
    {"app.status", app_status},
    {"app.quit", app_quit},
    {"app.reveal", app_reveal},
    {"app.pickFiles", app_pick_files},
    {"app.pickFolder", app_pick_folder},
    {"app.pickSave", app_pick_save},
    {"app.imageData", app_image_data},
    {"app.openExternal", app_open_external},
    {"app.setMenuState", app_set_menu_state},
    {"app.setupMissing", nullptr, kDownloads},
    {"app.setupEngine", app_setup_engine},
    {"window.fullscreen", window_fullscreen},
    {"window.show", window_show},
    {"debug.eval", debug_eval},
    {"debug.window", debug_window},
    {"settings.get", settings_get},
    {"settings.set", settings_set},

    {"lut.read", lut_read},
    {"lut.import", lut_import},
    {"lut.export", lut_export},
    {"lut.remove", lut_remove},
    {"library.backgrounds", library_backgrounds},
    {"library.addBackground", library_add_background},
    {"sfx.list", sfx_list},
    {"fonts.list", nullptr, kFonts},

    {"project.list", project_list},
    {"project.open", project_open, {}, project_open_text},
    {"project.save", project_save},
    {"project.create", project_create},
    {"project.rename", project_rename},
    {"project.delete", project_delete},
    {"project.snapshot", project_snapshot},
    {"project.toComposition", nullptr, kCompositions},

    {"media.import", media_import},
    {"media.importUrl", media_import_url},
    {"media.status", media_status},
    {"media.locate", media_locate},
    {"media.replace", media_replace},
    {"media.reverse", media_reverse},
    {"media.prepare", media_prepare},
    {"media.clean", media_clean},
    {"media.sound", media_sound},
    {"media.sharpPreview", media_sharp_preview},
    {"media.freezeFrame", media_freeze_frame},

    {"jobs.get", jobs_get},
    {"jobs.cancel", jobs_cancel},
    {"jobs.running", jobs_running},

    {"render.start", render_start},
    {"captions.transcribe", nullptr, kCaptions},
    {"autocut.run", nullptr, kPauses},
    {"music.beats", nullptr, kMusic},
    {"music.snap", nullptr, kMusic},
    {"review.pace", nullptr, kReviews},
    {"review.delivery", nullptr, kReviews},

    {"update.status", nullptr, kUpdates},
    {"update.check", nullptr, kUpdates},
    {"update.download", nullptr, kUpdates},
    {"update.cancel", nullptr, kUpdates},
    {"update.install", nullptr, kUpdates},
    {"update.skip", nullptr, kUpdates},
    {"update.unskip", nullptr, kUpdates},
    {"update.remindLater", nullptr, kUpdates},
    {"update.setAutoCheck", nullptr, kUpdates},

    {"hf.list", nullptr, kCompositions},
    {"hf.open", nullptr, kCompositions},
    {"hf.edit", nullptr, kCompositions},
    {"hf.undo", nullptr, kCompositions},
    {"hf.redo", nullptr, kCompositions},
    {"hf.mark", nullptr, kCompositions},
    {"hf.changes", nullptr, kCompositions},
    {"hf.add", nullptr, kCompositions},
    {"hf.new", nullptr, kCompositions},
    {"hf.remove", nullptr, kCompositions},
    {"hf.write", nullptr, kCompositions},
    {"hf.run", nullptr, kCompositions},
    {"hf.snapshot", nullptr, kCompositions},
    {"hf.render", nullptr, kCompositions},
    {"hf.previewStatus", nullptr, kCompositions},

    {"agent.invoke", agent_invoke},
    {"agent.log", agent_log},
    {"agent.activity", agent_activity},
    {"agent.guide", agent_guide},
    {"agent.catalog", nullptr, "The catalogue for assistants is"},
    {"agent.show", agent_show},
    {"agent.projectGet", agent_project_get},
    {"agent.projectUpdate", agent_project_update},
    {"agent.status", nullptr, "Connecting assistants is"},
    {"agent.connect", nullptr, "Connecting assistants is"},

    {"storage.list", storage_list},
    {"storage.clear", storage_clear},

    {"reference.list", nullptr, kReferences},
    {"reference.get", nullptr, kReferences},
    {"reference.add", nullptr, kReferences},
    {"reference.prepare", nullptr, kReferences},
    {"reference.download", nullptr, kReferences},
    {"reference.remove", nullptr, kReferences},
    {"reference.analyse", nullptr, kReferences},
    {"reference.suggest", nullptr, kReferences},
    {"reference.matchLook", nullptr, kReferences},
    {"reference.frames", nullptr, kReferences},

    {"cutout.status", nullptr, kCutouts},
    {"cutout.prepare", nullptr, kCutouts},

    {"component.putFile", nullptr, kComponents},
    {"component.files", nullptr, kComponents},
    {"component.removeFiles", nullptr, kComponents},
    {"component.check", nullptr, kComponents},
    {"component.write", nullptr, kComponents},
    {"component.list", nullptr, kComponents},
    {"component.library", nullptr, kComponents},
    {"component.libraryRemove", nullptr, kComponents},
    {"component.libraryRename", nullptr, kComponents},
    {"component.libraryReveal", nullptr, kComponents},
    {"component.use", nullptr, kComponents},
    {"component.import", nullptr, kComponents},
    {"component.update", nullptr, kComponents},
    {"component.save", nullptr, kComponents},

    {"sounds.packs", nullptr, kSounds},
    {"sounds.addPack", nullptr, kSounds},
    {"sounds.removePack", nullptr, kSounds},
    {"sounds.licence", nullptr, kSounds},
    {"sounds.license", nullptr, kSounds},
    {"sounds.reveal", nullptr, kSounds},
    {"sounds.useInProject", nullptr, kSounds},

    {"sequence.sources", sequence_sources},
    {"sequence.import", sequence_import},
    {"sequence.add", sequence_add},
};

// Every file that GET answers, in the order of matching. What matches no row is a file of the page.
constexpr FileRow kFiles[] = {
    {"media/", media_route},
    {"comp/", nullptr},
    {"complib/", nullptr},
    {"ref/", nullptr},
    {"sfx/", sfx_route},
    {"sounds/", nullptr},
    {"library/", library_route},
    {"font/", nullptr},
    {"hf/", nullptr},
    {"vendor/gsap.min.js", gsap_route},
    {"vendor/hyperframes-player.js", nullptr},
};

}  // namespace

std::span<const RouteRow> routes() { return kRoutes; }

const RouteRow* find_route(std::string_view name) {
  static const auto index = [] {
    std::unordered_map<std::string_view, const RouteRow*> map;
    for (const auto& row : kRoutes) map.emplace(row.name, &row);
    return map;
  }();
  const auto found = index.find(name);
  return found == index.end() ? nullptr : found->second;
}

const FileRow* find_file_route(std::string_view path) {
  const auto row = std::ranges::find_if(kFiles, [&](const FileRow& r) {
    return r.prefix.ends_with('/') ? path.starts_with(r.prefix) : path == r.prefix;
  });
  return row == std::end(kFiles) ? nullptr : row;
}

}  // namespace ovr
