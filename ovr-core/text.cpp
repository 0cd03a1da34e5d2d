#include "ovr-core/text.h"

#include <algorithm>
#include <clocale>
#include <cwctype>

namespace ovr {

std::string_view trim(std::string_view text) {
  constexpr std::string_view white = " \t\r\n\v\f";
  const auto first = text.find_first_not_of(white);
  if (first == std::string_view::npos) return {};
  return text.substr(first, text.find_last_not_of(white) - first + 1);
}

std::vector<std::string_view> split(std::string_view text, char separator) {
  std::vector<std::string_view> parts;
  for (;;) {
    const auto end = text.find(separator);
    parts.push_back(text.substr(0, end));
    if (end == std::string_view::npos) return parts;
    text.remove_prefix(end + 1);
  }
}

std::string lower_ascii(std::string_view text) {
  std::string lower(text);
  for (char& c : lower) {
    if (c >= 'A' && c <= 'Z') c += 32;
  }
  return lower;
}

namespace {

// The length of the valid UTF-8 character at the start of `s`, or 0.
std::size_t char_length(std::string_view s) {
  const auto at = [&](std::size_t i) { return static_cast<unsigned char>(s[i]); };
  const unsigned char a = at(0);
  if (a < 0x80) return 1;
  std::size_t length = a >= 0xC2 && a <= 0xDF ? 2 : (a & 0xF0) == 0xE0 ? 3 : 0;
  if (a >= 0xF0 && a <= 0xF4) length = 4;
  if (length == 0 || s.size() < length) return 0;
  for (std::size_t i = 1; i < length; ++i) {
    if ((at(i) & 0xC0) != 0x80) return 0;
  }
  const unsigned char b = at(1);
  if ((a == 0xE0 && b < 0xA0) || (a == 0xED && b > 0x9F) || (a == 0xF0 && b < 0x90) ||
      (a == 0xF4 && b > 0x8F)) {
    return 0;
  }
  return length;
}

}  // namespace

bool is_utf8(std::string_view bytes) {
  while (!bytes.empty()) {
    const std::size_t length = char_length(bytes);
    if (length == 0) return false;
    bytes.remove_prefix(length);
  }
  return true;
}

std::string to_utf8(std::string_view bytes) {
  std::string text;
  text.reserve(bytes.size());
  while (!bytes.empty()) {
    const std::size_t length = char_length(bytes);
    if (length == 0) {
      text += "\xEF\xBF\xBD";
      bytes.remove_prefix(1);
    } else {
      text += bytes.substr(0, length);
      bytes.remove_prefix(length);
    }
  }
  return text;
}

std::string cut_chars(std::string_view utf8, std::size_t count) {
  std::size_t end = 0;
  while (count > 0 && end < utf8.size()) {
    end += std::max<std::size_t>(1, char_length(utf8.substr(end)));
    --count;
  }
  return std::string(utf8.substr(0, end));
}

std::string cut_bytes(std::string_view utf8, std::size_t most) {
  std::size_t end = std::min(most, utf8.size());
  while (end > 0 && end < utf8.size() && (static_cast<unsigned char>(utf8[end]) & 0xC0) == 0x80) {
    --end;
  }
  return std::string(utf8.substr(0, end));
}

namespace {

// The character that begins at a place, and its bytes; a byte that is not UTF-8 is U+FFFD.
struct Char {
  char32_t code = 0xFFFD;
  std::size_t length = 1;
};

Char char_at(std::string_view text) {
  const std::size_t length = char_length(text);
  if (length == 0) return {};
  const auto a = static_cast<unsigned char>(text[0]);
  char32_t code = length == 1 ? a : a & (0x7F >> length);
  for (std::size_t k = 1; k < length; ++k) code = code << 6 | (text[k] & 0x3F);
  return {code, length};
}

// A Unicode locale, whatever the program's own.
locale_t unicode() {
  static const locale_t locale = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
  return locale;
}

}  // namespace

std::u32string characters(std::string_view text) {
  std::u32string all;
  while (!text.empty()) {
    const Char c = char_at(text);
    all += c.code;
    text.remove_prefix(c.length);
  }
  return all;
}

bool is_white(char32_t c) {
  return (c >= '\t' && c <= '\r') || c == ' ' || c == 0x85 || c == 0xA0 || c == 0x1680 ||
         (c >= 0x2000 && c <= 0x200A) || c == 0x2028 || c == 0x2029 || c == 0x202F || c == 0x205F ||
         c == 0x3000;
}

std::vector<std::string_view> words_in(std::string_view text) {
  std::vector<std::string_view> words;
  std::size_t begin = 0, at = 0;
  const auto end_word = [&] {
    if (at > begin) words.push_back(text.substr(begin, at - begin));
  };
  while (at < text.size()) {
    const Char c = char_at(text.substr(at));
    if (is_white(c.code)) {
      end_word();
      begin = at + c.length;
    }
    at += c.length;
  }
  end_word();
  return words;
}

std::string_view trim_text(std::string_view text) {
  while (!text.empty()) {
    const Char first = char_at(text);
    if (!is_white(first.code)) break;
    text.remove_prefix(first.length);
  }
  while (!text.empty()) {
    std::size_t last = text.size() - 1;
    while (last > 0 && text.size() - last < 3 && (text[last] & 0xC0) == 0x80) --last;
    const Char c = char_at(text.substr(last));
    if (!is_white(c.code) || last + c.length != text.size()) break;
    text = text.substr(0, last);
  }
  return text;
}

std::string to_utf8(std::u32string_view text) {
  std::string out;
  for (const char32_t c : text) {
    if (c < 0x80) {
      out += static_cast<char>(c);
      continue;
    }
    const int more = c < 0x800 ? 1 : c < 0x10000 ? 2 : 3;
    out += static_cast<char>((0xFF00 >> (more + 1) & 0xFF) | c >> 6 * more);
    for (int k = more - 1; k >= 0; --k) out += static_cast<char>(0x80 | (c >> 6 * k & 0x3F));
  }
  return out;
}

bool is_letter(char32_t c) {
  return ::iswalpha_l(static_cast<wint_t>(c), unicode()) && !(c >= '0' && c <= '9');
}

bool is_lower(char32_t c) { return ::iswlower_l(static_cast<wint_t>(c), unicode()); }

std::string upper_text(std::string_view text) {
  std::u32string all = characters(text);
  for (char32_t& c : all)
    c = static_cast<char32_t>(::towupper_l(static_cast<wint_t>(c), unicode()));
  return to_utf8(std::u32string_view(all));
}

bool is_letter_or_digit(char32_t c) {
  return unicode() && iswalnum_l(static_cast<wint_t>(c), unicode());
}

std::string lower_text(std::string_view text) {
  std::u32string all = characters(text);
  if (unicode())
    for (char32_t& c : all)
      c = static_cast<char32_t>(towlower_l(static_cast<wint_t>(c), unicode()));
  return to_utf8(all);
}

}  // namespace ovr
