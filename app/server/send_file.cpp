/*
 * Turns a Range header into a stretch of an open file and sends that stretch over a socket.
 * open_part opens the file and sets status, start and length; send_part then walks from start to
 * end, taking bytes from the file with sendfile and from the patches wherever one overlaps. The
 * caller has to look at the status in between: with 404 there is no regular file to send, and with
 * 416 start and length still describe the whole file.
 */
#include "app/server/send_file.h"

#include <fcntl.h>
#include <sys/sendfile.h>
#include <sys/socket.h>
#include <sys/stat.h>

#include <algorithm>
#include <cerrno>

#include "ovr-core/numbers.h"
#include "ovr-core/text.h"

namespace ovr {
namespace {

struct Bounds {
  std::uint64_t start, last;
};

// What "5-9", "5-" or "-3" means for a file of `size` bytes; none when that cannot be met.
std::optional<Bounds> bounds(std::string_view range, std::uint64_t size) {
  const auto dash = range.find('-');
  if (dash == std::string_view::npos) return std::nullopt;
  const auto first = trim(range.substr(0, dash));
  const auto second = trim(range.substr(dash + 1));
  // "-3" asks for the last three bytes. In a file of 200 bytes "-500" gives 0 to 199, because the
  // count is cut to the size.
  if (first.empty()) {
    const auto count = read_whole<std::uint64_t>(second);
    if (!count || *count == 0 || size == 0) return std::nullopt;
    return Bounds{size - std::min(*count, size), size - 1};
  }
  const auto start = read_whole<std::uint64_t>(first);
  if (!start || *start >= size) return std::nullopt;
  if (second.empty()) return Bounds{*start, size - 1};
  const auto last = read_whole<std::uint64_t>(second);
  if (!last || *last < *start) return std::nullopt;
  // The end may lie beyond the file: "190-999" of 200 bytes gives 190 to 199.
  return Bounds{*start, std::min(*last, size - 1)};
}

bool send_stretch(int socket, int file, std::uint64_t from, std::uint64_t to) {
  auto offset = static_cast<off_t>(from);
  for (std::uint64_t left = to - from; left > 0;) {
    const auto most = static_cast<std::size_t>(std::min<std::uint64_t>(left, 1 << 30));
    // sendfile moves offset on by itself, and it may send less than asked, so left goes down by n.
    const ssize_t n = ::sendfile(socket, file, &offset, most);
    if (n < 0 && errno == EINTR) continue;
    if (n <= 0) return false;  // the client went away, or the file became shorter
    left -= static_cast<std::uint64_t>(n);
  }
  return true;
}

bool send_bytes(int socket, std::string_view bytes) {
  while (!bytes.empty()) {
    const ssize_t n = ::send(socket, bytes.data(), bytes.size(), MSG_NOSIGNAL);
    if (n < 0 && errno == EINTR) continue;
    if (n <= 0) return false;
    bytes.remove_prefix(static_cast<std::size_t>(n));
  }
  return true;
}

}  // namespace

FilePart open_part(const std::filesystem::path& path, std::optional<std::string_view> range) {
  FilePart part;
  // Without O_NONBLOCK, opening a named pipe waits for a writer.
  part.file = Fd(::open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
  struct stat info {};
  if (!part.file || ::fstat(part.file.get(), &info) != 0 || !S_ISREG(info.st_mode)) {
    part.status = 404;
    return part;
  }
  part.size = part.length = static_cast<std::uint64_t>(info.st_size);
  const std::string_view wanted = trim(range.value_or(""));
  // Several ranges at once, or another unit: the whole file.
  if (!wanted.starts_with("bytes=") || wanted.find(',') != std::string_view::npos) return part;
  if (const auto found = bounds(trim(wanted.substr(6)), part.size)) {
    part.status = 206;
    part.start = found->start;
    part.length = found->last - found->start + 1;
  } else {
    part.status = 416;
  }
  return part;
}

bool send_part(int socket, const FilePart& part) {
  const std::uint64_t end = part.start + part.length;
  std::uint64_t at = part.start;
  for (const Patch& patch : part.patches) {
    // A patch may begin before the stretch. With start 100 and a patch of 4 bytes at 98, after is
    // 102: the file gives nothing, the patch its last two bytes, and at becomes 102. The patches
    // must be in order, as at only moves forward.
    const std::uint64_t after = patch.at + patch.bytes.size();
    if (after <= at || patch.at >= end) continue;
    if (!send_stretch(socket, part.file.get(), at, std::max(at, patch.at))) return false;
    at = std::max(at, patch.at);
    const auto bytes = patch.bytes.substr(at - patch.at, end - at);
    if (!send_bytes(socket, bytes)) return false;
    at += bytes.size();
  }
  return send_stretch(socket, part.file.get(), at, end);
}

}  // namespace ovr
