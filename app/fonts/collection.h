#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace ovr::fonts {

// One face out of a font collection, as a font file of its own: browsers read no collections.
// Nothing when the file is none, or has no face of that PostScript name.
std::optional<std::string> collection_face(const std::filesystem::path& file,
                                           std::string_view ps_name);

}  // namespace ovr::fonts
