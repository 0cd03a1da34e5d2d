#include "ovr-hf/starter.h"

#include "ovr-core/environment.h"
#include "ovr-core/files.h"
#include "ovr-core/log.h"
#include "ovr-core/names.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-hf/html.h"

namespace ovr::hf {

std::filesystem::path compositions_dir(const std::filesystem::path& projects) {
  const auto named = env("OVR_COMPOSITIONS_DIR");
  if (named && !trim(*named).empty()) return std::filesystem::absolute(*named);
  return projects.parent_path() / "Compositions";
}

namespace starter {
namespace {

constexpr const char* kNotMade = "Could not make the new video's folder.";

constexpr std::string_view kSettings = R"({
  "paths": {
    "blocks": "compositions",
    "components": "compositions/components",
    "assets": "assets"
  }
}
)";

constexpr std::string_view kFontFace = R"(
      @font-face {
        font-family: "Instrument Sans";
        src: url("lib/fonts/instrument-sans-vf.ttf") format("truetype");
        font-weight: 400 700;
        font-style: normal;
      })";

// People and assistants learn from this page how one is written that Ovrel can edit.
constexpr std::string_view kPage = R"(<!DOCTYPE html>
<html lang="en">
  <head>
    <meta charset="UTF-8">
    <meta name="viewport" content="width=1080, height=1920">
    <title>{title}</title>
    <script src="lib/gsap.min.js"></script>
    <style>{font-face}
      html,
      body {
        margin: 0;
        width: 1080px;
        height: 1920px;
        overflow: hidden;
        background: #101114;
      }
      #root {
        position: relative;
        isolation: isolate;
        width: 1080px;
        height: 1920px;
        overflow: hidden;
        background: #101114;
      }
      /* Time blocks and track names: empty and invisible. */
      #root .ovr-block,
      #root .ovr-label {
        position: absolute;
        left: 0;
        top: 0;
        width: 1px;
        height: 1px;
        overflow: hidden;
        pointer-events: none;
      }
      /* A caption group. The app writes size, colour and position on .ovr-word;
         scripts animate only the inner .ovr-t. */
      #root .caption {
        position: absolute;
        left: 90px;
        top: 1180px;
        width: 900px;
        text-align: center;
        font-family: {font};
        font-weight: 700;
        color: #ffffff;
        line-height: 1.1;
      }
      #root .ovr-word,
      #root .ovr-word > .ovr-t {
        display: inline-block;
      }
    </style>
  </head>
  <body>
    <!-- Tweakable composition (Ovrel). Rules: one .ovr-word per word with an .ovr-t inside,
         one .ovr-block per word (data-for = the word id) that holds its time, blocks on one
         track never overlap, ids are never renamed or removed (empty the text to drop a word),
         and the script reads times from the blocks and animates only .ovr-t. -->
    <div id="root" data-composition-id="main" data-start="0" data-duration="5" data-width="1080" data-height="1920" data-fps="30">
      <div id="track-captions" class="ovr-label clip" data-start="0" data-duration="0.05" data-track-index="1" data-timeline-label="Captions"></div>
      <div id="caption-1" class="caption" data-ovr-group="caption">
        <div id="caption-1-line-0" class="line" style="font-size: 120px"><span class="ovr-word" id="w-hello"><span class="ovr-t">Hello</span></span></div>
      </div>
      <div id="b-w-hello" class="ovr-block clip" data-for="w-hello" data-start="0.500" data-duration="4.000" data-track-index="1" data-timeline-label="Hello"></div>
    </div>
    <script>
      window.__timelines = window.__timelines || {};
      // Times come from the blocks, so moving a block moves its word.
      const times = new Map();
      for (const { dataset } of document.querySelectorAll(".ovr-block[data-for]")) times.set(dataset.for, dataset);
      const tl = gsap.timeline({ paused: true });
      // A word without a block is always there.
      const words = [...document.querySelectorAll(".ovr-word[id]")].filter(({ id }) => times.has(id));
      const textOf = (word) => word.querySelector(".ovr-t") || word;
      // All are hidden in one go. Without "immediateRender: false" the page would be laid out anew
      // for each of them: half a minute for ten minutes of captions.
      gsap.set(words.map(textOf), { opacity: 0 });
      for (const word of words) {
        const time = times.get(word.id);
        const start = parseFloat(time.start) || 0;
        const end = start + (parseFloat(time.duration) || 0);
        const text = textOf(word);
        tl.fromTo(text, { opacity: 0, y: 40 }, { opacity: 1, y: 0, duration: 0.3, ease: "power3.out", immediateRender: false }, start);
        tl.to(text, { opacity: 0, duration: 0.2, ease: "power1.in" }, Math.max(start, end - 0.2));
      }
      window.__timelines["main"] = tl;
    </script>
  </body>
</html>
)";

Result<void> fill(const fs::path& folder, std::string_view name, const fs::path& gsap,
                  const std::optional<fs::path>& font) {
  std::error_code error;
  fs::create_directory(folder / "assets", error);
  if (!error) fs::create_directory(folder / "lib", error);
  if (!error) fs::copy_file(gsap, folder / "lib/gsap.min.js", error);
  const bool with_font = font && is_file(*font);
  if (with_font && !error) fs::create_directory(folder / "lib/fonts", error);
  if (with_font && !error) {
    fs::copy_file(*font, folder / "lib/fonts/instrument-sans-vf.ttf", error);
  }
  if (error) return fail(plain(kNotMade, error));
  const auto settings = write_atomic(folder / "hyperframes.json", kSettings, kNotMade);
  if (!settings) return settings;
  return write_atomic(folder / "index.html", index_html(name, with_font), kNotMade);
}

}  // namespace

Result<fs::path> unique_dir(const fs::path& parent, std::string_view name) {
  std::string base = as_file_name(name);
  if (base.empty()) base = "Untitled video";
  fs::path folder = parent / base;
  std::error_code error;
  for (int n = 2; !fs::create_directory(folder, error); ++n) {
    // A name that a file has answers an error, one that a folder has does not.
    std::error_code ignored;
    if (error && !fs::exists(fs::symlink_status(folder, ignored))) {
      return fail(plain(kNotMade, error));
    }
    folder = parent / (base + " " + std::to_string(n));
  }
  return folder;
}

Result<void> create(const fs::path& folder, std::string_view name, const fs::path& gsap,
                    const std::optional<fs::path>& font) {
  std::error_code error;
  if (!fs::is_directory(folder, error) || !fs::is_empty(folder, error)) {
    return fail("A folder with this name already exists.");
  }
  const auto filled = fill(folder, name, gsap, font);
  if (!filled) fs::remove_all(folder, error);
  return filled;
}

std::string index_html(std::string_view name, bool with_font) {
  std::string page(kPage);
  const auto put = [&](std::string_view place, std::string_view text) {
    page.replace(page.find(place), place.size(), text);
  };
  put("{font}", with_font ? "\"Instrument Sans\", sans-serif" : "Inter, sans-serif");
  put("{font-face}", with_font ? kFontFace : "");
  put("{title}", html::escape_text(name));  // last: a name may hold any text
  return page;
}

}  // namespace starter
}  // namespace ovr::hf
