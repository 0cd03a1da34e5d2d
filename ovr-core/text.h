#pragma once
#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

namespace ovr {

// Bytes and characters of texts. Those that read UTF-8 know the letters of every script.

std::string_view trim(std::string_view text);       // of ASCII white space
std::string_view trim_text(std::string_view utf8);  // of white space of every script
// The parts between runs of white space of every script.
std::vector<std::string_view> words_in(std::string_view utf8);
bool is_white(char32_t character);
// The parts between the separators: one more than there are of these.
std::vector<std::string_view> split(std::string_view text, char separator);
std::string lower_ascii(std::string_view text);
std::string lower_text(std::string_view utf8);  // letters of every script
bool is_utf8(std::string_view bytes);
std::string to_utf8(std::string_view bytes);                      // invalid bytes become U+FFFD
std::string cut_chars(std::string_view utf8, std::size_t count);  // the first characters
std::string cut_bytes(std::string_view utf8, std::size_t most);   // as many whole ones as fit
// A text as its characters and back; a byte that is not UTF-8 becomes U+FFFD.
std::u32string characters(std::string_view utf8);
std::string to_utf8(std::u32string_view characters);
bool is_letter_or_digit(char32_t character);  // of every script
bool is_letter(char32_t character);
bool is_lower(char32_t character);
std::string upper_text(std::string_view utf8);

}  // namespace ovr
