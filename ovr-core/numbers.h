#pragma once
#include <charconv>
#include <concepts>
#include <optional>
#include <string>
#include <string_view>

namespace ovr {

// A number as JavaScript, ffmpeg and the renderer read it, whatever the locale.
std::string number_text(double value);
std::string number_text(double value, int decimals);
std::optional<double> read_number(std::string_view text);  // the whole text, finite
double rounded(double value, int decimals);                // halves away from zero

// A whole number that fits `T` and is all of the text; one "+" may stand before it.
template <std::integral T>
std::optional<T> read_whole(std::string_view text, int base = 10) {
  if (text.starts_with('+')) text.remove_prefix(1);
  T value{};
  const char* const end = text.data() + text.size();
  const auto [stop, error] = std::from_chars(text.data(), end, value, base);
  if (error != std::errc() || stop != end) return std::nullopt;
  return value;
}

}  // namespace ovr
