#include "app/server/without_sound.h"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <bit>
#include <optional>

namespace ovr {
namespace {

constexpr int kMostParts = 10000;  // in one list; a damaged file may hold any number

// A part of a file: what it is, and where its content lies.
struct Part {
  std::uint64_t id, start, from, to;
};

// Reads up to eight bytes as one number, the first byte first.
std::optional<std::uint64_t> number(int file, std::uint64_t at, std::size_t bytes) {
  std::array<unsigned char, 8> buffer{};
  if (::pread(file, buffer.data(), bytes, static_cast<off_t>(at)) != static_cast<ssize_t>(bytes)) {
    return std::nullopt;
  }
  std::uint64_t value = 0;
  for (std::size_t i = 0; i < bytes; ++i) value = value << 8 | buffer[i];
  return value;
}

// ---- MP4 and MOV: a size of four bytes, a name of four, and a longer size when that is 1 ----

constexpr std::uint64_t name(std::string_view text) {
  std::uint64_t value = 0;
  for (const char c : text) value = value << 8 | static_cast<unsigned char>(c);
  return value;
}

std::optional<Part> box(int file, std::uint64_t at, std::uint64_t end) {
  const auto head = end - at < 8 ? std::nullopt : number(file, at, 8);
  if (!head) return std::nullopt;
  std::uint64_t size = *head >> 32, from = at + 8;
  if (size == 1) {
    size = number(file, from, 8).value_or(0);
    from += 8;
  } else if (size == 0) {
    size = end - at;
  }
  if (size < from - at || size > end - at) return std::nullopt;
  return Part{*head & 0xffffffff, at, from, at + size};
}

// ---- WebM: name and size are as long as the zeros in front of their first bit say ----

std::optional<Part> element(int file, std::uint64_t at, std::uint64_t end) {
  const auto first = number(file, at, 1);
  if (!first || *first == 0) return std::nullopt;
  const auto id_bytes =
      static_cast<std::size_t>(std::countl_zero(static_cast<std::uint8_t>(*first))) + 1;
  const auto id = number(file, at, id_bytes);
  const auto mark = number(file, at + id_bytes, 1);
  if (!id || !mark || *mark == 0) return std::nullopt;
  const auto size_bytes =
      static_cast<std::size_t>(std::countl_zero(static_cast<std::uint8_t>(*mark))) + 1;
  const auto marked = number(file, at + id_bytes, size_bytes);
  const std::uint64_t from = at + id_bytes + size_bytes;
  if (!marked || from > end) return std::nullopt;
  const std::uint64_t most = (std::uint64_t{1} << (7 * size_bytes)) - 1;
  const std::uint64_t size = *marked & most;
  const bool open = size == most;  // a recording that was still written
  if (!open && size > end - from) return std::nullopt;
  return Part{*id, at, from, open ? end : from + size};
}

// ---- both ----

using Reader = std::optional<Part> (*)(int, std::uint64_t, std::uint64_t);

// The parts called `id` between two places; only the first one when `one` is set.
std::vector<Part> parts(int file, Reader read, std::uint64_t id, std::uint64_t from,
                        std::uint64_t to, bool one = false) {
  std::vector<Part> found;
  for (int i = 0; i < kMostParts && from < to; ++i) {
    const auto part = read(file, from, to);
    if (!part) break;
    if (part->id == id) found.push_back(*part);
    if (one && !found.empty()) break;
    from = part->to;
  }
  return found;
}

std::optional<Part> inside(int file, Reader read, std::uint64_t id, const Part& outer) {
  const auto found = parts(file, read, id, outer.from, outer.to, true);
  return found.empty() ? std::nullopt : std::optional(found.front());
}

}  // namespace

std::vector<Patch> without_sound(int file, std::uint64_t size) {
  std::vector<Patch> patches;
  const Part whole{0, 0, 0, size};
  constexpr std::uint64_t kWebm = 0x1a45dfa3, kSegment = 0x18538067, kTracks = 0x1654ae6b;
  constexpr std::uint64_t kTrack = 0xae, kType = 0x83, kSound = 2, kSoundFacts = 0xe1;
  if (number(file, 0, 4) == kWebm) {
    const auto segment = inside(file, element, kSegment, whole);
    const auto tracks = segment ? inside(file, element, kTracks, *segment) : std::nullopt;
    if (!tracks) return patches;
    for (const Part& track : parts(file, element, kTrack, tracks->from, tracks->to)) {
      const auto type = inside(file, element, kType, track);
      if (!type || number(file, type->from, 1) != kSound) continue;
      // Some players stop at data of a track that is not listed, so it becomes one that shows
      // nothing.
      patches.push_back({type->from, "\x20"});
      if (const auto facts = inside(file, element, kSoundFacts, track)) {
        patches.push_back({facts->start, "\xec"});
      }
    }
    std::ranges::sort(patches, {}, &Patch::at);
    return patches;
  }
  const auto film = inside(file, box, name("moov"), whole);
  if (!film) return patches;
  for (const Part& track : parts(file, box, name("trak"), film->from, film->to)) {
    const auto media = inside(file, box, name("mdia"), track);
    const auto handler = media ? inside(file, box, name("hdlr"), *media) : std::nullopt;
    if (handler && number(file, handler->from + 8, 4) == name("soun")) {
      patches.push_back({track.start + 4, "free"});
    }
  }
  return patches;
}

}  // namespace ovr
