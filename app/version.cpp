#include "app/app.h"

namespace ovr {

const char* const kVersion = OVR_VERSION;

}  // namespace ovr
