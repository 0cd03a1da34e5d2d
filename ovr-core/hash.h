#pragma once
#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <string>

namespace ovr {

// FNV-1a over 64 bits: tells files and names apart, and guards nothing.
class Fnv1a {
 public:
  void feed(const void* data, std::size_t size) {
    const auto* bytes = static_cast<const unsigned char*>(data);
    for (std::size_t i = 0; i < size; ++i) hash_ = (hash_ ^ bytes[i]) * 0x100000001b3ull;
  }
  std::uint64_t value() const { return hash_; }
  std::string hex() const {  // 16 digits
    char text[17];
    std::snprintf(text, sizeof text, "%016llx", static_cast<unsigned long long>(hash_));
    return text;
  }

 private:
  std::uint64_t hash_ = 0xcbf29ce484222325ull;
};

}  // namespace ovr
