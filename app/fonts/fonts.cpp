#include "app/fonts/fonts.h"

#include <pthread.h>
#include <sodium.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdlib>
#include <map>
#include <thread>
#include <tuple>

#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/names.h"
#include "ovr-core/text.h"

namespace ovr::fonts {
namespace {

// What a style's name says of its weight; the first word that it contains counts.
constexpr std::pair<std::string_view, int> kWords[] = {
    {"hairline", 100}, {"ultralight", 100}, {"extralight", 200}, {"thin", 100},
    {"light", 300},    {"book", 400},       {"regular", 400},    {"medium", 500},
    {"demibold", 600}, {"semibold", 600},   {"extrabold", 800},  {"ultrabold", 800},
    {"heavy", 800},    {"black", 900},      {"bold", 700}};

constexpr std::string_view kKinds[] = {"ttf", "otf", "ttc", "otc", "woff", "woff2", "dfont"};

std::string id_of(const platform::FontFace& face) {
  std::string text = face.path + '\0' + face.postscript;
  // Some variable fonts give several of their styles one name.
  if (face.instance) text += '\0' + std::to_string(face.instance);
  std::array<unsigned char, crypto_hash_sha256_BYTES> digest;
  crypto_hash_sha256(digest.data(), reinterpret_cast<const unsigned char*>(text.data()),
                     text.size());
  std::array<char, 11> hex;
  return "f-" + std::string(sodium_bin2hex(hex.data(), hex.size(), digest.data(), 5));
}

// The names of styles are more to be trusted than a weight that lies far from them.
int weight_of(const platform::FontFace& face, std::string style) {
  std::erase_if(style, [](char c) { return c == ' ' || c == '-' || c == '_'; });
  const auto word =
      std::ranges::find_if(kWords, [&](const auto& one) { return style.contains(one.first); });
  const bool far = word != std::end(kWords) && std::abs(word->second - face.weight) > 100;
  return far ? word->second : face.weight;
}

bool is_listed(const platform::FontFace& face) {
  return !face.family.empty() && !face.family.starts_with('.') && !face.postscript.empty() &&
         !face.postscript.starts_with('.') &&
         std::ranges::find(kKinds, extension_of(face.path)) != std::end(kKinds) &&
         is_file(face.path);
}

}  // namespace

void to_json(Json& json, const FontRef& face) {
  json = {{"id", face.id},
          {"family", face.family},
          {"style", face.style},
          {"weight", face.weight},
          {"italic", face.italic},
          {"psName", face.ps_name},
          {"path", to_utf8(face.path)}};
}

void to_json(Json& json, const Family& family) {
  json = {{"family", family.family}, {"faces", family.faces}};
}

const FontRef* FontList::find(std::string_view id, std::string_view ps_name) const {
  if (const auto face = faces.find(std::string(id)); face != faces.end()) return &face->second;
  if (ps_name.empty()) return nullptr;
  for (const auto& family : families) {
    const auto face = std::ranges::find(family.faces, ps_name, &FontRef::ps_name);
    if (face != family.faces.end()) return &*face;
  }
  return nullptr;
}

FontList build(std::span<const platform::FontFace> faces) {
  FontList list;
  std::map<std::string, Family> families;  // by lower-case name
  for (const auto& face : faces) {
    if (!is_listed(face)) continue;
    const std::string style = lower_ascii(face.style);
    const FontRef ref{id_of(face),
                      face.family,
                      face.style.empty() ? "Regular" : face.style,
                      weight_of(face, style),
                      face.italic || style.contains("italic") || style.contains("oblique"),
                      face.postscript,
                      face.path};
    if (!list.faces.emplace(ref.id, ref).second) continue;
    Family& family = families[lower_text(face.family)];
    if (family.family.empty()) family.family = face.family;
    family.faces.push_back(ref);
  }
  for (auto& [name, family] : families) {
    std::ranges::stable_sort(family.faces, {}, [](const FontRef& face) {
      return std::tie(face.italic, face.weight, face.style);
    });
    list.families.push_back(std::move(family));
  }
  return list;
}

const FontList& list() {
  // Never destroyed: the thread may still read it when the program ends.
  static const FontList& built = *new FontList(build(platform::font_faces()));
  return built;
}

void warm_up() {
  try {
    std::thread([] {
      pthread_setname_np(pthread_self(), "fonts");
      const auto start = std::chrono::steady_clock::now();
      const FontList& fonts = list();
      const auto took = std::chrono::duration_cast<std::chrono::milliseconds>(
          std::chrono::steady_clock::now() - start);
      log("found " + std::to_string(fonts.families.size()) + " font families (" +
          std::to_string(fonts.faces.size()) + " files) in " + std::to_string(took.count()) +
          " ms");
    }).detach();
  } catch (const std::system_error&) {
  }
}

std::vector<Family> named(std::string_view name) {
  const std::string wanted = lower_text(trim(name));
  std::vector<Family> found;
  std::ranges::copy_if(list().families, std::back_inserter(found), [&](const Family& family) {
    const std::string known = lower_text(family.family);
    return wanted == known || wanted.starts_with(known + " ");
  });
  return found;
}

}  // namespace ovr::fonts
