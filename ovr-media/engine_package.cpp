#include "ovr-media/engine_package.h"

#include "ovr-core/embed.h"

OVR_EMBED(ovr_engine_package, OVR_ENGINE_DIR "/package.json");
OVR_EMBED(ovr_engine_lock, OVR_ENGINE_DIR "/package-lock.json");

namespace ovr::engine {

const std::string_view kPackageJson(ovr_engine_package_begin, ovr_engine_package_end);
const std::string_view kPackageLock(ovr_engine_lock_begin, ovr_engine_lock_end);

}  // namespace ovr::engine
