#include "app/compositions/links.h"

#include <algorithm>
#include <set>

#include "app/exports/footage.h"
#include "ovr-core/files.h"
#include "ovr-core/log.h"
#include "ovr-core/names.h"
#include "ovr-hf/starter.h"
#include "ovr-hf/store.h"

namespace ovr {
namespace fs = std::filesystem;
namespace {

bool is_font(const fs::path& file) {
  static constexpr std::string_view kinds[] = {"woff2", "woff", "ttf", "otf"};
  return std::ranges::find(kinds, extension_of(file)) != std::end(kinds);
}

// Folders that were handed over before there was a list. A stranger's folder can name a photo by
// its whole path, too, so two of three things have to speak for a link: a project shows the same
// file, the folder lies where Ovrel makes such folders, and it was on the list already.
given::Links likely_links(const Tools& tools, const fs::path& folder, bool listed) {
  given::Links links = given::links_out(folder);
  if (links.empty()) return links;
  std::error_code error;
  const fs::path own = fs::canonical(hf::compositions_dir(tools.projects_dir), error);
  const bool is_own = !error && lies_in(fs::canonical(folder, error), own);
  std::set<fs::path> shown;
  for (const auto& file : footage_of_projects(tools.projects_dir)) {
    if (const fs::path real = fs::weakly_canonical(file, error); !error) shown.insert(real);
  }
  std::erase_if(links, [&](const auto& link) {
    return (is_font(link.second) || shown.contains(link.second)) + is_own + listed < 2;
  });
  return links;
}

}  // namespace

given::Links own_links(const Tools& tools, const fs::path& folder) {
  const auto all = hf::store::load(tools.data_dir);
  const auto known =
      std::ranges::find(all, folder, [](const auto& rec) { return fs::path(rec.path); });
  if (known == all.end()) return {};
  if (known->links) return *known->links;
  const given::Links links = likely_links(tools, folder, true);
  if (auto kept = hf::store::keep_links(tools.data_dir, known->id, links); !kept)
    note(kept.error());
  return links;
}

given::Links links_of_new(const Tools& tools, const fs::path& folder) {
  given::Links links = likely_links(tools, folder, false);
  // A folder that was moved or copied has the links of one on the list.
  const auto all = hf::store::load(tools.data_dir);
  for (const auto& link : given::links_out(folder)) {
    const bool is_known = std::ranges::any_of(all, [&](const hf::store::Rec& rec) {
      return rec.links && std::ranges::find(*rec.links, link) != rec.links->end();
    });
    if (is_known) links.insert(link);
  }
  return links;
}

std::optional<fs::path> comp_file(const Tools& tools, const fs::path& folder,
                                  const fs::path& path) {
  // Most files lie in the folder, and need no list.
  const auto file = given::file(folder, path, {});
  return file ? file : given::file(folder, path, own_links(tools, folder));
}

}  // namespace ovr
