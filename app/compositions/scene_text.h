#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "ovr-hf/clock.h"

namespace ovr {

// Who reads a scene: the renderer looks beside it first, a browser loads it by itself or finds it
// in the main page.
enum class Reads { kRenderer, kBrowser, kPage };

// A scene becomes a part of the main page, from where the files beside it have other names. This is
// its text with those names, or none when nothing changes. `scene` is its path in the composition;
// `has` tells whether a path there is a file.
std::optional<std::string> named_from_top(const std::string& text, std::string_view scene,
                                          Reads who,
                                          const std::function<bool(const std::string&)>& has);

// The player loads the scenes that the main page names, but not those that they name in turn. It
// takes them from templates of the main page, where a scene does not say in which file they are:
// these templates, made from what `read` answers for paths in the composition, …
std::string inner_scenes(const std::string& page, const hf::model::Files& files,
                         const std::function<std::optional<std::string>(const std::string&)>& read);
// … and such a scene.
std::string without_files_of_scenes(const std::string& scene);

}  // namespace ovr
