#include "app/compositions/film_fonts.h"

#include <algorithm>
#include <set>

#include "app/compositions/folder.h"
#include "app/compositions/links.h"
#include "app/compositions/see_through.h"
#include "ovr-core/files.h"
#include "ovr-core/given_folder.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/names.h"
#include "ovr-core/png.h"
#include "ovr-core/text.h"
#include "ovr-core/turns.h"
#include "ovr-hf/css.h"
#include "ovr-hf/model.h"
#include "ovr-hf/session.h"
#include "ovr-media/engine.h"
#include "ovr-media/run_stage.h"

namespace ovr::preview {
namespace fs = std::filesystem;
namespace css = hf::css;
using hf::html::Doc;
using hf::html::Node;
namespace {

constexpr std::string_view kLetters = "html,body,*{text-rendering:geometricPrecision}";
constexpr std::string_view kAny = "Inter";
constexpr std::string_view kAnyNames[] = {
    "sans-serif", "serif",         "monospace",     "cursive",           "fantasy",
    "system-ui",  "ui-sans-serif", "ui-serif",      "ui-monospace",      "emoji",
    "math",       "fangsong",      "-apple-system", "blinkmacsystemfont"};

constexpr std::size_t kMostScenes = 100;
constexpr std::size_t kKeptSheets = 40;
constexpr double kLongest = 20;  // seconds, after which the page comes without them

bool is_variable(const css::Decl& decl) { return decl.name.starts_with("--"); }

bool asks_for_any(const css::Decl& decl) {
  return (decl.name == "font-family" || is_variable(decl)) &&
         std::ranges::find(kAnyNames, lower_ascii(css::first_family(decl.value))) !=
             std::end(kAnyNames);
}

bool asks_for_variable(std::string_view text, std::string_view name) {
  for (auto at = text.find(name); at != std::string_view::npos; at = text.find(name, at + 1)) {
    const auto before = trim(text.substr(0, at));
    const auto after = trim(text.substr(at + name.size()));
    if (before.ends_with("var(") && (after.starts_with(')') || after.starts_with(','))) return true;
  }
  return false;
}

std::string named(std::string_view value) { return std::string(kAny) + ", " + std::string(value); }

// All that decides which fonts a film has, as rules in a fixed order.
class Names {
 public:
  using Read = std::function<std::optional<std::string>(std::string_view)>;
  explicit Names(const Read& read) : read_(read) {}

  void add(std::string_view text) {
    const Doc doc = Doc::parse(text);
    for (std::size_t i = 0; i < doc.nodes.size(); ++i) {
      const Node& node = doc.nodes[i];
      if (node.tag == "style") sheet(doc.inner(i));
      if (node.tag == "link") link(node);
      if (const std::string* style = node.attr("style")) {
        for (const css::Decl& decl : css::parse(*style)) declaration(decl);
      }
      if (const std::string* scene = node.attr("data-composition-src")) {
        if (scenes_.size() >= kMostScenes || !scenes_.insert(*scene).second) continue;
        if (const auto page = read_(*scene)) add(*page);
      }
    }
  }

  // A page that asks for the same fonts; empty when it asks for none.
  std::string page() const {
    if (asked_.empty()) return "";
    std::string text = "<html><head>" + joined(links_) + "<style>" + joined(loaded_);
    for (const auto& rule : asked_) text += "*{" + rule + "}";
    // Only those that fonts ask for: colours and sizes change often, and pictures are long.
    auto left = variables_;
    for (std::size_t before = 0; before != left.size();) {
      before = left.size();
      std::erase_if(left, [&](const std::string& rule) {
        if (!asks_for_variable(text, rule.substr(0, rule.find(':')))) return false;
        text += ":root{" + rule + "}";
        return true;
      });
    }
    return text + "</style></head><body></body></html>";
  }

 private:
  const Read& read_;
  std::set<std::string> scenes_, links_, loaded_, asked_, variables_;

  static std::string joined(const std::set<std::string>& parts) {
    std::string text;
    for (const auto& part : parts) text += part;
    return text;
  }

  void loads(std::string_view family) {
    loaded_.insert("@font-face { font-family: " + std::string(family) + "; src: local(x); }\n");
  }

  void declaration(const css::Decl& decl) {
    const std::string value = asks_for_any(decl) ? named(decl.value) : std::string(decl.value);
    const std::string rule = decl.name + ":" + value + ";";
    if (decl.name == "font-family" || decl.name == "font") asked_.insert(rule);
    if (is_variable(decl)) variables_.insert(rule);
  }

  void sheet(std::string_view text) {
    for (const auto& [rule, decl, in_font, selector] : css::sheet_decls(text)) {
      if (!in_font) declaration(decl);
      if (in_font && decl.name == "font-family") loads(decl.value);
    }
  }

  // Of the folder's own sheets a film takes only the fonts that they load.
  void link(const Node& node) {
    const std::string* rel = node.attr("rel");
    const std::string* href = node.attr("href");
    if (!href || !rel || lower_ascii(*rel) != "stylesheet") return;
    if (href->starts_with("https://") || href->starts_with("http://")) {
      links_.insert("<link rel=\"stylesheet\" href=\"" + hf::html::escape_attr(*href, '"') + "\">");
    } else if (const auto text = read_(*href)) {
      for (const auto& family : css::font_faces(*text)) loads("\"" + family + "\"");
    }
  }
};

// The rules that load the fonts which such a page has in a film.
std::string loaded(const App& app, const std::string& asked) {
  static Turns turns;
  const Tools tools = app.tools();
  const std::string key = hf::model::version_of(
      asked + engine::package_version(tools.engine_dir, "hyperframes").value_or(""));
  const fs::path sheets = tools.data_dir / "cache/hf-fonts";
  const fs::path file = sheets / key / "fonts.css";
  const auto turn = turns.take(key);
  if (auto kept = read_file(file).text) return std::move(*kept);
  const auto answer = run_stage(tools, app.stage_dir, "page-fonts.mjs",
                                {tools.engine_dir.string(), asked}, Cancel(), kLongest);
  if (!answer || !flag(*answer, "ok")) return "";
  const std::string sheet = s(*answer, "css");
  std::error_code error;
  fs::create_directories(file.parent_path(), error);
  (void)write_atomic(file, sheet, "The fonts of a composition could not be kept.");
  given::drop_old_folders(tools.data_dir, sheets, kKeptSheets, [](auto) { return true; });
  return sheet;
}

constexpr std::uintmax_t kLargestFont = 4 * 1024 * 1024;

// The address of a font that needs no other page: the file itself. Empty for one from elsewhere.
std::string whole_source(const Tools& tools, std::string_view value, const fs::path& folder) {
  const auto open = value.find("url(");
  const auto close = open == std::string_view::npos ? open : value.find(')', open);
  if (close == std::string_view::npos) return "";
  const auto address = css::unquote(value.substr(open + 4, close - open - 4));
  if (address.starts_with("data:font/")) return std::string(address);
  const auto path = resolve("", address);
  const auto file = path ? comp_file(tools, folder, *path) : std::nullopt;
  const auto bytes = file ? read_file(*file, kLargestFont).text : std::nullopt;
  return bytes ? "data:font/" + extension_of(*file) + ";base64," + base64(*bytes) : "";
}

// The fonts that a style sheet loads, each by itself: {"font-family", "src", …}.
void add_faces(const Tools& tools, std::string_view sheet, const fs::path& folder, Json& faces) {
  std::size_t last = 0;
  for (const auto& [rule, decl, in_font, selector] : css::sheet_decls(sheet)) {
    if (!in_font) continue;
    if (rule != last) faces.push_back(Json::object());
    last = rule;
    const bool source = decl.name == "src";
    faces.back()[decl.name] =
        source ? whole_source(tools, decl.value, folder) : std::string(css::unquote(decl.value));
  }
}

}  // namespace

Result<Json> hf_fonts(App& app, const Json& args) {
  const auto folder = comp_dir(app, args);
  if (!folder) return fail(folder.error());
  const auto page = hf::session::read_index(*folder);
  if (!page) return fail(page.error());
  Json faces = Json::array();
  add_faces(app.tools(), film_fonts(app, *page, files_of(app)(*folder).page), *folder, faces);
  const Doc doc = Doc::parse(*page);
  for (std::size_t i = 0; i < doc.nodes.size(); ++i) {
    if (doc.nodes[i].tag == "style") add_faces(app.tools(), doc.inner(i), *folder, faces);
  }
  return faces;
}

std::string film_fonts(const App& app, std::string_view page,
                       const std::function<std::optional<std::string>(std::string_view)>& read) {
  Names names(read);
  names.add(page);
  const std::string asked = names.page();
  return std::string(kLetters) + (asked.empty() ? "" : loaded(app, asked));
}

void name_any_fonts(const Doc& doc, std::vector<hf::html::Patch>& patches) {
  for (std::size_t i = 0; i < doc.nodes.size(); ++i) {
    const Node& node = doc.nodes[i];
    if (node.tag == "style") {
      for (const auto& [rule, decl, in_font, selector] : css::sheet_decls(doc.inner(i))) {
        const std::size_t at = node.open_end + decl.value_start;
        if (!in_font && asks_for_any(decl)) patches.push_back({at, at, named("")});
      }
    }
    const std::string* style = node.attr("style");
    if (!style) continue;
    std::string text = *style;
    for (const css::Decl& decl : css::parse(*style)) {
      if (asks_for_any(decl)) text = css::set(text, decl.name, named(decl.value));
    }
    auto patch = hf::html::set_attr(doc.src, node, "style", text);
    if (patch) patches.push_back(std::move(*patch));
  }
}

}  // namespace ovr::preview
