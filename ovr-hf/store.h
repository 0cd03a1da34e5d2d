#pragma once
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "ovr-core/given_folder.h"
#include "ovr-core/json.h"
#include "ovr-core/result.h"
#include "ovr-hf/clock.h"

// The list of the compositions that the program knows: compositions.json in its data folder. The
// folders themselves belong to the person; nothing here changes them.
namespace ovr::hf::store {

namespace fs = std::filesystem;

struct Rec {
  std::string id, name, path, added;
  // What the program linked there; none for an entry that is older than such lists.
  std::optional<given::Links> links;
  bool removed = false;  // from the list; its links are remembered for when it comes back
};

// What is known about the files of a folder.
using FilesOf = std::function<model::Files(const fs::path& folder)>;

std::vector<Rec> load(const fs::path& data);  // in the order of adding; empty without a list

// What a list shows of one: {id, name, path, modified, duration, version, missing}.
Json entry(const Rec& rec, const FilesOf& files_of = {});
Json list(const fs::path& data, const FilesOf& files_of = {});  // the last changed first

// {files, texts}: "files" changes with every page, style sheet, script, font or media file of a
// composition but its main page, "texts" only with those that somebody wrote. Films that were made
// there do not count.
Json state_of_files(const fs::path& folder);

// Puts a folder with an index.html on the list, once; answers its entry. `links_of` tells which
// links there are the program's own.
using LinksOf = std::function<given::Links(const fs::path& folder)>;
Result<Json> add(const fs::path& data, std::string_view path, const FilesOf& files_of = {},
                 const LinksOf& links_of = {});
Result<void> keep_links(const fs::path& data, std::string_view id, const given::Links& links);
Result<void> remove(const fs::path& data, std::string_view id);

Result<Rec> get(const fs::path& data, std::string_view id);
Result<fs::path> dir_of(const fs::path& data, std::string_view id);  // of a page that is there

}  // namespace ovr::hf::store
