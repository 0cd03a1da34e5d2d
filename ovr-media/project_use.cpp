#include "ovr-media/project_use.h"

#include <algorithm>

namespace ovr {

bool media_id_ok(std::string_view id) {
  return !id.empty() && std::ranges::all_of(id, [](char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '-' ||
           c == '_';
  });
}

void for_each_media_item(
    const Json& project,
    const std::function<void(const std::string& media, const Json& item)>& use) {
  const std::function<void(const Json&)> visit = [&](const Json& value) {
    if (value.is_object()) {
      const std::string media = s(value, "media");
      if (media_id_ok(media)) use(media, value);
    }
    if (value.is_structured()) {
      for (const auto& inner : value) visit(inner);
    }
  };
  if (!project.is_object()) return;
  for (const auto& [key, value] : project.items()) {
    if (key != "media") visit(value);
  }
}

}  // namespace ovr
