#include "ovr-media/lut.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>

#include "ovr-core/files.h"
#include "ovr-core/log.h"
#include "ovr-core/random.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"

namespace ovr::lut {
namespace fs = std::filesystem;
namespace {

bool is_space(char c) { return c == ' ' || c == '\t' || c == '\v' || c == '\f'; }
bool is_digit(char c) { return c >= '0' && c <= '9'; }

std::string_view next_part(std::string_view& line) {
  while (!line.empty() && is_space(line.front())) line.remove_prefix(1);
  std::size_t end = 0;
  while (end < line.size() && !is_space(line[end])) ++end;
  const auto part = line.substr(0, end);
  line.remove_prefix(end);
  return part;
}

// "+1.", ".5" and "-2e-3" are numbers; "1e", "0x1" and what is not finite are none.
bool read_part(std::string_view part, double& value) {
  if (part.starts_with('+')) {
    part.remove_prefix(1);
    if (part.starts_with('-')) return false;
  }
  std::string_view digits = part;
  if (digits.starts_with('-')) digits.remove_prefix(1);
  if (digits.empty() ||
      !(is_digit(digits[0]) || (digits[0] == '.' && digits.size() > 1 && is_digit(digits[1])))) {
    return false;
  }
  const auto [end, error] = std::from_chars(part.data(), part.data() + part.size(), value);
  if (end != part.data() + part.size()) return false;
  if (error == std::errc::result_out_of_range) {  // too small is 0, too large is no number
    const auto exponent = part.find_first_of("eE");
    value = 0;
    return exponent != std::string_view::npos && part.substr(exponent + 1).starts_with('-');
  }
  return error == std::errc() && std::isfinite(value);
}

bool read_numbers(std::string_view line, double* into, std::size_t count) {
  for (std::size_t i = 0; i < count; ++i) {
    if (!read_part(next_part(line), into[i])) return false;
  }
  return next_part(line).empty();
}

bool is_keyword(std::string_view part) {
  const auto capital = [](char c) { return (c >= 'A' && c <= 'Z') || c == '_'; };
  return !part.empty() && capital(part.front()) &&
         std::ranges::all_of(part, [&](char c) { return capital(c) || is_digit(c); });
}

std::string at_line(const char* what, std::size_t line) {
  return std::string(what) + " (line " + std::to_string(line) + ").";
}

std::string shortest(double value) {
  char text[400];
  const auto end = std::to_chars(text, text + sizeof text, value, std::chars_format::fixed).ptr;
  return std::string(text, end);
}

}  // namespace

Result<Cube> parse_cube(std::string_view text) {
  Cube cube;
  bool one_dimension = false;
  std::size_t numbers = 0, number = 0;
  while (!text.empty()) {
    ++number;
    const auto end = text.find_first_of("\r\n");
    std::string_view line = text.substr(0, end);
    text.remove_prefix(end == std::string_view::npos
                           ? text.size()
                           : end + (text.substr(end, 2) == "\r\n" ? 2 : 1));
    while (line.starts_with("\xEF\xBB\xBF")) line.remove_prefix(3);
    line = trim(line);
    if (line.empty() || line.front() == '#') continue;
    std::string_view rest = line;
    const auto word = next_part(rest);
    if (!is_keyword(word)) {
      Colour row;
      if (!read_numbers(line, row.data(), 3)) {
        return fail(at_line("This look file has a line that is not valid", number));
      }
      cube.table.push_back(row);
      numbers += 3;
      continue;
    }
    if (!cube.table.empty()) {
      return fail(at_line("This look file has a setting after its table", number));
    }
    if (word == "TITLE") {
      rest = trim(rest);
      if (rest.size() < 2 || rest.front() != '"' || rest.back() != '"' ||
          rest.substr(1, rest.size() - 2).find('"') != std::string_view::npos) {
        return fail(at_line("This look file has a title that is not valid", number));
      }
      cube.title = rest.substr(1, rest.size() - 2);
    } else if (word == "LUT_3D_SIZE") {
      double size = 0;
      if (!read_numbers(rest, &size, 1) || size != std::floor(size) || size < 2 || size > 65) {
        return fail("This look file's table size must be 2 to 65.");
      }
      cube.size = static_cast<int>(size);
      cube.table.reserve(static_cast<std::size_t>(cube.size * cube.size * cube.size));
    } else if (word == "LUT_1D_SIZE") {
      one_dimension = true;
    } else if (word == "DOMAIN_MIN" || word == "DOMAIN_MAX") {
      if (!read_numbers(rest, (word == "DOMAIN_MIN" ? cube.min : cube.max).data(), 3)) {
        return fail(at_line("This look file has a line that is not valid", number));
      }
    } else {
      return fail(at_line("This look file has a line Ovrel does not understand", number));
    }
  }
  if (cube.size == 0) return fail("This look file is not a 3D table.");
  if (one_dimension) {
    return fail("This look file has a 1D table as well; only plain 3D tables are supported.");
  }
  for (int i = 0; i < 3; ++i) {
    if (!(cube.min[i] < cube.max[i])) {
      return fail("This look file's range (DOMAIN_MIN / DOMAIN_MAX) is not valid.");
    }
  }
  const auto wanted = static_cast<std::size_t>(cube.size) * cube.size * cube.size;
  if (cube.table.size() != wanted) {
    return fail("This look file should have " + std::to_string(wanted) + " colours but has " +
                std::to_string(numbers / 3) + ".");
  }
  return cube;
}

Result<Cube> read_cube(const fs::path& path) {
  std::error_code error;
  const auto status = fs::status(path, error);
  if (error) return fail("The look file was moved or deleted.");
  if (!fs::is_regular_file(status)) return fail("Choose a .cube look file.");
  if (fs::file_size(path, error) > 24 * 1024 * 1024) return fail("This look file is too large.");
  const auto read = read_file(path);
  if (!read.text) return fail(plain("Could not read the look file.", read.error));
  if (!is_utf8(*read.text)) return fail("This look file is not a text file.");
  return parse_cube(*read.text);
}

std::string canonical(const Cube& cube) {
  std::string title;
  for (const char c : cube.title) {
    if (c != '"' && c != '\r' && c != '\n') title += c;
  }
  std::string text;
  text.reserve(cube.table.size() * 28 + 200);
  text +=
      "TITLE \"" + cut_chars(title, 120) + "\"\nLUT_3D_SIZE " + std::to_string(cube.size) + "\n";
  for (const auto& [key, range] : {std::pair("DOMAIN_MIN", cube.min), {"DOMAIN_MAX", cube.max}}) {
    text += key;
    for (const double value : range) text += " " + shortest(value);
    text += "\n";
  }
  char number[400];
  for (const Colour& row : cube.table) {
    for (int i = 0; i < 3; ++i) {
      double value = std::round(row[i] * 1e6) / 1e6;
      if (value == 0) value = 0;  // never "-0.000000"
      const auto end =
          std::to_chars(number, number + sizeof number, value, std::chars_format::fixed, 6).ptr;
      text.append(number, end);
      text += i < 2 ? ' ' : '\n';
    }
  }
  return text;
}

Cube mixed(const Cube& cube, double strength) {
  Cube result = cube;
  const auto n = static_cast<std::size_t>(cube.size);
  for (std::size_t i = 0; i < cube.table.size(); ++i) {
    const std::array<std::size_t, 3> place{i % n, i / n % n, i / n / n};
    for (std::size_t c = 0; c < 3; ++c) {
      const double along = static_cast<double>(place[c]) / (cube.size - 1);
      const double same = cube.min[c] + along * (cube.max[c] - cube.min[c]);
      result.table[i][c] = same + (cube.table[i][c] - same) * strength;
    }
  }
  return result;
}

std::string new_id(const std::vector<std::string>& taken) {
  for (;;) {
    std::string id = "l" + random_hex(4);
    if (std::ranges::find(taken, id) == taken.end()) return id;
  }
}

std::string filter_path(const fs::path& path) {
  // Once for the option's value, once for the graph.
  const auto escaped = [](std::string_view text, std::string_view special) {
    std::string result;
    for (const char c : text) {
      if (special.find(c) != std::string_view::npos) result += '\\';
      result += c;
    }
    return result;
  };
  return escaped(escaped(path.string(), "':\\"), "',;[\\]");
}

}  // namespace ovr::lut
