#include "ovr-core/helpers.h"

#include <fcntl.h>
#include <sodium.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <chrono>
#include <clocale>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <cwctype>

#include "ovr-core/files.h"
#include "ovr-core/log.h"

namespace ovr {
namespace {

std::string hex(const std::vector<unsigned char>& bytes) {
  static constexpr char digits[] = "0123456789abcdef";
  std::string text;
  text.reserve(bytes.size() * 2);
  for (const unsigned char b : bytes) {
    text += digits[b >> 4];
    text += digits[b & 15];
  }
  return text;
}

bool read_random(std::vector<unsigned char>& bytes) {
  const int fd = ::open("/dev/urandom", O_RDONLY | O_CLOEXEC);
  if (fd < 0) return false;
  std::size_t done = 0;
  while (done < bytes.size()) {
    const ssize_t n = ::read(fd, bytes.data() + done, bytes.size() - done);
    if (n < 0 && errno == EINTR) continue;
    if (n <= 0) break;
    done += static_cast<std::size_t>(n);
  }
  ::close(fd);
  return done == bytes.size();
}

}  // namespace

std::string random_hex(std::size_t count) {
  std::vector<unsigned char> bytes(count);
  if (!read_random(bytes)) {
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    std::uint64_t state = static_cast<std::uint64_t>(
        std::chrono::duration_cast<std::chrono::nanoseconds>(now).count());
    state ^= static_cast<std::uint64_t>(::getpid()) << 32;
    for (auto& byte : bytes) {
      state ^= state << 13;
      state ^= state >> 7;
      byte = static_cast<unsigned char>(state);
      state ^= state << 17;
    }
  }
  return hex(bytes);
}

std::optional<std::string> secret_hex(std::size_t count) {
  std::vector<unsigned char> bytes(count);
  if (!read_random(bytes)) return std::nullopt;
  return hex(bytes);
}

bool safe_name(std::string_view text) {
  if (text.empty() || text.size() > 100 || text.front() == '.') return false;
  return std::ranges::all_of(text, [](char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '.' ||
           c == '_' || c == '-';
  });
}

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

std::string as_file_name(std::string_view name, std::size_t count) {
  constexpr std::size_t kMostBytes = 180;  // a date, a number and an ending still fit behind it
  std::u32string safe = characters(name);
  for (char32_t& c : safe) {
    if (c < 0x20 || (c >= 0x7F && c < 0xA0) || c == '/' || c == ':' || c == '\\') c = '-';
  }
  const std::string text = to_utf8(std::u32string_view(safe));
  std::string_view bare = trim_text(text);
  bare.remove_prefix(std::min(bare.size(), bare.find_first_not_of('.')));
  bare = trim_text(bare);
  if (bare.find_first_not_of(". ") == std::string_view::npos) return "";
  std::string cut = cut_chars(bare, count);
  while (cut.size() > kMostBytes) cut = cut_chars(bare, --count);
  return cut;
}

std::string percent_encoded(std::string_view path) {
  static constexpr char digits[] = "0123456789ABCDEF";
  std::string text;
  for (const char c : path) {
    const auto byte = static_cast<unsigned char>(c);
    if ((c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') ||
        std::string_view("/-._~").find(c) != std::string_view::npos) {
      text += c;
    } else {
      text += {'%', digits[byte >> 4], digits[byte & 15]};
    }
  }
  return text;
}

std::string extension_of(const std::filesystem::path& path) {
  const std::string extension = path.extension().string();
  return extension.empty() ? "" : lower_ascii(std::string_view(extension).substr(1));
}

std::string number_text(double value) {
  char text[64];
  const auto end = std::to_chars(text, text + sizeof text, value).ptr;
  return std::string(text, end);
}

std::string number_text(double value, int decimals) {
  char text[400];
  const auto end =
      std::to_chars(text, text + sizeof text, value, std::chars_format::fixed, decimals).ptr;
  std::string result(text, end);
  if (result.starts_with('-') && result.find_first_not_of("-0.") == std::string::npos) {
    result.erase(0, 1);
  }
  return result;
}

std::optional<double> read_number(std::string_view text) {
  double value = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  if (error != std::errc() || end != text.data() + text.size() || !std::isfinite(value)) {
    return std::nullopt;
  }
  return value;
}

double rounded(double value, int decimals) {
  const double scale = std::pow(10, decimals);
  return std::round(value * scale) / scale;
}

std::string local_time(const char* format) {
  char text[64];
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  ::localtime_r(&now, &local);
  return {text, std::strftime(text, sizeof text, format, &local)};
}

std::optional<std::string> env(const char* name) {
  const char* value = std::getenv(name);
  if (!value) return std::nullopt;
  return std::string(value);
}

std::optional<std::string> env_set(const char* name) {
  auto value = env(name);
  if (value && value->empty()) return std::nullopt;
  return value;
}

bool is_png(std::string_view bytes) { return bytes.starts_with("\x89PNG\r\n\x1a\n"); }

std::string base64(std::string_view bytes) {
  constexpr int variant = sodium_base64_VARIANT_ORIGINAL;
  std::string text(sodium_base64_encoded_len(bytes.size(), variant), 0);
  sodium_bin2base64(text.data(), text.size(), reinterpret_cast<const unsigned char*>(bytes.data()),
                    bytes.size(), variant);
  text.pop_back();  // the encoder's closing zero
  return text;
}

Result<Json> png_data_url(const std::string& path) {
  constexpr std::uintmax_t largest = 16 * 1024 * 1024;
  const std::filesystem::path file(path);
  if (!file.is_absolute()) return fail("Choose a picture from this Mac.");
  std::error_code error;
  if (!std::filesystem::is_regular_file(file, error)) return fail("This picture was not found.");
  if (extension_of(file) != "png") return fail("Choose a PNG picture.");
  const auto size = std::filesystem::file_size(file, error);
  if (error) return fail("This picture was not found.");
  if (size > largest) return fail("This picture is too big. Use one under 16 MB.");
  const auto bytes = read_file(file).text;
  if (!bytes) return fail("This picture could not be read.");
  if (!is_png(*bytes)) return fail("This file is not a PNG picture.");
  return Json{{"dataUrl", "data:image/png;base64," + base64(*bytes)}, {"bytes", bytes->size()}};
}

}  // namespace ovr
