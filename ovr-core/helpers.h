#pragma once
#include <charconv>
#include <concepts>
#include <cstddef>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "ovr-core/json.h"
#include "ovr-core/result.h"

namespace ovr {

// Random bytes in lower-case hexadecimal; good for ids and temporary names, also without a
// random device. Secrets come from `secret_hex`, which has nothing without real randomness.
std::string random_hex(std::size_t count);
std::optional<std::string> secret_hex(std::size_t count);

// Whether a text may be an id or one component of a path.
bool safe_name(std::string_view text);

std::string_view trim(std::string_view text);       // of ASCII white space
std::string_view trim_text(std::string_view utf8);  // of white space of every script
// The parts between runs of white space of every script.
std::vector<std::string_view> words_in(std::string_view utf8);
bool is_white(char32_t character);
// The parts between the separators: one more than there are of these.
std::vector<std::string_view> split(std::string_view text, char separator);
std::string lower_ascii(std::string_view text);
std::string lower_text(std::string_view utf8);                    // letters of every script
bool is_utf8(std::string_view bytes);
std::string to_utf8(std::string_view bytes);                      // invalid bytes become U+FFFD
std::string cut_chars(std::string_view utf8, std::size_t count);  // the first characters
// A text as its characters and back; a byte that is not UTF-8 becomes U+FFFD.
std::u32string characters(std::string_view utf8);
std::string to_utf8(std::u32string_view characters);
bool is_letter_or_digit(char32_t character);  // of every script
bool is_letter(char32_t character);
bool is_lower(char32_t character);
std::string upper_text(std::string_view utf8);
// A name as one part of a path: its first characters, whole and of at most 180 bytes together.
// Empty when nothing is left.
std::string as_file_name(std::string_view name, std::size_t characters = 80);
// A path as part of an address: all but letters, digits and / - . _ ~ as %XX.
std::string percent_encoded(std::string_view path);
// The extension without its dot, in lower case: "MP4" of "a.b.MP4" gives "mp4".
std::string extension_of(const std::filesystem::path& path);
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

std::string local_time(const char* format);  // now, as strftime writes it

std::optional<std::string> env(const char* name);
std::optional<std::string> env_set(const char* name);  // only when not empty

bool is_png(std::string_view bytes);         // by its signature
std::string base64(std::string_view bytes);  // with closing "=", without line breaks

// {dataUrl, bytes} of a PNG picture that the person chose.
Result<Json> png_data_url(const std::string& path);

}  // namespace ovr
