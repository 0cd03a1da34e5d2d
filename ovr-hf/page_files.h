#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "ovr-hf/clock.h"

namespace ovr::hf {

// Something that a page shows, plays or runs, and where it is to be found.
struct Named {
  std::vector<std::string> addresses;  // as the page writes them; one of them is enough
  std::string base;     // the folder of the file that names it; empty: the page's own
  bool needed = false;  // the film lacks something without it
  bool drawn = false;   // or may be drawn with something else in its place
};

// What a value of a style sheet names with "url(…)", as parts of it, but for what it holds itself.
std::vector<std::string_view> addresses_in(std::string_view value);

// All that a page names, with its scenes and style sheets as far as `files` can read them.
std::vector<Named> named_files(std::string_view page, const model::Files& files = {});

// What a page loads from the internet, each address once: without it, what they bring is missing
// from player and film, and nobody is told.
std::vector<std::string> web_addresses(std::string_view page);

// What to tell a person when a page shows a file from outside the composition's folder, which
// neither player nor film does; the first one counts.
std::optional<std::string> outside_file(std::string_view page, const model::Files& files);

}  // namespace ovr::hf
