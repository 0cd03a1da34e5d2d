/*
 * Lists the installed fonts through fontconfig and turns each one into a FontFace with a CSS
 * weight. The faces are sorted by file and then by index, so their order does not depend on the
 * order in which fontconfig gives them.
 */
#include "platform/fonts.h"

#include <fontconfig/fontconfig.h>

#include <algorithm>
#include <cmath>
#include <tuple>

namespace ovr::platform {
namespace {

std::string text(const FcPattern* face, const char* object) {
  FcChar8* value = nullptr;
  if (FcPatternGetString(face, object, 0, &value) != FcResultMatch) return {};
  // The string belongs to the pattern; the copy outlives the font set.
  return reinterpret_cast<const char*>(value);
}

int number(const FcPattern* face, const char* object) {
  int value = 0;
  return FcPatternGetInteger(face, object, 0, &value) == FcResultMatch ? value : 0;
}

int css_weight(const FcPattern* face) {
  double weight = FC_WEIGHT_REGULAR;
  FcPatternGetDouble(face, FC_WEIGHT, 0, &weight);
  const double css = FcWeightToOpenTypeDouble(weight);
  // A negative result means that fontconfig could not convert the weight. Others go to the nearest
  // hundred within 100 to 900: 380 becomes 400, and 950 rounds to 1000 and is held at 900.
  return css < 0 ? 400 : std::clamp(static_cast<int>(std::lround(css / 100)) * 100, 100, 900);
}

}  // namespace

std::vector<FontFace> font_faces() {
  struct Found {
    FontFace face;
    int index;
  };
  std::vector<Found> found;
  FcPattern* const all = FcPatternCreate();
  // A variable font stands once as a range, and once for each named style: only these are faces.
  FcPatternAddBool(all, FC_VARIABLE, FcFalse);
  FcObjectSet* const wanted =
      FcObjectSetBuild(FC_FAMILY, FC_STYLE, FC_FILE, FC_POSTSCRIPT_NAME, FC_SLANT, FC_WEIGHT,
                       FC_INDEX, static_cast<char*>(nullptr));
  FcFontSet* const set = FcFontList(nullptr, all, wanted);
  for (int i = 0; set && i < set->nfont; ++i) {
    const FcPattern* const face = set->fonts[i];
    const int index = number(face, FC_INDEX);
    // The upper 16 bits of the index number the named style of a variable font, the lower ones the
    // face in the file: 0x20001 gives style 2.
    found.push_back(
        {{text(face, FC_FAMILY), text(face, FC_STYLE), text(face, FC_POSTSCRIPT_NAME),
          text(face, FC_FILE), css_weight(face), number(face, FC_SLANT) > 0, index >> 16},
         index});
  }
  if (set) FcFontSetDestroy(set);
  FcObjectSetDestroy(wanted);
  FcPatternDestroy(all);
  std::ranges::sort(found, {}, [](const Found& one) { return std::tie(one.face.path, one.index); });
  std::vector<FontFace> faces;
  for (auto& one : found) faces.push_back(std::move(one.face));
  return faces;
}

}  // namespace ovr::platform
