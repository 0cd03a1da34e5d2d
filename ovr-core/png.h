#pragma once
#include <string>
#include <string_view>

#include "ovr-core/json.h"
#include "ovr-core/result.h"

namespace ovr {

bool is_png(std::string_view bytes);         // by its signature
std::string base64(std::string_view bytes);  // with closing "=", without line breaks

// {dataUrl, bytes} of a PNG picture that the person chose.
Result<Json> png_data_url(const std::string& path);

}  // namespace ovr
