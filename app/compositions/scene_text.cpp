#include "app/compositions/scene_text.h"

#include <algorithm>
#include <cctype>
#include <iterator>
#include <map>
#include <set>
#include <vector>

#include "app/compositions/see_through.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/names.h"
#include "ovr-core/text.h"
#include "ovr-hf/css.h"
#include "ovr-hf/html.h"
#include "ovr-hf/page_files.h"

namespace ovr {
namespace {

using hf::html::Patch;

using NewName = std::function<std::optional<std::string>(std::string_view address)>;

// The changes of what a text names; all that is given here lies in it.
class Names {
 public:
  Names(std::string_view text, const NewName& of) : text_(text), of_(of) {}

  void name(std::string_view address) {
    const std::string_view path = address.substr(0, address.find_first_of("?#"));
    if (path.empty()) return;
    const auto at = static_cast<std::size_t>(path.data() - text_.data());
    auto other = of_(path);
    if (other && *other != path) patches.push_back({at, at + path.size(), std::move(*other)});
  }
  void value(std::string_view css) {
    for (const auto address : hf::addresses_in(css)) name(address);
  }

  std::vector<Patch> patches;

 private:
  std::string_view text_;
  const NewName& of_;
};

// "50% off.png": browsers ask for such a file, but no server can tell what they mean.
bool has_bare_percent(std::string_view address) {
  const auto is_digit = [&](std::size_t at) {
    return at < address.size() && std::isxdigit(static_cast<unsigned char>(address[at]));
  };
  for (auto at = address.find('%'); at != std::string_view::npos; at = address.find('%', at + 1)) {
    if (!is_digit(at + 1) || !is_digit(at + 2)) return true;
  }
  return false;
}

// The scenes of a page that lie in files of their own: their ids and paths.
std::map<std::string, std::string> scenes_in(const std::string& text) {
  std::map<std::string, std::string> scenes;
  for (const auto& node : hf::html::Doc::parse(text).nodes) {
    const auto *id = node.attr("data-composition-id"), *file = node.attr("data-composition-src");
    const auto path = id && file ? preview::resolve("", *file) : std::nullopt;
    if (path) scenes.emplace(*id, *path);
  }
  return scenes;
}

// What a scene adds to the page: its template or, without one, all that its file holds.
std::string content_of(const std::string& scene) {
  const auto doc = hf::html::Doc::parse(scene);
  const auto inner = [&](std::string_view tag) {
    const auto node = std::ranges::find(doc.nodes, tag, &hf::html::Node::tag);
    const auto index = static_cast<std::size_t>(node - doc.nodes.begin());
    return node == doc.nodes.end() ? std::string() : std::string(doc.inner(index));
  };
  const std::string own = inner("template"), body = inner("body");
  return !own.empty() ? own : body.empty() ? scene : inner("head") + body;
}

}  // namespace

std::optional<std::string> named_from_top(const std::string& text, std::string_view scene,
                                          Reads who,
                                          const std::function<bool(const std::string&)>& has) {
  const std::string_view folder = preview::folder_of(scene);
  // Other pages stay where they are.
  if (!text.contains("data-composition-id")) return std::nullopt;
  std::string to_top;
  for (const auto part : split(folder, '/')) to_top += part.empty() ? "" : "../";
  const NewName of = [&](std::string_view address) -> std::optional<std::string> {
    if (address.starts_with('/') || (folder.empty() && !has_bare_percent(address))) {
      return std::nullopt;
    }
    const auto path = preview::resolve(folder, address);
    if (!path || !has(*path)) return std::nullopt;
    return (who == Reads::kRenderer ? to_top : "") + percent_encoded(*path);
  };
  // Browsers look for style sheets only beside the scene, and nobody does so for other scenes.
  const NewName of_scene = [&](std::string_view address) -> std::optional<std::string> {
    for (const std::string_view base : {folder, std::string_view()}) {
      const auto path = folder.empty() ? std::nullopt : preview::resolve(base, address);
      if (path && has(*path)) return percent_encoded(*path);
    }
    return std::nullopt;
  };
  const NewName of_sheet = [&](std::string_view address) {
    auto path = of_scene(address);
    if (path && who != Reads::kPage) path->insert(0, to_top);
    return path;
  };

  const auto doc = hf::html::Doc::parse(text);
  Names page(text, of), sheets(text, of_sheet), scenes(text, of_scene);
  for (std::size_t i = 0; i < doc.nodes.size(); ++i) {
    const auto& node = doc.nodes[i];
    const auto written = [&](std::string_view attribute) {
      const auto* attr = node.attr_full(attribute);
      if (!attr || !attr->value_span) return std::string_view();
      const auto [start, end] = *attr->value_span;
      return trim(doc.src.substr(start, end - start));
    };
    page.name(written("src"));
    page.name(written("poster"));
    if (node.tag == "link") sheets.name(written("href"));
    scenes.name(written("data-composition-src"));
    if (node.tag == "image" || node.tag == "use") {  // of drawings
      page.name(written("href"));
      page.name(written("xlink:href"));
    }
    for (const auto one : split(written("srcset"), ',')) {  // "a.png 1x, b.png 2x"
      page.name(trim(one).substr(0, trim(one).find_first_of(" \t\r\n")));
    }
    if (node.tag == "style") {
      for (const auto& [rule, decl, in_font, selector] : hf::css::sheet_decls(doc.inner(i)))
        page.value(decl.value);
    }
    if (const std::string* style = node.attr("style")) {
      Names own(*style, of);
      for (const auto& decl : hf::css::parse(*style)) own.value(decl.value);
      const auto changed = hf::html::apply(*style, std::move(own.patches));
      auto patch = changed ? hf::html::set_attr(doc.src, node, "style", *changed) : std::nullopt;
      if (patch) page.patches.push_back(std::move(*patch));
    }
  }
  std::ranges::move(sheets.patches, std::back_inserter(page.patches));
  std::ranges::move(scenes.patches, std::back_inserter(page.patches));
  if (page.patches.empty()) return std::nullopt;
  auto named = hf::html::apply(text, std::move(page.patches));
  if (!named) note(named.error());
  return named ? std::optional(std::move(*named)) : std::nullopt;
}

std::string inner_scenes(
    const std::string& page, const hf::model::Files& files,
    const std::function<std::optional<std::string>(const std::string&)>& read) {
  constexpr std::size_t most = 100;
  Json templates = Json::object();
  const auto outer = scenes_in(page);
  std::set<std::string> ids;
  std::vector<std::string> texts;  // of scenes whose own scenes are looked for
  for (const auto& [id, file] : outer) {
    const auto written = files.page(file);
    if (!written || !written->contains("data-composition-src")) continue;  // as most
    if (auto text = read(file)) texts.push_back(std::move(*text));
  }
  for (std::size_t i = 0; i < texts.size() && i < most; ++i) {
    for (const auto& [id, file] : scenes_in(texts[i])) {
      // The page takes its own scenes from there, too.
      const auto same = outer.find(id);
      const bool is_free = same == outer.end() || same->second == file;
      auto text = is_free && ids.insert(id).second ? read(file) : std::nullopt;
      if (!text) continue;
      templates[id + "-template"] = content_of(without_files_of_scenes(*text));
      texts.push_back(std::move(*text));
    }
  }
  if (templates.empty()) return "";
  // As text of a script: a scene may end a template, or leave a comment open.
  std::string list;
  for (const char c : to_text(templates)) {
    if (c == '<') {
      list += "\\u003c";
    } else {
      list += c;
    }
  }
  return "<script>for (const [id, innerHTML] of Object.entries(" + list +
         ")) document.body.append(Object.assign(document.createElement('template'), "
         "{ id, innerHTML }));</script>";
}

std::string without_files_of_scenes(const std::string& scene) {
  const auto doc = hf::html::Doc::parse(scene);
  std::vector<Patch> patches;
  for (const auto& node : doc.nodes) {
    if (!node.has("data-composition-id") || !node.has("data-composition-src")) continue;
    patches.push_back(*hf::html::set_attr(scene, node, "data-composition-src", std::nullopt));
  }
  return hf::html::apply(scene, std::move(patches)).value_or(scene);
}

}  // namespace ovr
