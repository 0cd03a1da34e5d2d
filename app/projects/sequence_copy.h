#pragma once
#include <map>
#include <string>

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

// Writes into a sequence what it had only from its project.
void settle(Json& sequence, const Home& home);

}  // namespace ovr::sequences
