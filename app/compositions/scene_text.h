#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace ovr {

// A scene becomes a part of the main page, from where the files beside it have other names. This is
// its text with those names, or none when nothing changes. `scene` is its path in the composition;
// `has` tells whether a path there is a file.
enum class Reads { kRenderer, kBrowser };  // the renderer looks beside the scene first
std::optional<std::string> named_from_top(const std::string& text, std::string_view scene,
                                          Reads who,
                                          const std::function<bool(const std::string&)>& has);

}  // namespace ovr
