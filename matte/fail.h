#pragma once
#include <stdexcept>

namespace matte {

// Ends the run with its sentence, which is finished and for the person.
struct Fail : std::runtime_error {
  using std::runtime_error::runtime_error;
};

}  // namespace matte
