#pragma once
#include <string>

#include "ovr-core/result.h"

// The sentence of a failure, or an empty text.
template <class T>
std::string error_of(const ovr::Result<T>& result) {
  return result ? "" : result.error();
}
