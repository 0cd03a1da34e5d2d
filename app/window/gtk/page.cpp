/*
 * Wraps one WebKit web view and ties its signals to the callbacks in `events_`. The constructor
 * sets the view up and connects the handlers; from then on WebKit's signals and a timer of one
 * second drive the code. `runs_`, `unanswered_` and `death_` link loading, the timer's questions
 * and the end of the web process, so that a page that has stopped answering is found and its
 * process ended. Handlers and timer hold a bare pointer to the object, so it must stay in place
 * while they can still run.
 */
#include "app/window/gtk/page.h"

#include "app/app.h"
#include "app/updates/folder.h"
#include "ovr-core/environment.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/result.h"
#include "platform/memory.h"

namespace ovr::window {
namespace {

// The page is asked every second. It may work hard for a while, but less so where it has just
// frozen.
constexpr int kPatience = 14, kPatienceAgain = 6;
constexpr int kPatienceShort = 45;  // while memory is short, where it may only wait for its own
// In microseconds, the unit of g_get_monotonic_time: 120,000,000.
constexpr gint64 kAgain = 2 * 60 * G_USEC_PER_SEC;

bool is_web_link(const std::string& url) {
  return url.starts_with("http://") || url.starts_with("https://") || url.starts_with("mailto:");
}

std::string text_of(const char* text) { return text ? text : ""; }

}  // namespace

Page::Page(std::string base_url, Events events, GdkRGBA background)
    : base_url_(std::move(base_url)), events_(std::move(events)) {
  // The port changes with each start, so nothing that the page stored would be found again.
  static WebKitWebContext* context = webkit_web_context_new_ephemeral();
  // This policy and the setting about user gestures further down both let media start without a
  // click. The view takes its own reference to the policies, so this one is released once the view
  // is made.
  WebKitWebsitePolicies* policies =
      webkit_website_policies_new_with_policies("autoplay", WEBKIT_AUTOPLAY_ALLOW, nullptr);
  view_ = WEBKIT_WEB_VIEW(g_object_new(WEBKIT_TYPE_WEB_VIEW, "web-context", context,
                                       "user-content-manager", webkit_user_content_manager_new(),
                                       "website-policies", policies, nullptr));
  g_object_unref(policies);

  WebKitSettings* settings = webkit_web_view_get_settings(view_);
  // By this the page knows that it is in the window.
  webkit_settings_set_user_agent_with_application_details(settings, "Ovrel",
                                                          updates::running_version().c_str());
  webkit_settings_set_enable_webgl(settings, TRUE);
  webkit_settings_set_enable_webaudio(settings, TRUE);
  webkit_settings_set_media_playback_requires_user_gesture(settings, FALSE);
  webkit_settings_set_javascript_can_access_clipboard(settings, TRUE);
  // Any value of the variable turns the developer tools on. `watch_answers` reads this setting
  // back, so it must be made before the watchers start.
  webkit_settings_set_enable_developer_extras(settings, env("OVR_DEVTOOLS").has_value());
  webkit_settings_set_enable_back_forward_navigation_gestures(settings, FALSE);

  webkit_web_view_set_background_color(view_, &background);

  watch_loading();
  watch_links();
  // These watchers start only when their callback is there, which is why the drop and message
  // handlers call theirs without a check. The end of the process is watched in any case, so
  // `process_ended` has to check `died` itself.
  if (events_.died) watch_answers();
  if (events_.dropped) watch_drops();
  if (events_.message) watch_messages();
}

bool Page::is_own(const std::string& url) const { return url.starts_with(base_url_); }

bool Page::is_framed(const std::string& url) const { return events_.framed && events_.framed(url); }

void Page::watch_loading() {
  // A load that starts clears `loaded_` whatever its address is, but only one that finishes at an
  // own address sets it again. `runs_` is set at the start already, so a page that hangs while it
  // loads is noticed too.
  g_signal_connect(view_, "load-changed",
                   G_CALLBACK(+[](WebKitWebView* view, WebKitLoadEvent event, Page* self) {
                     const std::string url = text_of(webkit_web_view_get_uri(view));
                     if (event == WEBKIT_LOAD_STARTED) {
                       self->loaded_ = false;
                       self->runs_ = true;
                     }
                     if (event != WEBKIT_LOAD_FINISHED || !self->is_own(url)) return;
                     self->loaded_ = true;
                     if (self->events_.loaded) self->events_.loaded(url);
                   }),
                   this);
  g_signal_connect(view_, "web-process-terminated",
                   G_CALLBACK(+[](WebKitWebView*, WebKitWebProcessTerminationReason, Page* self) {
                     self->process_ended();
                   }),
                   this);
  // The window itself has asked before it loads the page again.
  g_signal_connect(
      view_, "script-dialog",
      G_CALLBACK(+[](WebKitWebView*, WebKitScriptDialog* dialog, gpointer) -> gboolean {
        const auto type = webkit_script_dialog_get_dialog_type(dialog);
        // TRUE tells WebKit that the dialog is dealt with, so the page is left without a question.
        // Other dialogs get FALSE and are shown by WebKit inside the view, where `ask_for_answer`
        // finds them.
        if (type != WEBKIT_SCRIPT_DIALOG_BEFORE_UNLOAD_CONFIRM) return FALSE;
        webkit_script_dialog_confirm_set_confirmed(dialog, TRUE);
        return TRUE;
      }),
      nullptr);
  // The browser's own menu would offer "Back" and "Reload" in the middle of the editor.
  g_signal_connect(
      view_, "context-menu",
      G_CALLBACK(+[](WebKitWebView* view, WebKitContextMenu*, GdkEvent*, WebKitHitTestResult* hit,
                     gpointer) -> gboolean {
        // TRUE suppresses the menu. It remains in text fields, and everywhere when the developer
        // tools are on.
        return !webkit_hit_test_result_context_is_editable(hit) &&
               !webkit_settings_get_enable_developer_extras(webkit_web_view_get_settings(view));
      }),
      nullptr);
}

void Page::process_ended() {
  loaded_ = runs_ = false;
  // Must be found out before `death_` is overwritten and before the callback runs, which may load
  // another address.
  const bool again = died_here();
  // A repeated death stores no address, so the next one counts as a first again: deaths at 0, 30
  // and 60 seconds on one address report false, true, false.
  death_ = {again ? "" : address(), g_get_monotonic_time()};
  if (events_.died) events_.died(again);
}

std::string Page::address() const { return text_of(webkit_web_view_get_uri(view_)); }

bool Page::died_here() const {
  return death_.address == address() && g_get_monotonic_time() - death_.at < kAgain;
}

// A script may never end, and two threads of WebKit can wait for each other for ever. Then only a
// new process helps.
void Page::watch_answers() {
  // With the developer tools a script can be held at a breakpoint. It answers nothing meanwhile
  // and would look frozen.
  if (webkit_settings_get_enable_developer_extras(webkit_web_view_get_settings(view_))) return;
  const auto ask = +[](gpointer page) -> gboolean {
    static_cast<Page*>(page)->ask_for_answer();
    return G_SOURCE_CONTINUE;
  };
  g_timeout_add_seconds(1, ask, this);
}

void Page::ask_for_answer() {
  // All that is seen inside a web view are messages of its page, which waits for the person
  // meanwhile.
  bool waits = false;
  const auto look = +[](GtkWidget* inside, gpointer found) {
    if (gtk_widget_get_visible(inside)) *static_cast<bool*>(found) = true;
  };
  // forall also visits the internal children of the view, which gtk_container_foreach would leave
  // out.
  gtk_container_forall(GTK_CONTAINER(view_), look, &waits);
  // Questions are counted, not time: a computer that slept has not waited.
  if (!runs_ || waits) unanswered_ = 0;
  // The count is tested before it is raised: after 14 questions without an answer, the fifteenth
  // call ends the process. After a recent death at the same address it is the seventh call. While
  // memory is short the count must have reached 45 as well.
  if (unanswered_ >= (died_here() ? kPatienceAgain : kPatience) &&
      (unanswered_ >= kPatienceShort || !platform::is_memory_short())) {
    log("the page does not answer any more: ending its process");
    unanswered_ = 0;
    // This raises "web-process-terminated", so `process_ended` does the rest, as after a crash.
    return webkit_web_view_terminate_web_process(view_);
  }
  ++unanswered_;
  // Whatever completes the call resets the count, an error included; `value` is null then. The
  // result itself does not matter.
  const auto answered = +[](GObject* view, GAsyncResult* result, gpointer page) {
    JSCValue* value =
        webkit_web_view_evaluate_javascript_finish(WEBKIT_WEB_VIEW(view), result, nullptr);
    if (value) g_object_unref(value);
    static_cast<Page*>(page)->unanswered_ = 0;
  };
  webkit_web_view_evaluate_javascript(view_, "0", -1, nullptr, nullptr, nullptr, answered, this);
}

void Page::watch_links() {
  g_signal_connect(
      view_, "decide-policy",
      G_CALLBACK(+[](WebKitWebView*, WebKitPolicyDecision* decision, WebKitPolicyDecisionType type,
                     Page* self) -> gboolean {
        // A navigation is decided on twice, before the request and when the response is there. The
        // first decision lets a framed address pass, so this one must stop it where it would fill
        // the main frame. FALSE leaves the decision to WebKit.
        if (type == WEBKIT_POLICY_DECISION_TYPE_RESPONSE) {
          // Only here the web view tells a frame from the whole page.
          auto* const response = WEBKIT_RESPONSE_POLICY_DECISION(decision);
          const std::string url = text_of(
              webkit_uri_request_get_uri(webkit_response_policy_decision_get_request(response)));
          if (!self->is_framed(url) ||
              !webkit_response_policy_decision_is_main_frame_main_resource(response)) {
            return FALSE;
          }
          log("kept a framed page from taking the place of the editor");
          webkit_policy_decision_ignore(decision);
          return TRUE;
        }
        WebKitNavigationAction* action = webkit_navigation_policy_decision_get_navigation_action(
            WEBKIT_NAVIGATION_POLICY_DECISION(decision));
        const std::string url =
            text_of(webkit_uri_request_get_uri(webkit_navigation_action_get_request(action)));
        // A request for a new window is never granted, not even for an own address: it goes to the
        // person's browser or is blocked.
        const bool here = type == WEBKIT_POLICY_DECISION_TYPE_NAVIGATION_ACTION;
        if (here && (self->is_own(url) || self->is_framed(url) || url == "about:blank" ||
                     url == "about:srcdoc")) {
          webkit_policy_decision_use(decision);
          return TRUE;
        }
        // A page may open the person's browser only when the person clicked.
        if (is_web_link(url) && !self->is_own(url) &&
            webkit_navigation_action_is_user_gesture(action)) {
          open_external(url);
        } else {
          // Just the scheme is logged, such as "https", and not where the link leads.
          log("blocked navigation to " + url.substr(0, url.find(':')));
        }
        webkit_policy_decision_ignore(decision);
        return TRUE;
      }),
      this);
}

void Page::watch_drops() {
  // Only the drop of files from outside is taken; every other phase and kind is the web view's.
  static const GdkAtom list = gdk_atom_intern_static_string("text/uri-list");
  g_signal_connect(view_, "drag-drop",
                   G_CALLBACK(+[](GtkWidget* widget, GdkDragContext* context, gint, gint,
                                  guint time, Page* self) -> gboolean {
                     // A source widget means that the drag began in this program. Atoms are unique
                     // for each name, so g_list_find may compare them as pointers.
                     const bool from_here = gtk_drag_get_source_widget(context) != nullptr;
                     if (from_here || !g_list_find(gdk_drag_context_list_targets(context), list))
                       return FALSE;
                     // The data comes later, in "drag-data-received". The flag marks it as the
                     // answer to this request and not to one of the web view's own.
                     self->file_drop_ = true;
                     gtk_drag_get_data(widget, context, list, time);
                     return TRUE;
                   }),
                   this);
  g_signal_connect(view_, "drag-data-received",
                   G_CALLBACK(+[](GtkWidget* widget, GdkDragContext* context, gint, gint,
                                  GtkSelectionData* data, guint, guint time, Page* self) {
                     if (!self->file_drop_ || gtk_selection_data_get_target(data) != list) return;
                     self->file_drop_ = false;
                     // This handler runs before the web view's own, which would otherwise handle
                     // the same data again.
                     g_signal_stop_emission_by_name(widget, "drag-data-received");
                     std::vector<std::string> paths;
                     gchar** urls = gtk_selection_data_get_uris(data);
                     for (gchar** url = urls; url && *url; ++url) {
                       // Null for an address that is not a local file; such entries are left out.
                       // If no path remains, the source is told that the drop failed and `dropped`
                       // is not called.
                       gchar* path = g_filename_from_uri(*url, nullptr, nullptr);
                       if (path) paths.emplace_back(path);
                       g_free(path);
                     }
                     g_strfreev(urls);
                     gtk_drag_finish(context, !paths.empty(), FALSE, time);
                     if (!paths.empty()) self->events_.dropped(paths);
                   }),
                   this);
}

void Page::watch_messages() {
  WebKitUserContentManager* manager = webkit_web_view_get_user_content_manager(view_);
  // The signal is connected before the handler is registered, so no message can arrive unheard.
  // The part after "::" must be the registered name.
  g_signal_connect(
      manager, "script-message-received::ovr",
      G_CALLBACK(+[](WebKitUserContentManager*, WebKitJavascriptResult* result, Page* self) {
        char* text = jsc_value_to_string(webkit_javascript_result_get_js_value(result));
        self->events_.message(text_of(text));
        g_free(text);
      }),
      this);
  webkit_user_content_manager_register_script_message_handler(manager, "ovr");
  // Injected at the start of the document, so `window.ipc` exists before the page's own scripts
  // run. Frames inside the page do not get it.
  WebKitUserScript* script = webkit_user_script_new(
      "window.ipc = { postMessage: (text) => window.webkit.messageHandlers.ovr.postMessage(text) "
      "};",
      WEBKIT_USER_CONTENT_INJECT_TOP_FRAME, WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START, nullptr,
      nullptr);
  webkit_user_content_manager_add_script(manager, script);
  webkit_user_script_unref(script);
}

void Page::run(const std::string& script) {
  webkit_web_view_evaluate_javascript(view_, script.data(), static_cast<gssize>(script.size()),
                                      nullptr, nullptr, nullptr, nullptr, nullptr);
}

void Page::dispatch(const char* name, const Json& detail) {
  // Name and detail are written as JSON, which is valid as JavaScript literals, so quotes within
  // them cannot break the script.
  run("window.dispatchEvent(new CustomEvent(" + to_text(Json(name)) +
      ",{detail:" + to_text(detail) + "}))");
}

// `then` is moved to the heap, because the answer comes after this function has returned. The
// callback takes it back into a unique_ptr, which frees it on both ways out.
void Page::ask(const std::string& body, const Json& args,
               std::function<void(Result<std::string>)> then) {
  GVariantDict dict;
  g_variant_dict_init(&dict, nullptr);
  for (const auto& [name, value] : args.items()) {
    // Arguments travel as strings, so each value in `args` must be one; `press` therefore sends
    // its flag as "yes" or "no".
    g_variant_dict_insert(&dict, name.c_str(), "s", value.get<std::string>().c_str());
  }
  webkit_web_view_call_async_javascript_function(
      view_, body.data(), static_cast<gssize>(body.size()), g_variant_dict_end(&dict), nullptr,
      nullptr, nullptr,
      [](GObject* view, GAsyncResult* result, gpointer data) {
        const std::unique_ptr<std::function<void(Result<std::string>)>> reply(
            static_cast<std::function<void(Result<std::string>)>*>(data));
        GError* error = nullptr;
        JSCValue* value = webkit_web_view_call_async_javascript_function_finish(
            WEBKIT_WEB_VIEW(view), result, &error);
        if (!value) {
          // The message is copied before the error that owns it is freed.
          const std::string why = error ? text_of(error->message) : "";
          g_clear_error(&error);
          (*reply)(fail(why));
          return;
        }
        // This is JavaScript's plain conversion to text: an object would arrive as "[object
        // Object]", so the body must return text that it has made itself.
        char* text = jsc_value_to_string(value);
        (*reply)(text_of(text));
        g_free(text);
        g_object_unref(value);
      },
      new std::function<void(Result<std::string>)>(std::move(then)));
}

// A key event made by a script does not edit text by itself. The page therefore gets the event
// first, and dispatchEvent gives false if a handler has prevented the default. Only on 'free' does
// the web view carry out `command`, which is copied because the answer comes later.
void Page::press(const char* key, const char* code, bool shift, const char* command) {
  gtk_widget_grab_focus(widget());
  const std::string body =
      "const target = document.activeElement ?? document.body;"
      "const event = new KeyboardEvent('keydown', { key, code, ctrlKey: true, shiftKey: shift === "
      "'yes',"
      " bubbles: true, cancelable: true });"
      "return target.dispatchEvent(event) ? 'free' : 'taken';";
  ask(body, {{"key", key}, {"code", code}, {"shift", shift ? "yes" : "no"}},
      [this, command = std::string(command)](Result<std::string> answer) {
        if (answer == "free") webkit_web_view_execute_editing_command(view_, command.c_str());
      });
}

}  // namespace ovr::window
