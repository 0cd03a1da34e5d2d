#pragma once
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "ovr-hf/clock.h"

namespace ovr::preview {

// What the editor adds to the main page of a composition that it plays.
struct Additions {
  std::string helper;   // the script that answers the editor; empty: none, and no marks for it
  std::string sounds;   // the script that plays short sounds; may be empty
  std::string editor;   // the only origin that it answers
  std::string fonts;    // the rules that load the fonts of its film
  std::string runtime;  // the address of the renderer's runtime, without which nothing plays
  hf::model::Files files = {};  // by which the page's last thing is known
};

struct PlayedPage {
  std::string html;
  std::string note;  // what was changed, in a few words
};

// How a file can be served that a page in this folder names.
struct Serving {
  bool own = false;   // it lies in the folder
  bool copy = false;  // it is a video with a prepared copy
};

// A page as it is served; its file stays as it is. None when nothing has to be changed.
std::optional<PlayedPage> played_page(const std::string& text,
                                      const std::optional<Additions>& additions,
                                      const std::function<Serving(std::string_view file)>& serving);

// A page or scene that asks for the fonts of its film, with the rules that load them.
std::string with_fonts(const std::string& text, const std::string& rules);

// What stands behind a video's name in the address of its prepared copy, and behind both in that of
// its picture without sound.
inline constexpr std::string_view kCopySuffix = ".ovr.mov";
inline constexpr std::string_view kPictureSuffix = ".ovr.mp4";

}  // namespace ovr::preview
