#include "ovr-hf/model.h"

#include <sodium.h>

#include <array>
#include <cstdio>
#include <stdexcept>

#include "ovr-core/helpers.h"

namespace ovr::hf::model {

Model build(std::string_view) { throw std::runtime_error(not_yet("Compositions are")); }
Model build_doc(const html::Doc&) { throw std::runtime_error(not_yet("Compositions are")); }
Json to_json(const Item&) { throw std::runtime_error(not_yet("Compositions are")); }
Json to_json(const Model&) { throw std::runtime_error(not_yet("Compositions are")); }

std::string version_of(std::string_view page) {
  std::array<unsigned char, crypto_hash_sha256_BYTES> digest;
  crypto_hash_sha256(digest.data(), reinterpret_cast<const unsigned char*>(page.data()),
                     page.size());
  std::string text;
  for (int i = 0; i < 8; ++i) {
    char two[3];
    std::snprintf(two, sizeof two, "%02x", digest[static_cast<std::size_t>(i)]);
    text += two;
  }
  return text;
}

}  // namespace ovr::hf::model
