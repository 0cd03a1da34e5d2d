/*
 * Builds the menu bar from one static table and reports choices by the item's id. The constructor
 * walks the table to make the widgets and `key` searches the same table, so the key that an item
 * shows and the key that finds it come from one entry. A click reaches `chosen_` through the
 * "activate" signal, while a key is only looked up and handed back to the caller. `checks_` keeps
 * the items with a check mark by id, and `setting_` mutes the callback while the program itself
 * moves a mark.
 */
#include "app/window/gtk/menus.h"

#include <algorithm>

namespace ovr::window {

constexpr auto kCtrl = GDK_CONTROL_MASK;
// Holds Ctrl as well as Shift. The cast is needed because joining two of these enum values with |
// gives an integer in C++.
constexpr auto kShift = static_cast<GdkModifierType>(GDK_CONTROL_MASK | GDK_SHIFT_MASK);
constexpr auto kAltShift = static_cast<GdkModifierType>(GDK_MOD1_MASK | GDK_SHIFT_MASK);
constexpr auto kNone = static_cast<GdkModifierType>(0);

// Lies outside the unnamed namespace because `Menus::add` in the header names this type. An entry
// with a filled `inside` is a submenu; its id is empty but not null, or it would become a
// separator.
struct MenuItem {
  const char* id = nullptr;  // none: a line between groups
  const char* label = nullptr;
  guint key = 0;
  GdkModifierType modifiers = kNone;
  bool check = false;
  bool own_key = true;  // false: the page does this itself when it gets the key
  std::vector<MenuItem> inside = {};
};

namespace {

const std::vector<MenuItem>& table() {
  static const std::vector<MenuItem> menus = {
      {"",
       "Ovrel",
       0,
       kNone,
       false,
       true,
       {{"about", "About Ovrel"},
        {},
        {"settings", "Settings…", GDK_KEY_comma, kCtrl},
        {},
        {"quit", "Quit Ovrel", GDK_KEY_q, kCtrl}}},
      {"",
       "Edit",
       0,
       kNone,
       false,
       true,
       {{"undo", "Undo", GDK_KEY_z, kCtrl, false, false},
        {"redo", "Redo", GDK_KEY_z, kShift, false, false},
        {},
        {"cut", "Cut", GDK_KEY_x, kCtrl, false, false},
        {"copy", "Copy", GDK_KEY_c, kCtrl, false, false},
        {"paste", "Paste", GDK_KEY_v, kCtrl, false, false},
        {"select-all", "Select All", GDK_KEY_a, kCtrl, false, false}}},
      {"",
       "View",
       0,
       kNone,
       false,
       true,
       {{"rulers", "Show Rulers", GDK_KEY_r, kCtrl, true},
        {},
        {"reload", "Reload", GDK_KEY_r, kShift},
        {},
        {"fullscreen", "Enter Full Screen", GDK_KEY_F11}}},
      {"",
       "Window",
       0,
       kNone,
       false,
       true,
       {{"minimize", "Minimize"},
        {"zoom", "Zoom"},
        {},
        {"",
         "Workspaces",
         0,
         kNone,
         false,
         true,
         {{"workspace:editing", "Editing", GDK_KEY_1, kAltShift, true},
          {"workspace:simple", "Simple", GDK_KEY_2, kAltShift, true},
          {},
          {"workspace-reset", "Reset Layout", GDK_KEY_0, kAltShift}}}}}};
  return menus;
}

// The colours of the page's top bar and menus (base.css), so that bar and page are one window.
constexpr const char* kLook = R"(
menubar { background: #0b0c0f; color: #c9ced6; border: none; box-shadow: none; padding: 0 4px; }
menubar > menuitem { padding: 4px 9px; border-radius: 6px; }
menubar > menuitem:hover { background: #262a33; color: #e8eaed; box-shadow: none; }
menu { background: #1b1e25; color: #e8eaed; border: 1px solid #2b303a; padding: 4px 0; }
menu menuitem { padding: 5px 10px; }
menu menuitem:hover { background: #2468d8; color: #ffffff; }
menu separator { background: #2b303a; }
dialog.background, messagedialog.background { background: #1b1e25; color: #e8eaed; }
)";

// The style goes to the whole screen, not just to the bar, so it reaches the program's dialogs
// too. GTK must be initialised by then. The screen keeps its own reference, hence the unref.
void dress() {
  GtkCssProvider* look = gtk_css_provider_new();
  gtk_css_provider_load_from_data(look, kLook, -1, nullptr);
  gtk_style_context_add_provider_for_screen(gdk_screen_get_default(), GTK_STYLE_PROVIDER(look),
                                            GTK_STYLE_PROVIDER_PRIORITY_APPLICATION);
  g_object_unref(look);
}

// Searches depth first and gives the first match. The modifiers must be exactly equal: Ctrl+R
// finds "rulers", Ctrl+Shift+R finds "reload". Ctrl+Z finds nothing, since "undo" has no
// `own_key`, though the menu still shows that key.
const MenuItem* with_key(const std::vector<MenuItem>& items, guint key, guint modifiers) {
  for (const auto& item : items) {
    if (item.key == key && item.own_key && item.modifiers == modifiers) return &item;
    if (const MenuItem* found = with_key(item.inside, key, modifiers)) return found;
  }
  return nullptr;
}

}  // namespace

Menus::Menus(Chosen chosen) : chosen_(std::move(chosen)), bar_(gtk_menu_bar_new()) {
  dress();
  // The items must exist before the marks are set: `set_rulers` looks its widget up with `at`,
  // which throws when there is none.
  for (const auto& menu : table()) add(bar_, menu);
  select_workspace("editing");
  set_rulers(true);
}

void Menus::add(GtkWidget* menu, const MenuItem& item) {
  GtkWidget* widget = !item.id     ? gtk_separator_menu_item_new()
                      : item.check ? gtk_check_menu_item_new_with_label(item.label)
                                   : gtk_menu_item_new_with_label(item.label);
  gtk_menu_shell_append(GTK_MENU_SHELL(menu), widget);
  // The entry of a submenu leaves here without a signal handler, so opening it does not count as a
  // choice.
  if (!item.inside.empty()) {
    GtkWidget* inner = gtk_menu_new();
    gtk_menu_item_set_submenu(GTK_MENU_ITEM(widget), inner);
    for (const auto& one : item.inside) add(inner, one);
    return;
  }
  if (!item.id) return;
  if (item.check) checks_[item.id] = widget;
  if (item.key) {
    gtk_accel_label_set_accel(GTK_ACCEL_LABEL(gtk_bin_get_child(GTK_BIN(widget))), item.key,
                              item.modifiers);
  }
  // The id is kept as a bare pointer, which holds because the table is static and its texts are
  // literals. The handler keeps a bare `this` too, so the object must stay in place while the
  // items live.
  g_object_set_data(G_OBJECT(widget), "ovr-id", const_cast<char*>(item.id));
  g_signal_connect(
      widget, "activate", G_CALLBACK(+[](GtkWidget* chosen, Menus* self) {
        if (self->setting_) return;
        self->chosen_(static_cast<const char*>(g_object_get_data(G_OBJECT(chosen), "ovr-id")));
      }),
      this);
}

std::string Menus::key(const GdkEventKey& event) const {
  // Caps Lock and Num Lock are bits of `state` as well, and would spoil the exact comparison in
  // `with_key`.
  const guint modifiers =
      event.state & (GDK_CONTROL_MASK | GDK_SHIFT_MASK | GDK_MOD1_MASK | GDK_SUPER_MASK);
  // With Shift held a digit arrives as the sign above it: the key's own letter counts.
  guint plain = event.keyval;
  // Asks what the same physical key gives with no modifier held. On a layout where Alt+Shift+1
  // arrives as "!", this yields "1", which finds "workspace:editing".
  gdk_keymap_translate_keyboard_state(gdk_keymap_get_for_display(gdk_display_get_default()),
                                      event.hardware_keycode, static_cast<GdkModifierType>(0),
                                      event.group, &plain, nullptr, nullptr, nullptr);
  const MenuItem* item = with_key(table(), gdk_keyval_to_lower(plain), modifiers);
  return item ? item->id : "";
}

void Menus::check(GtkWidget* item, bool on) {
  // When the mark changes, GTK emits "activate" within the call itself, so the flag has to stand
  // only around that one line.
  setting_ = true;
  gtk_check_menu_item_set_active(GTK_CHECK_MENU_ITEM(item), on);
  setting_ = false;
}

bool Menus::select_workspace(const std::string& id) {
  const std::string wanted = "workspace:" + id;
  // An unknown id leaves before any mark has moved. Otherwise each workspace item is set in turn,
  // so just the wanted one stays marked; "rulers" shares the map and is passed over by its prefix.
  if (!checks_.contains(wanted)) return false;
  for (const auto& [name, item] : checks_) {
    if (name.starts_with("workspace:")) check(item, name == wanted);
  }
  return true;
}

void Menus::set_rulers(bool on) { check(checks_.at("rulers"), on); }

}  // namespace ovr::window
