#pragma once
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "app/app.h"
#include "ovr-hf/html.h"

// The renderer brings fonts of its own, which films have in the place of fonts of the machine. The
// player shows a page with the same ones.
namespace ovr::preview {

// The style sheet that a film adds to a page with this text, without which its words are wider or
// narrower. `read` answers the file that a page of the folder names: scenes, style sheets. It is
// made once for the same names of fonts; empty when there is nothing to add.
std::string film_fonts(
    const App& app, std::string_view page,
    const std::function<std::optional<std::string>(std::string_view reference)>& read);

// hf.fonts: what the editor needs to write in the same fonts.
Result<Json> hf_fonts(App& app, const Json& args);

// Where a page asks for "any font without serifs" and the like first, a film names one.
void name_any_fonts(const hf::html::Doc& doc, std::vector<hf::html::Patch>& patches);

}  // namespace ovr::preview
