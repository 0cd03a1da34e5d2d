#pragma once
#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "ovr-core/json.h"
#include "platform/fonts.h"

// The computer's fonts as families, read once a process.
namespace ovr::fonts {

struct FontRef {
  std::string id;  // hangs on the file and the face; the page keeps what it loaded under it
  std::string family, style;
  int weight = 400;
  bool italic = false;
  std::string ps_name, path;
};
void to_json(Json& json, const FontRef& face);

struct Family {
  std::string family;
  std::vector<FontRef> faces;  // upright ones first, then from light to heavy
};
void to_json(Json& json, const Family& family);

struct FontList {
  std::vector<Family> families;  // by name
  std::unordered_map<std::string, FontRef> faces;

  // A face by its id; a project from another computer has other ids, so also by PostScript name.
  const FontRef* find(std::string_view id, std::string_view ps_name = {}) const;
};

FontList build(std::span<const platform::FontFace> faces);

// Whoever comes first builds the list; fonts that come later are seen after a restart.
const FontList& list();
void warm_up();  // on a thread of its own

// The families that a text may mean: "Helvetica Neue Bold" fits Helvetica Neue and Helvetica.
std::vector<Family> named(std::string_view name);

}  // namespace ovr::fonts
