/*
 * Reads bytes from the system's random device and writes them as hexadecimal, two digits per byte.
 * Without the device, `random_hex` falls back to a simple generator, while `secret_hex` answers
 * nothing.
 */
#include "ovr-core/random.h"

#include <fcntl.h>
#include <unistd.h>
#include <cerrno>
#include <chrono>
#include <cstdint>
#include <vector>

namespace ovr {
namespace {

std::string hex(const std::vector<unsigned char>& bytes) {
  static constexpr char digits[] = "0123456789abcdef";
  std::string text;
  text.reserve(bytes.size() * 2);
  for (const unsigned char b : bytes) {
    // High half first: 0xA7 gives "a7".
    text += digits[b >> 4];
    text += digits[b & 15];
  }
  return text;
}

bool read_random(std::vector<unsigned char>& bytes) {
  const int fd = ::open("/dev/urandom", O_RDONLY | O_CLOEXEC);
  if (fd < 0) return false;
  std::size_t done = 0;
  // A read may bring fewer bytes than asked for or be interrupted, so it is repeated until all are
  // there.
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
    // The process id goes into the upper half, so that two processes that ask at the same moment
    // get different seeds.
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

}  // namespace ovr
