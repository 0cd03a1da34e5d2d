#include "app/fonts/collection.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cstdint>
#include <vector>

#include "ovr-core/fd.h"

namespace ovr::fonts {
namespace {

constexpr std::uint32_t kFacesMax = 256;
constexpr std::uint64_t kBytesMax = 80ull << 20;
constexpr std::uint32_t kPostscriptName = 6;
constexpr std::size_t kHeader = 12, kRecord = 16;  // bytes of a face's head and of its tables'

// Every number in the file is somebody else's: reads that reach beyond it answer nothing.
std::optional<std::string> read_at(const Fd& file, std::uint64_t offset, std::uint64_t length) {
  if (length > kBytesMax) return std::nullopt;
  std::string bytes(length, '\0');
  std::size_t done = 0;
  while (done < length) {
    const ssize_t read =
        ::pread(file.get(), bytes.data() + done, length - done, static_cast<off_t>(offset + done));
    if (read <= 0) return std::nullopt;
    done += static_cast<std::size_t>(read);
  }
  return bytes;
}

std::uint32_t number(std::string_view bytes, std::size_t at, int size) {
  std::uint32_t value = 0;
  for (int i = 0; i < size; ++i) value = value << 8 | static_cast<unsigned char>(bytes[at + i]);
  return value;
}

void put_number(std::string& bytes, std::size_t at, std::uint32_t value) {
  for (int i = 3; i >= 0; --i, value >>= 8) bytes[at + i] = static_cast<char>(value & 0xff);
}

// The first PostScript name of a "name" table, in one or two bytes a letter.
std::string postscript_name(std::string_view table) {
  if (table.size() < 6) return {};
  const std::size_t count = number(table, 2, 2), strings = number(table, 4, 2);
  for (std::size_t at = 6; at + 12 <= table.size() && at < 6 + 12 * count; at += 12) {
    if (number(table, at + 6, 2) != kPostscriptName) continue;
    const std::size_t from = strings + number(table, at + 10, 2), length = number(table, at + 8, 2);
    if (from + length > table.size()) return {};
    std::string name(table.substr(from, length));
    std::erase(name, '\0');
    return name;
  }
  return {};
}

std::uint64_t padded(std::uint64_t length) { return (length + 3) / 4 * 4; }

struct Face {
  std::string head, records;

  std::size_t tables() const { return records.size() / kRecord; }
  std::uint32_t offset(std::size_t i) const { return number(records, i * kRecord + 8, 4); }
  std::uint32_t length(std::size_t i) const { return number(records, i * kRecord + 12, 4); }
};

std::optional<std::string> font_file(const Fd& file, Face face) {
  std::uint64_t total = 0;
  for (std::size_t i = 0; i < face.tables(); ++i) total += face.length(i);
  if (total > kBytesMax) return std::nullopt;
  std::string bodies;
  for (std::size_t i = 0; i < face.tables(); ++i) {
    const auto table = read_at(file, face.offset(i), face.length(i));
    if (!table) return std::nullopt;
    const auto at = kHeader + face.records.size() + bodies.size();
    put_number(face.records, i * kRecord + 8, static_cast<std::uint32_t>(at));
    bodies += *table;
    bodies.resize(padded(bodies.size()));
  }
  return face.head + face.records + bodies;
}

}  // namespace

std::optional<std::string> collection_face(const std::filesystem::path& path,
                                           std::string_view ps_name) {
  const Fd file(::open(path.c_str(), O_RDONLY | O_CLOEXEC));
  const auto start = file ? read_at(file, 0, 12) : std::nullopt;
  if (!start || !start->starts_with("ttcf")) return std::nullopt;
  const std::uint32_t count = std::min(number(*start, 8, 4), kFacesMax);
  const auto offsets = read_at(file, 12, 4ull * count);
  if (!offsets) return std::nullopt;
  for (std::uint32_t i = 0; i < count; ++i) {
    const std::uint64_t at = number(*offsets, 4 * i, 4);
    auto head = read_at(file, at, kHeader);
    if (!head) return std::nullopt;
    auto records = read_at(file, at + kHeader, kRecord * number(*head, 4, 2));
    if (!records) return std::nullopt;
    Face face{std::move(*head), std::move(*records)};
    for (std::size_t table = 0; table < face.tables(); ++table) {
      if (!std::string_view(face.records).substr(table * kRecord).starts_with("name")) continue;
      const auto names = read_at(file, face.offset(table), face.length(table));
      if (!names) return std::nullopt;
      if (postscript_name(*names) == ps_name) return font_file(file, std::move(face));
      break;
    }
  }
  return std::nullopt;
}

}  // namespace ovr::fonts
