#pragma once
#include <expected>
#include <string>
#include <utility>

namespace ovr {

// A value, or one finished English sentence for the person. Details go to the log through `plain`.
template <class T>
using Result = std::expected<T, std::string>;

inline std::unexpected<std::string> fail(std::string sentence) {
  return std::unexpected<std::string>(std::move(sentence));
}

// The sentence of work that was stopped; job frames and callers recognise exactly this text.
inline constexpr const char* kCancelled = "Cancelled";

}  // namespace ovr
