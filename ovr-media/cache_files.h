#pragma once
#include <string>
#include <string_view>
#include <vector>

// What lies in a project's cache folder, which has a folder for each media file. A kind of file is
// one row; whoever serves, copies or clears such files reads it here.
namespace ovr::cache {

struct Kind {
  std::string_view name;  // "*" stands for a part that `valid` accepts, or for any
  bool (*valid)(std::string_view part) = nullptr;
  // The page's names for it. A name that several kinds have is answered by the first that exists.
  std::vector<std::string_view> served = {};
  bool travels = false;          // comes along when a sequence is taken into another project
  bool cleared = false;          // goes when the person clears a project's working files
  std::string_view folder = {};  // where such files lie, when it is no media file's folder
};

// The kind of a file in a folder of the cache; a null pointer for a name that no row knows.
const Kind* kind_of(std::string_view folder, std::string_view name);

// The files that may answer the page's name, the best first; none for names that nothing has.
std::vector<std::string> files_for(std::string_view served);

}  // namespace ovr::cache
