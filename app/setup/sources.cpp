#include "app/setup/sources.h"

#include "ovr-core/embed.h"
#include "ovr-core/environment.h"
#include "ovr-core/files.h"
#include "ovr-core/json.h"

OVR_EMBED(ovr_downloads, OVR_ASSETS_DIR "/downloads.json");

namespace ovr::setup {

Sources sources() {
  const auto named = env_set("OVR_DOWNLOADS");
  const auto list =
      named ? read_json(*named) : parse_json({ovr_downloads_begin, ovr_downloads_end});
  if (!list) return {};
  const Json& model = object_in(*list, "model");
  return {s(*list, "node"), s(model, "url"), s(model, "sha256"), s(*list, "ytdlp")};
}

}  // namespace ovr::setup
