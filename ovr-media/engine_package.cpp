#include "ovr-media/engine_package.h"

// The assembler reads the files; they are named as this file's dependencies in CMakeLists.txt.
#define OVR_EMBED(name, file)                                            \
  asm(".section .rodata\n" #name "_begin:\n.incbin \"" file "\"\n" #name \
      "_end:\n.byte 0\n.previous\n");                                    \
  extern "C" const char name##_begin[], name##_end[]

OVR_EMBED(ovr_engine_package, OVR_ENGINE_DIR "/package.json");
OVR_EMBED(ovr_engine_lock, OVR_ENGINE_DIR "/package-lock.json");

namespace ovr::engine {

const std::string_view kPackageJson(ovr_engine_package_begin, ovr_engine_package_end);
const std::string_view kPackageLock(ovr_engine_lock_begin, ovr_engine_lock_end);

}  // namespace ovr::engine
