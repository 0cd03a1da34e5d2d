#pragma once
#include <optional>
#include <string_view>

namespace ovr {

// The loudness in LUFS that ffmpeg's `ebur128` tells at its end; none for silence.
std::optional<double> parse_lufs(std::string_view text);

// The true peak in dB that it tells when it was asked to measure it.
std::optional<double> parse_true_peak(std::string_view text);

}  // namespace ovr
