#include "app/setup/missing.h"

#include "app/setup/sources.h"
#include "ovr-media/engine.h"
#include "ovr-media/ffmpeg.h"

namespace ovr::setup {

void to_json(Json& json, const Missing& missing) {
  json = {{"id", missing.id},
          {"label", missing.label},
          {"installable", missing.installable},
          {"message", missing.message}};
}

std::vector<Missing> missing(const Tools& tools) {
  std::vector<Missing> list;
  const Sources from = sources();
  const auto engine = engine::status(tools);
  if (!engine.installed || !engine.browser) {
    // The app folder brings the renderer along, but not its browser.
    if (engine.bundled && !engine.installed) {
      list.push_back({"engine", "render engine", false,
                      "The render engine inside the app is damaged. Please download Ovrel again."});
    } else {
      list.push_back({"engine", "render engine", engine.installed || !from.node.empty(),
                      "The render engine is missing. Go to Home and press Download."});
    }
  }
  if (!tools.ffmpeg || !tools.ffprobe) {
    list.push_back({"tools", "video tools", false, kNoVideoTools});
  }
  if (!tools.whisper) {
    list.push_back(
        {"captions", "caption tools", false, "Caption tools are not installed on this computer."});
  } else if (!tools.whisper_model) {
    list.push_back({"captions", "caption tools", !from.model.empty(),
                    "The caption tools are missing. Go to Home and press Download."});
  }
  // Debian's own is years old, and fails on many sites.
  if (!tools.ytdlp || *tools.ytdlp == "/usr/bin/yt-dlp") {
    list.push_back({"links", "link download tool", !from.ytdlp.empty(),
                    "The link download tool is missing. Go to Home and press Download."});
  }
  return list;
}

}  // namespace ovr::setup
