#pragma once
#include <functional>
#include <string>

#include "ovr-core/json.h"

namespace ovr {

// Every object anywhere in a project, but its file list, that names a media file by a usable id:
// clips, overlays and sounds, also inside sequences.
void for_each_media_item(
    const Json& project,
    const std::function<void(const std::string& media, const Json& item)>& use);

// Letters, digits, "-" and "_".
bool media_id_ok(std::string_view id);

}  // namespace ovr
