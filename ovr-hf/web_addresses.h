#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace ovr::hf {

// What a page loads from the internet, each address once: without it, what they bring is missing
// from player and film, and nobody is told.
std::vector<std::string> web_addresses(std::string_view page);

}  // namespace ovr::hf
