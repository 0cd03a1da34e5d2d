// The editor's window: the entry of the shared object.
#include <gtk/gtk.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <memory>

#include "app/assistants/show.h"
#include "app/quit_signals.h"
#include "app/server/ui_source.h"
#include "app/shutdown.h"
#include "app/updates/folder.h"
#include "app/window/gtk/menus.h"
#include "app/window/gtk/page.h"
#include "app/window/gtk/panels.h"
#include "app/window/gtk/post.h"
#include "app/window/gtk/splash_window.h"
#include "app/window/window.h"
#include "ovr-core/environment.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/names.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"

namespace ovr::window {
namespace {

// How long the page has to save, in ms. A person is asked then whether to wait on, but a program
// that asks gets no question, so the last changes would be lost.
constexpr guint kLongestSave = 6500;
constexpr guint kLongestUnasked = 20000;
// Also serves as a marker: leave() compares the problem with this text to tell a page that ran out
// of time from one that reported an error.
constexpr const char* kSilent = "The editor does not answer yet.";

// Set in install_hooks() and cleared in close(), both on the window's thread, but read in ask() on
// whichever thread calls a hook, hence atomic.
std::atomic<bool> alive = false;  // whether somebody answers what other threads ask

// Posts work for the window; false when it is going away.
template <class F>
bool ask(F&& work) {
  // True means that the work is queued, not that it has run. Callers that wait for a reply need
  // the false, since nobody would answer them then.
  if (!alive) return false;
  post(std::forward<F>(work));
  return true;
}

class Shell {
 public:
  Shell(std::shared_ptr<App> app, std::string base_url)
      : app_(std::move(app)), base_url_(std::move(base_url)) {
    // The order matters. The window and its page exist before a hook can refer to them, and
    // open_next_ is filled before the load whose end reads it. Work that a hook queues meanwhile
    // waits until gtk_main() runs, so it never meets a half-built Shell.
    make_window();
    const auto settings = splash::from_env();
    if (settings.show) {
      app_->splash = Splash::Showing;
      splash_ = std::make_unique<SplashWindow>(base_url_, settings.ms,
                                               [this](const std::string&) { splash_ended(); });
      log("splash: showing for " + std::to_string(settings.ms) + " ms");
    } else {
      log("splash: off");
      present();
    }
    install_hooks();
    open_next_ = take_open_next(app_->tools().data_dir);
    log("window opened, loading " + without_token(start_address()));
    page_->load(start_address());
  }

  ~Shell() { gtk_widget_destroy(window_); }

 private:
  // Decides how long the page may take to save and whether questions are asked: a Program gets
  // more time and no question.
  enum class Asker { Person, Program };

  // ---- the window ----

  // 1440 × 900, or what the screen has room for.
  static GtkAllocation first_size() {
    GdkDisplay* display = gdk_display_get_default();
    GdkMonitor* monitor = gdk_display_get_primary_monitor(display);
    // Some displays, Wayland ones among them, name no primary monitor, so the first one stands in.
    // With no monitor at all the preset 1440 × 900 stays. A work area of 1366 × 728 gives just
    // that, one of 2560 × 1400 gives 1440 × 900.
    if (!monitor) monitor = gdk_display_get_monitor(display, 0);
    GdkRectangle free{0, 0, 1440, 900};
    if (monitor) gdk_monitor_get_workarea(monitor, &free);
    return {0, 0, std::min(1440, free.width), std::min(900, free.height)};
  }

  void make_window() {
    window_ = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    gtk_window_set_title(GTK_WINDOW(window_), "Ovrel");
    GtkAllocation room = first_size();
    gtk_window_set_default_size(GTK_WINDOW(window_), room.width, room.height);
    set_icon();
    page_ = std::make_unique<Page>(
        base_url_,
        Page::Events{.loaded = [this](const std::string& url) { page_loaded(url); },
                     .died = [this](bool again) { page_died(again); },
                     .dropped =
                         [this](const std::vector<std::string>& paths) {
                           log(std::to_string(paths.size()) + " file(s) dropped on the window");
                           // File names on Linux may hold bytes that are not UTF-8, which JSON
                           // text has to be, so each path is converted on its way to the page.
                           Json list = Json::array();
                           for (const auto& path : paths) list.push_back(to_utf8(path));
                           page_->dispatch("ovr-drop", {{"paths", list}});
                         },
                     .framed =
                         [this](const std::string& url) {
                           // Read again on each call, because the port can be set after the window
                           // is made; 0 matches nothing. The slash after the number ends the
                           // comparison: with port 4100, an address on port 41000 does not pass.
                           const std::uint16_t port = app_->compositions_port;
                           return port != 0 &&
                                  url.starts_with("http://127.0.0.1:" + std::to_string(port) + "/");
                         }});
    menus_ = std::make_unique<Menus>([this](const std::string& id) { chosen(id); });
    panels_ = std::make_unique<Panels>(GTK_WINDOW(window_));

    GtkWidget* box = gtk_box_new(GTK_ORIENTATION_VERTICAL, 0);
    gtk_box_pack_start(GTK_BOX(box), menus_->widget(), FALSE, FALSE, 0);
    gtk_box_pack_start(GTK_BOX(box), page_->widget(), TRUE, TRUE, 0);
    // Small enough for the screen of a laptop, with the desktop's own bars.
    gtk_widget_set_size_request(page_->widget(), 1080, 640);
    gtk_container_add(GTK_CONTAINER(window_), box);
    // Shows the contents only. The window itself stays hidden until present(), which comes at once
    // without a splash and otherwise when the splash ends.
    gtk_widget_show_all(box);
    // The page loads before the window is shown, and lays itself out for the size that it has then.
    gtk_widget_size_allocate(page_->widget(), &room);

    g_signal_connect(window_, "delete-event",
                     G_CALLBACK(+[](GtkWidget*, GdkEvent*, Shell* self) -> gboolean {
                       // Only starts the leaving. TRUE keeps GTK from destroying the window, which
                       // is still needed for the page to save and for a question to be asked.
                       self->quit(Asker::Person);
                       return TRUE;
                     }),
                     this);
    g_signal_connect(
        window_, "key-press-event",
        G_CALLBACK(+[](GtkWidget* window, GdkEventKey* event, Shell* self) -> gboolean {
          // The page has every key first; it hands back what it does not use.
          if (gtk_window_propagate_key_event(GTK_WINDOW(window), event)) return TRUE;
          // An empty id means that no menu entry has this key; GTK then tries the window's own
          // mnemonics and accelerators.
          const std::string id = self->menus_->key(*event);
          if (id.empty()) {
            gtk_window_activate_key(GTK_WINDOW(window), event);
          } else {
            self->chosen(id);
          }
          // GTK's own handler would give the key to the page again, which hands it back, for ever.
          return TRUE;
        }),
        this);
    g_signal_connect(
        window_, "window-state-event",
        G_CALLBACK(+[](GtkWidget*, GdkEventWindowState* event, Shell* self) -> gboolean {
          const bool full = event->new_window_state & GDK_WINDOW_STATE_FULLSCREEN;
          // The event also comes when the window is maximized or gains focus, so only a real
          // change of full screen moves the menu bar and answers whoever waits.
          if (full != self->fullscreen_) {
            self->fullscreen_ = full;
            gtk_widget_set_visible(self->menus_->widget(), !full);
            // Emptied before the call, so that one change answers one request and a later change
            // does not call it again.
            if (self->fullscreen_changed_) std::exchange(self->fullscreen_changed_, nullptr)();
          }
          return FALSE;
        }),
        this);
  }

  void set_icon() {
    const auto bytes = UiSource{app_->ui_dir}.read("img/logo-mark-384.png");
    if (!bytes) return;
    GdkPixbufLoader* loader = gdk_pixbuf_loader_new();
    gdk_pixbuf_loader_write(loader, reinterpret_cast<const guchar*>(bytes->data()), bytes->size(),
                            nullptr);
    // The loader finishes the picture only when it is closed, so this comes before the picture is
    // fetched. The loader owns that picture; the window takes its own reference, which is why
    // releasing the loader afterwards does no harm.
    gdk_pixbuf_loader_close(loader, nullptr);
    if (GdkPixbuf* icon = gdk_pixbuf_loader_get_pixbuf(loader)) {
      gtk_window_set_icon(GTK_WINDOW(window_), icon);
    }
    g_object_unref(loader);
  }

  void present() {
    gtk_widget_show(window_);
    gtk_window_present(GTK_WINDOW(window_));
    gtk_widget_grab_focus(page_->widget());
  }

  std::string start_address() const {
    // A name that passes safe_name, say "demo", gives "index.html#/p/demo" behind the base
    // address. One that does not pass is dropped, and the plain start page opens.
    const std::string project = env("OVR_OPEN_PROJECT").value_or("");
    return base_url_ + "index.html" + (safe_name(project) ? "#/p/" + project : "");
  }

  std::string without_token(std::string url) const {
    // Looks for the token between its slashes and replaces only what is between them: with the
    // token "abc", "/abc/index.html" becomes "/<token>/index.html". An address without it comes
    // back as it was.
    const auto at = url.find("/" + app_->token + "/");
    return at == std::string::npos ? url : url.replace(at + 1, app_->token.size(), "<token>");
  }

  void page_loaded(const std::string& url) {
    log("window loaded the UI: " + without_token(url));
    // Reloads end up here too. Only the first load tells the splash and opens what was asked for
    // before the start.
    if (std::exchange(page_was_loaded_, true)) return;
    if (splash_) splash_->main_loaded();
    if (!open_next_) return;
    log("opening " + s(*open_next_, "kind") + " " + s(*open_next_, "id") +
        " as asked before start");
    // The timer gets its own copy of the request, since open_next_ is emptied right below, long
    // before the 400 ms are over.
    after(400, [this, what = *open_next_] { page_->dispatch("ovr-menu", what); });
    open_next_.reset();
  }

  // What brings its page down twice would do so for ever. The start page tells what it was.
  void page_died(bool again) {
    log(std::string("the page's process ended; loading ") + (again ? "the start" : "the") +
        " page");
    // Taken now, because the later load replaces the address. From "index.html#/p/demo" the part
    // after "#" is kept, which gives "#/left/p/demo"; an address without "#/" leads to the bare
    // start page.
    const std::string address = page_->address();
    const auto place = address.find("#/");
    const std::string left = place == std::string::npos ? "" : "#/left" + address.substr(place + 1);
    after(500, [this, again, left] {
      again ? page_->load(base_url_ + "index.html" + left) : page_->reload();
    });
  }

  void splash_ended() {
    app_->splash = Splash::Done;
    // close() ends the splash as well, after it has set closing_; without this check the window
    // would appear just as the program leaves.
    if (!closing_) present();
    post([this] { splash_.reset(); });  // not from inside its own timer
  }

  void end_splash(const char* reason = "the main window was asked for") {
    // May be called at any time: splash_ is null when there is no splash, and a splash that has
    // already ended ignores the call until the posted reset removes it.
    if (splash_) splash_->end(reason);
  }

  // ---- leaving ----

  // Lets the page save everything; `then` gets the reason when it could not.
  void save_page(guint longest, std::function<void(std::optional<std::string>)> then) {
    // A page that has not loaded could not answer the script, so this counts as nothing to save.
    if (!page_->is_loaded()) return then(std::nullopt);
    // The timer and the page's answer compete, and `then` must run once. Both share this function;
    // the first takes it out and the other finds it empty. With a limit of 6500 ms, an answer at
    // 7000 ms changes nothing.
    auto once = std::make_shared<std::function<void(std::optional<std::string>)>>(std::move(then));
    const auto finish = [once](std::optional<std::string> problem) {
      if (const auto go_on = std::exchange(*once, nullptr)) go_on(std::move(problem));
    };
    after(longest, [finish] { finish(kSilent); });
    // Uses the page's own leave function if it has one. Otherwise listeners of the event put their
    // promises into `wait`, and the script ends when all are fulfilled. The text returned is not
    // looked at; only a failure counts.
    page_->ask(
        "if (window.ovrLeave) await window.ovrLeave();"
        "else { const wait = [];"
        " window.dispatchEvent(new CustomEvent('ovr-before-restart', { detail: { wait } }));"
        " await Promise.all(wait); }"
        "return 'saved';",
        Json::object(), [finish](Result<std::string> answer) {
          finish(answer ? std::nullopt : std::optional(answer.error()));
        });
  }

  void leave(Asker asker, std::function<void()> then) {
    const guint longest = asker == Asker::Program ? kLongestUnasked : kLongestSave;
    save_page(longest, [this, asker, then = std::move(then)](std::optional<std::string> problem) {
      if (problem) log("leaving: the page could not save: " + *problem);
      // Without a problem, or for a program, it goes straight on. A person decides first, and on
      // "Stay" `then` is dropped without being called.
      if (!problem || asker == Asker::Program) return then();
      // Silence leaves open whether the page has saved, so the text says "may not"; an error that
      // the page reported is definite.
      ask_to_stay(problem == kSilent ? "Your last changes may not be saved."
                                     : "Your last changes are not saved.",
                  reason_of(*problem), "Leave without saving", then);
    });
  }

  // The page speaks of a restart, which nobody asked for here.
  static std::string reason_of(std::string reason) {
    // The parts are taken off in this order, outermost first: "Unhandled Promise Rejection: Error:
    // disk full" loses the first part, then the second, and "disk full" is left. In another order
    // the inner one would not yet stand at the start.
    for (const std::string_view part :
         {"Unhandled Promise Rejection: ", "Error: ",
          "Your project could not be saved first, so the app did not restart."}) {
      if (reason.starts_with(part)) reason = trim(reason.substr(part.size()));
    }
    return reason;
  }

  // Returns as soon as the question is on show; the answer arrives through the "response" signal.
  // So the main loop goes on, and a program can still end the app while the question is open.
  void ask_to_stay(const char* text, const std::string& more, const char* leave_button,
                   std::function<void()> then) {
    GtkWidget* question = gtk_message_dialog_new(GTK_WINDOW(window_), GTK_DIALOG_MODAL,
                                                 GTK_MESSAGE_WARNING, GTK_BUTTONS_NONE, "%s", text);
    // The text goes in as an argument, not as the format, because a reason from the page may
    // contain a percent sign.
    gtk_message_dialog_format_secondary_text(GTK_MESSAGE_DIALOG(question), "%s", more.c_str());
    gtk_dialog_add_buttons(GTK_DIALOG(question), leave_button, GTK_RESPONSE_ACCEPT, "Stay",
                           GTK_RESPONSE_CANCEL, nullptr);
    // The Enter key thus keeps the window open. Closing the dialog gives another response than
    // ACCEPT and counts as staying too.
    gtk_dialog_set_default_response(GTK_DIALOG(question), GTK_RESPONSE_CANCEL);
    asking_ = true;
    auto* go_on = new std::function<void(bool)>([this, then = std::move(then)](bool leave) {
      // Both are reset before `then`, which may open a second question that sets asking_ again.
      // After "Stay" this is what lets a later quit or reload begin anew.
      leaving_ = asking_ = false;
      if (leave) then();
    });
    g_signal_connect(
        question, "response",
        G_CALLBACK(+[](GtkWidget* dialog, gint response, std::function<void(bool)>* answer) {
          // The dialog goes first, as the answer may close the whole window. The function was made
          // with new for the signal; it is owned from here and freed after its call.
          gtk_widget_destroy(dialog);
          const std::unique_ptr<std::function<void(bool)>> owned(answer);
          (*answer)(response == GTK_RESPONSE_ACCEPT);
        }),
        go_on);
    gtk_widget_show_all(question);
  }

  void quit(Asker asker) {
    if (closing_) return;
    // A person is asked once, however often they click. A program that ends waits for no answer.
    const bool unanswered = asker == Asker::Program && std::exchange(asking_, false);
    // leaving_ turns away a second click while the first attempt runs. If a question is open and a
    // program asks, unanswered is true and a new attempt starts for the program, which needs no
    // answer.
    if (std::exchange(leaving_, true) && !unanswered) return;
    leave(asker, [this, asker] {
      // Looked up only after the page has saved, so the question reflects the jobs that run at
      // that moment. A program is not asked about them.
      const Work* work = asker == Asker::Person ? unfinished() : nullptr;
      if (!work) return close();
      ask_to_stay(work->question, work->loss, "Leave", [this] { close(); });
    });
  }

  // Work that a person began and that ends with the program.
  struct Work {
    std::string_view kind;
    const char *question, *loss;
  };

  // Gives the first entry of the table that has a running job, not the first job: with an import
  // and a render under way, the question is about the render. Null means that no such work is
  // running.
  const Work* unfinished() const {
    constexpr const char* adding = "Files are being added. Leave anyway?";
    constexpr const char* missing = "Those that are not in the project yet will be missing.";
    // Static, because the caller gets a pointer into this table and uses it after the return.
    static constexpr Work works[] = {
        {"render", "A video is being made. Leave anyway?", "It stops and is not saved."},
        {"import", adding, missing},
        {"download", adding, missing}};
    const Json running = app_->jobs.list_running();
    const auto runs = [&](const Work& work) {
      return std::ranges::any_of(running,
                                 [&](const Json& job) { return s(job, "kind") == work.kind; });
    };
    const auto found = std::ranges::find_if(works, runs);
    return found == std::end(works) ? nullptr : found;
  }

  void reload() {
    // Shares leaving_ with quit(), so the two cannot run at once. Unlike after a quit the window
    // lives on, so the flag is cleared before the page loads again. Running jobs raise no
    // question, as they belong to app_ and not to the page.
    if (closing_ || std::exchange(leaving_, true)) return;
    leave(Asker::Person, [this] {
      leaving_ = false;
      page_->reload();
    });
  }

  void close() {
    // From here on there is no way back. closing_ comes before the splash ends, so that the main
    // window is not shown, and alive is cleared so that other threads get a refusal instead of
    // waiting. gtk_main_quit() comes last and lets run_here() go on.
    if (std::exchange(closing_, true)) return;
    alive = false;
    end_splash("closing");
    gtk_widget_hide(window_);
    panels_->close_all();
    while (gtk_events_pending()) gtk_main_iteration();  // the window disappears before the jobs end
    shutdown(*app_);
    gtk_main_quit();
  }

  // ---- menus ----

  void chosen(const std::string& id) {
    struct Key {
      const char *id, *key, *code;
      bool shift;
      const char* command;
    };
    // Editing entries go to the page as a key press together with an editing command, not as a
    // menu action. Redo is undo's key with shift, hence the capital Z with the same code.
    static constexpr Key keys[] = {{"undo", "z", "KeyZ", false, "Undo"},
                                   {"redo", "Z", "KeyZ", true, "Redo"},
                                   {"cut", "x", "KeyX", false, WEBKIT_EDITING_COMMAND_CUT},
                                   {"copy", "c", "KeyC", false, WEBKIT_EDITING_COMMAND_COPY},
                                   {"paste", "v", "KeyV", false, WEBKIT_EDITING_COMMAND_PASTE}};
    for (const Key& key : keys) {
      if (id == key.id) return page_->press(key.key, key.code, key.shift, key.command);
    }
    if (id == "quit") return quit(Asker::Person);
    if (id == "reload") return reload();
    if (id == "about") return about();
    // fullscreen_ follows the window's state events, so this toggles what is really on screen,
    // also after the window manager has changed it.
    if (id == "fullscreen") return set_fullscreen(!fullscreen_);
    if (id == "minimize") return gtk_window_iconify(GTK_WINDOW(window_));
    if (id == "zoom") {
      gtk_window_is_maximized(GTK_WINDOW(window_)) ? gtk_window_unmaximize(GTK_WINDOW(window_))
                                                   : gtk_window_maximize(GTK_WINDOW(window_));
      return;
    }
    // Puts the entry back to what the page last reported. There is no return here: the command
    // still goes to the page at the end, and a new state comes in through menu_state().
    if (id == "rulers") menus_->set_rulers(rulers_);  // the page is the one source of that state
    if (id == "workspace-reset") log("menu: reset layout");
    if (id.starts_with("workspace:")) {
      // Ten is the length of "workspace:", so "workspace:edit" leaves "edit". "workspace-reset"
      // has no colon and goes to the page as a plain action.
      const std::string workspace = id.substr(10);
      menus_->select_workspace(workspace);
      log("menu: workspace " + workspace);
      return page_->dispatch("ovr-menu", {{"action", "workspace"}, {"id", workspace}});
    }
    page_->dispatch("ovr-menu", {{"action", id}});
  }

  void about() {
    // The icon belongs to the window and is not released here; the scaled copy is ours. The dialog
    // holds its own reference to that copy, so it can be released right after. Without an icon the
    // dialog gets no logo.
    GdkPixbuf* icon = gtk_window_get_icon(GTK_WINDOW(window_));
    GdkPixbuf* logo = icon ? gdk_pixbuf_scale_simple(icon, 96, 96, GDK_INTERP_HYPER) : nullptr;
    gtk_show_about_dialog(GTK_WINDOW(window_), "program-name", "Ovrel", "version",
                          updates::running_version().c_str(), "logo", logo, nullptr);
    if (logo) g_object_unref(logo);
  }

  // Either member may be absent: an empty workspace, or rulers that are not a boolean, leave that
  // part of the menu as it is.
  void menu_state(const Json& state) {
    if (const std::string workspace = s(state, "workspace"); !workspace.empty()) {
      const bool known = menus_->select_workspace(workspace);
      log("menu state: workspace " + workspace + (known ? "" : " (unknown, ignored)"));
    }
    if (const Json* rulers = member(state, "rulers"); rulers && rulers->is_boolean()) {
      rulers_ = rulers->get<bool>();
      menus_->set_rulers(rulers_);
      log(std::string("menu state: rulers ") + (rulers_ ? "on" : "off"));
    }
  }

  // ---- what other threads ask ----

  void set_fullscreen(bool on) {
    // Only a request to the window manager; fullscreen_ changes when the state event arrives.
    on ? gtk_window_fullscreen(GTK_WINDOW(window_)) : gtk_window_unfullscreen(GTK_WINDOW(window_));
  }

  void fullscreen(std::optional<bool> on, const Reply& reply) {
    // Reads fullscreen_ when it runs, so the reply tells the state reached and not the one wished
    // for. If the window manager does nothing, a request for "on" is answered with off after a
    // second.
    const auto answer = [this, on, reply] {
      log(std::string("window: full screen ") + (fullscreen_ ? "on" : "off") +
          (on ? " (asked by the page)" : ""));
      reply->set_value({{"on", fullscreen_}});
    };
    // No value is a mere query. A state that is already there must be answered at once too, since
    // no event would follow.
    if (!on || *on == fullscreen_) return answer();
    // The window manager answers later, or never when there is none.
    auto once = std::make_shared<std::function<void()>>(answer);
    const auto finish = [once] {
      if (const auto reply_now = std::exchange(*once, nullptr)) reply_now();
    };
    // Stored before the request, so that the event finds it. A second request replaces the first
    // one's entry here, but the first still gets its reply from its own timer.
    fullscreen_changed_ = finish;
    after(1000, finish);
    set_fullscreen(*on);
  }

  void show(const std::string& kind, const std::string& id) {
    end_splash();
    present();
    // An empty kind only brings the window to the front.
    if (kind.empty()) return;
    log("showing " + kind + " " + id);
    page_->dispatch("ovr-menu", {{"action", "open"}, {"kind", kind}, {"id", id}});
  }

  void debug(const DebugReq& request, const Reply& reply) {
    if (const auto* eval = std::get_if<EvalReq>(&request)) {
      // The code runs inside an async function, so it may use await and return. "return 1 + 1"
      // gives {"value":2}, a thrown Error("x") gives {"error":"Error: x"}, and undefined becomes
      // null. The line break after the code keeps a last line that ends in a // comment from
      // swallowing the closing brackets.
      page_->ask(
          "const name = (e) => (e && e.message !== undefined"
          " ? (e.name ? e.name + ': ' : '') + e.message : String(e));"
          "try { const value = await (async () => {\n" +
              eval->js +
              "\n})();"
              " try { return JSON.stringify({ value: value === undefined ? null : value }); }"
              " catch (e) { return JSON.stringify({ error: 'The result is not JSON: ' + name(e) "
              "}); }"
              "} catch (e) { return JSON.stringify({ error: name(e) }); }",
          Json::object(), [reply](Result<std::string> answer) {
            // Three cases: the page's own JSON is passed on, an answer that cannot be parsed
            // becomes "unknown error", and a failed call gives its error text.
            auto json = answer ? parse_json(*answer) : std::nullopt;
            reply->set_value(json ? *json
                                  : Json{{"error", answer ? "unknown error" : answer.error()}});
          });
      return;
    }
    int x = 0, y = 0, width = 0, height = 0;
    gtk_window_get_position(GTK_WINDOW(window_), &x, &y);
    gtk_window_get_size(GTK_WINDOW(window_), &width, &height);
    reply->set_value({{"pid", ::getpid()},
                      {"title", gtk_window_get_title(GTK_WINDOW(window_))},
                      {"x", x},
                      {"y", y},
                      {"width", width},
                      {"height", height},
                      {"scale", gtk_widget_get_scale_factor(window_)}});
  }

  void install_hooks() {
    // Set before the first hook is installed, or an early call would be refused. Hooks run on the
    // caller's thread and only queue work, which takes its own copies because the call is over by
    // the time it runs.
    alive = true;
    app_->dialog_hook.install([this](const DialogReq& request, Reply reply) {
      return ask([this, request, reply = std::move(reply)] {
        // The panel belongs to the main window, which therefore has to be on screen first.
        // present() is called as well because end_splash() does nothing when there was no splash.
        end_splash();
        present();
        panels_->ask(request, reply);
      });
    });
    app_->quit_hook.install([this] { return ask([this] { quit(Asker::Program); }); });
    app_->menu_hook.install(
        [this](const Json& state) { ask([this, state] { menu_state(state); }); });
    app_->fullscreen_hook.install([this](std::optional<bool> on, Reply reply) {
      return ask([this, on, reply = std::move(reply)] {
        end_splash();
        fullscreen(on, reply);
      });
    });
    app_->show_hook.install([this](const std::string& kind, const std::string& id) {
      ask([this, kind, id] { show(kind, id); });
    });
    if (env("OVR_TEST_HOOKS") == "1") {
      app_->debug_hook.install([this](const DebugReq& request, Reply reply) {
        return ask([this, request, reply = std::move(reply)] { debug(request, reply); });
      });
      log("test hooks on (OVR_TEST_HOOKS=1): debug.eval and debug.window are available");
    }
    catch_quit_signals(true, [this] { ask([this] { quit(Asker::Program); }); });
  }

  std::shared_ptr<App> app_;
  std::string base_url_;
  GtkWidget* window_ = nullptr;
  std::unique_ptr<Page> page_;
  std::unique_ptr<Menus> menus_;
  std::unique_ptr<Panels> panels_;
  std::unique_ptr<SplashWindow> splash_;
  // Holds what was asked for before the start, until the first load has passed it on.
  std::optional<Json> open_next_;
  std::function<void()> fullscreen_changed_;
  bool page_was_loaded_ = false, fullscreen_ = false, rulers_ = true;
  // leaving_ covers an attempt from its start, asking_ the time that a question is open. closing_
  // is set once in close() and stays set.
  bool leaving_ = false, asking_ = false, closing_ = false;
};

// Has to run before WebKit starts, which reads these variables from the environment. The last
// argument 0 keeps a value that the user has set.
void choose_drawing() {
  // WebKit stops a muted video that is out of sight. One that gets its sound back before it is seen
  // again would stay black from then on, and one that gets ready for the next cut must play.
  ::setenv("WEBKIT_GST_ALLOW_PLAYBACK_OF_INVISIBLE_VIDEOS", "1", 0);
  // Without a graphics card WebKit's way through graphics memory shows a tenth of the pictures.
  std::error_code ignored;
  for (const auto& device : std::filesystem::directory_iterator("/dev/dri", ignored)) {
    // A render node such as renderD128 means that there is a graphics card, and the variable below
    // stays unset. If /dev/dri is missing, the error code makes the loop empty instead of
    // throwing.
    if (device.path().filename().string().starts_with("renderD")) return;
  }
  ::setenv("WEBKIT_DISABLE_DMABUF_RENDERER", "1", 0);
}

int run_here(std::shared_ptr<App> app, const std::string& base_url) {
  choose_drawing();
  // Works only before gtk_init_check(), like the drawing variables above.
  gtk_disable_setlocale();  // numbers keep their point
  g_set_prgname("ovrel");
  g_set_application_name("Ovrel");
  if (!gtk_init_check(nullptr, nullptr)) {
    log("could not open the window: there is no screen. To work in a browser, start Ovrel with "
        "OVR_HEADLESS=1 and open the address that it prints. For work without any screen see "
        "ovrel --help.");
    return 1;
  }
  g_object_set(gtk_settings_get_default(), "gtk-application-prefer-dark-theme", TRUE, nullptr);
  const Shell shell(std::move(app), base_url);
  gtk_main();
  // _exit() writes out no buffers and runs no destructors, so open output streams are flushed by
  // hand first.
  std::fflush(nullptr);
  ::_exit(0);  // threads are still alive
}

}  // namespace
}  // namespace ovr::window

// The plain C name lets a loader find the function in the shared object. The shared pointer is
// copied, so the window holds its own share of the app. It returns only when no window could be
// opened, with 1; otherwise the process ends inside.
extern "C" __attribute__((visibility("default"))) int ovr_window_run(std::shared_ptr<ovr::App>* app,
                                                                     const char* base_url) {
  return ovr::window::run_here(*app, base_url);
}
