#pragma once
#include <string_view>

namespace ovr::engine {

// The npm project of the render engine, kept inside the program (assets/engine).
extern const std::string_view kPackageJson, kPackageLock;

}  // namespace ovr::engine
