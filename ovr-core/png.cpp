#include "ovr-core/png.h"

#include <sodium.h>
#include <cstdint>
#include <filesystem>

#include "ovr-core/files.h"
#include "ovr-core/names.h"

namespace ovr {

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
  if (!file.is_absolute()) return fail("Choose a picture from this computer.");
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
