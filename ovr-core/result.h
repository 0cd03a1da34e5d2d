#pragma once
#include <expected>
#include <string>
#include <string_view>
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

// What is not built yet says so: "Exports are" gives "Exports are not available yet in …".
inline std::string not_yet(std::string_view missing) {
  return std::string(missing) + " not available yet in this version of Ovrel.";
}

}  // namespace ovr
