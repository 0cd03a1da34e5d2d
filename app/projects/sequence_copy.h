#pragma once
#include <map>
#include <set>
#include <string>
#include <string_view>

#include "app/projects/sequence_facts.h"

// Making a sequence of one project fit to live in another. Nothing here touches the disk.
namespace ovr::sequences {

// What the clips of a project's sequences get from the project itself.
struct Home {
  Frame frame;
  std::string fit;                           // "fill" or "fit"
  Json look;                                 // of the whole film
  std::map<std::string, std::string> kinds;  // file id to "video", "audio" or "image"
  explicit Home(const Json& project);
};

// The main timeline of a project as a sequence of its own.
Json main_sequence(const Json& project);

// Writes into a sequence what it had only from its project, and forgets where it stood there.
void settle(Json& sequence, const Home& home);

// Ids that nothing in one import has twice: a prefix and eight hexadecimal digits.
class FreshIds {
 public:
  std::string make(std::string_view prefix);
  // The same new id for every mention of an old one.
  std::string tied(std::map<std::string, std::string>& ties, const std::string& old,
                   std::string_view prefix);

 private:
  std::set<std::string> used_;
};

// Old ids to new ones. A look with an empty new id is taken off.
struct IdMaps {
  std::map<std::string, std::string> media, nests, looks, components, groups, links;
};

// Gives every item a fresh id and points it to the new ids of what it uses.
void remap(Json& sequence, IdMaps& maps, FreshIds& ids);

}  // namespace ovr::sequences
