/*
 * Shows file panels one at a time and answers each request with the chosen paths as JSON. Requests
 * wait in `waiting_`; the front one belongs to the panel in `shown_` and stays in the queue until
 * it is answered. `show_next` builds the panel, its "response" signal leads to `answer`, and that
 * replies and shows the next one. When saving over an existing file, `answer` stops halfway and is
 * called again once the person has agreed.
 */
#include "app/window/gtk/panels.h"

#include <algorithm>
#include <filesystem>

#include "ovr-core/file_kinds.h"
#include "ovr-core/json.h"
#include "ovr-core/names.h"
#include "ovr-core/text.h"
#include "ovr-media/render_options.h"

namespace ovr::window {
namespace {

struct Kind {
  const char* name;
  std::vector<std::string> extensions;
};
Kind kind_of(const std::string& asked) {
  if (asked == "cube") return {"Look file", {"cube"}};
  // "audio" and "image" take only the file kinds of that name. Any other text that gets here takes
  // them all.
  const bool one = asked == "audio" || asked == "image";
  Kind kind{asked == "audio"   ? "Sound"
            : asked == "image" ? "Picture"
                               : "Video, sound or picture",
            {}};
  for (const FileKind& file : file_kinds()) {
    if (!one || file.kind == asked) kind.extensions.emplace_back(file.extension);
  }
  return kind;
}

// By a function, because patterns would hide IMG_1.MOV.
void add_filter(GtkFileChooser* chooser, const Kind& kind) {
  // The filter outlives `kind`, so it gets its own copy of the list; GTK calls the last function
  // to delete that copy together with the filter.
  GtkFileFilter* filter = gtk_file_filter_new();
  gtk_file_filter_set_name(filter, kind.name);
  gtk_file_filter_add_custom(
      filter, GTK_FILE_FILTER_FILENAME,
      [](const GtkFileFilterInfo* info, gpointer data) -> gboolean {
        const auto& extensions = *static_cast<const std::vector<std::string>*>(data);
        return info->filename &&
               std::ranges::find(extensions, extension_of(info->filename)) != extensions.end();
      },
      new std::vector<std::string>(kind.extensions),
      [](gpointer data) { delete static_cast<std::vector<std::string>*>(data); });
  gtk_file_chooser_add_filter(chooser, filter);
}

// With a folder among several picked files, the panel's button does nothing and does not say why.
void leave_folders_out(GtkFileChooser* chooser, gpointer) {
  GSList* list = gtk_file_chooser_get_filenames(chooser);
  const auto self = reinterpret_cast<gpointer>(leave_folders_out);
  // Unselecting a file emits "selection-changed" again, which would call this function from within
  // itself. Blocking matches function and data, so the null here must be the same as where the
  // signal is connected.
  g_signal_handlers_block_by_func(chooser, self, nullptr);
  // A folder that is picked alone stays selected; the loop runs only from two entries on.
  for (GSList* file = list && list->next ? list : nullptr; file; file = file->next) {
    const char* path = static_cast<char*>(file->data);
    std::error_code ignored;
    if (std::filesystem::is_directory(path, ignored)) {
      gtk_file_chooser_unselect_filename(chooser, path);
    }
  }
  g_signal_handlers_unblock_by_func(chooser, self, nullptr);
  g_slist_free_full(list, g_free);
}

// By itself the panel is as high as its font wants, and its buttons lie below a small screen.
void keep_on_screen(GtkWidget* panel, GtkWindow* parent) {
  // A parent that is not realised has no window yet, and then the panel gets no limit.
  GdkWindow* window = gtk_widget_get_window(GTK_WIDGET(parent));
  if (!window) return;
  GdkRectangle frame, space;
  gdk_window_get_frame_extents(window, &frame);
  gdk_monitor_get_workarea(
      gdk_display_get_monitor_at_window(gdk_window_get_display(window), window), &space);
  GdkGeometry most{};
  // The panel is not on the screen yet, so the parent's frame stands in for its own. With a work
  // area 720 high, a parent frame of 637 and its content of 600, the panel may be 720 - 37 = 683
  // high.
  most.max_width = space.width - (frame.width - gdk_window_get_width(window));
  most.max_height = space.height - (frame.height - gdk_window_get_height(window));
  gtk_window_set_geometry_hints(GTK_WINDOW(panel), nullptr, &most, GDK_HINT_MAX_SIZE);
}

}  // namespace

void Panels::ask(const DialogReq& request, Reply reply) {
  waiting_.push_back({request, std::move(reply)});
  // The request on show is still in the queue, so a size of one means that no other panel is open.
  if (waiting_.size() == 1) show_next();
}

void Panels::close_all() {
  waiting_.clear();  // dropping a reply answers it
  // The queue is empty by now, so no further panel follows. `shown_` is cleared first, and a
  // response that came during the destruction would end at the first line of `answer`.
  if (GtkWidget* panel = std::exchange(shown_, nullptr)) gtk_widget_destroy(panel);
}

void Panels::show_next() {
  if (waiting_.empty()) return;
  const DialogReq& request = waiting_.front().request;
  const auto* open = std::get_if<OpenPanel>(&request);
  const auto* save = std::get_if<SavePanel>(&request);
  // Left empty for opening files and choosing folders, by which `answer` knows that it has no
  // extension to add and nothing to replace.
  extension_.clear();
  std::string title = "Choose a folder";
  if (open) title = open->multiple ? "Choose files" : "Choose a file";
  if (save) {
    const auto dot = save->name.rfind('.');
    extension_ = save->extension;
    // Without a given extension the one in the name counts: "trip.mov" gives "mov", while "trip"
    // and "trip." both end up with "mp4".
    if (extension_.empty() && dot != std::string::npos) extension_ = save->name.substr(dot + 1);
    if (extension_.empty()) extension_ = "mp4";
    title = extension_ == "cube" ? "Save the look file" : "Save the video";
  }
  const GtkFileChooserAction action = save   ? GTK_FILE_CHOOSER_ACTION_SAVE
                                      : open ? GTK_FILE_CHOOSER_ACTION_OPEN
                                             : GTK_FILE_CHOOSER_ACTION_SELECT_FOLDER;
  shown_ =
      gtk_file_chooser_dialog_new(title.c_str(), parent_, action, "Cancel", GTK_RESPONSE_CANCEL,
                                  save ? "Save" : "Choose", GTK_RESPONSE_ACCEPT, nullptr);
  GtkFileChooser* chooser = GTK_FILE_CHOOSER(shown_);
  gtk_dialog_set_default_response(GTK_DIALOG(shown_), GTK_RESPONSE_ACCEPT);
  gtk_window_set_modal(GTK_WINDOW(shown_), TRUE);
  // By itself the panel begins with "Recent", which is empty or long.
  const std::string folder = folder_.empty() ? g_get_home_dir() : folder_;
  gtk_file_chooser_set_current_folder(chooser, folder.c_str());
  if (open) {
    add_filter(chooser, kind_of(open->kind));
    gtk_file_chooser_set_select_multiple(chooser, open->multiple);
    if (open->multiple) {
      g_signal_connect(chooser, "selection-changed", G_CALLBACK(leave_folders_out), nullptr);
    }
  }
  if (save) {
    // The filter gets the extension in lower case, while `extension_` keeps its case for the name
    // that `answer` completes.
    add_filter(chooser, {extension_ == "cube" ? "Look file" : "Video", {lower_ascii(extension_)}});
    // Never that of a file that is there, which may be the person's own video.
    const auto free = render::free_path(std::filesystem::path(folder) / save->name);
    gtk_file_chooser_set_current_name(chooser, to_utf8(free.filename().string()).c_str());
  }
  g_signal_connect(
      shown_, "response",
      G_CALLBACK(+[](GtkDialog*, gint response, Panels* self) { self->answer(response); }), this);
  keep_on_screen(shown_, parent_);
  gtk_widget_show_all(shown_);
  gtk_window_present(GTK_WINDOW(shown_));
}

// The final name, with its extension, is what the person is asked about.
bool Panels::may_replace(const std::string& path) {
  // True means that the path is free and saving can go on at once. Otherwise the question is
  // opened and false comes back without waiting for the person.
  std::error_code ignored;
  if (!std::filesystem::exists(path, ignored)) return true;
  GtkWidget* question = gtk_message_dialog_new(
      GTK_WINDOW(shown_),
      static_cast<GtkDialogFlags>(GTK_DIALOG_MODAL | GTK_DIALOG_DESTROY_WITH_PARENT),
      GTK_MESSAGE_QUESTION, GTK_BUTTONS_NONE, "“%s” already exists. Do you want to replace it?",
      to_utf8(std::filesystem::path(path).filename().string()).c_str());
  gtk_dialog_add_buttons(GTK_DIALOG(question), "Cancel", GTK_RESPONSE_CANCEL, "Replace",
                         GTK_RESPONSE_ACCEPT, nullptr);
  gtk_dialog_set_default_response(GTK_DIALOG(question), GTK_RESPONSE_CANCEL);
  g_signal_connect(question, "response",
                   G_CALLBACK(+[](GtkWidget* dialog, gint response, Panels* self) {
                     gtk_widget_destroy(dialog);
                     // APPLY comes only from here and means that replacing is agreed. `answer`
                     // then reads the path from the panel anew. On Cancel the panel stays open for
                     // another name.
                     if (response == GTK_RESPONSE_ACCEPT) self->answer(GTK_RESPONSE_APPLY);
                   }),
                   this);
  gtk_widget_show_all(question);
  return false;
}

void Panels::answer(int response) {
  if (!shown_ || waiting_.empty()) return;
  const DialogReq& request = waiting_.front().request;
  GtkFileChooser* chooser = GTK_FILE_CHOOSER(shown_);
  std::vector<std::string> paths;
  // Any other response, such as closing the panel, leaves `paths` empty and so counts as a cancel.
  if (response == GTK_RESPONSE_ACCEPT || response == GTK_RESPONSE_APPLY) {
    GSList* list = gtk_file_chooser_get_filenames(chooser);
    for (GSList* file = list; file; file = file->next) {
      paths.emplace_back(static_cast<char*>(file->data));
    }
    g_slist_free_full(list, g_free);
    // The next panel starts in this folder, even if the person then declines to replace the file.
    if (!paths.empty()) folder_ = std::filesystem::path(paths[0]).parent_path();
  }
  if (!extension_.empty() && !paths.empty()) {
    // "clip" becomes "clip.mp4", while "CLIP.MP4" stays as it is. This must come before the test
    // for an existing file, which needs the final name.
    if (!lower_ascii(paths[0]).ends_with("." + lower_ascii(extension_)))
      paths[0] += "." + extension_;
    if (response != GTK_RESPONSE_APPLY && !may_replace(paths[0])) return;
  }
  Json answer;
  if (std::holds_alternative<OpenPanel>(request)) {
    answer["paths"] = Json::array();
    for (const auto& path : paths) answer["paths"].push_back(to_utf8(path));
  } else {
    // A cancelled panel gives null here, and an empty list for files to open.
    answer["path"] = paths.empty() ? Json() : Json(to_utf8(paths[0]));
  }
  // `request` refers to the front entry and must not be used after the pop. The old entry and its
  // panel go before the reply is given, so `show_next` finds the next request at the front.
  const Reply reply = std::move(waiting_.front().reply);
  waiting_.pop_front();
  gtk_widget_destroy(std::exchange(shown_, nullptr));
  reply->set_value(answer);
  show_next();
}

}  // namespace ovr::window
