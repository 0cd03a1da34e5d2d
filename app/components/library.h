#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "app/app.h"
#include "app/components/files.h"

// "My components": the person's own library, a folder for each component, which they may also
// change in the file manager. Nothing is kept between two requests but the sums of files.
namespace ovr::complib {

std::filesystem::path library_dir();

// A name that somebody typed, with single spaces between its words.
std::string tidy_name(std::string_view name);
// A component's name as the name of its folder.
Result<std::string> folder_name(std::string_view name);
bool valid_folder(std::string_view name);
// What lies under a name already, whichever capitals it is written with; "" for nothing.
std::string taken_name(const std::filesystem::path& library, std::string_view name);
// The real folder of an entry; nothing for one that leads out of the library.
std::optional<std::filesystem::path> lib_folder(const std::filesystem::path& library,
                                                std::string_view name);

// One entry as it lies there: either why it cannot be used, or what the model says of it.
struct Entry {
  std::string folder, reason;
  Json item;   // its texts and files
  Json check;  // {ok, def, …} or {ok, problem, newer}
};
Result<std::vector<Entry>> checked(const App& app, const std::filesystem::path& library,
                                   std::string_view only = {});
Json entry_answer(const Entry& entry);

// An entry that can be put into a project.
struct Usable {
  std::filesystem::path folder;
  Json def;
  std::vector<components::FileRecord> files;  // those that the definition lists
};
Result<Usable> usable(const App& app, const std::filesystem::path& library, std::string_view name);

// The files that a definition lists.
std::vector<components::FileRecord> only_listed(std::vector<components::FileRecord> files,
                                                const Json& def);

// Adds `newer` to the components of a project that came from the library: the version there when it
// is a later one, else null.
void mark_newer(Json& components);

}  // namespace ovr::complib
