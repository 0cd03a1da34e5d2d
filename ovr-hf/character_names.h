#pragma once
#include <optional>
#include <string_view>

namespace ovr::hf::html {

// The character that "&eacute;" stands for, by its name; letter case counts.
std::optional<char32_t> named_character(std::string_view name);

}  // namespace ovr::hf::html
