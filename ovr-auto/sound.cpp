#include "ovr-auto/sound.h"

#include <cstring>
#include <vector>

#include "ovr-auto/stream.h"
#include "ovr-core/helpers.h"
#include "ovr-core/log.h"

namespace ovr {
namespace {

constexpr std::size_t kAtOnce = 16384;  // samples

// Said of a file without a sound track, in this order of ffmpeg's versions and ways of asking.
bool says_no_sound(std::string_view err) {
  for (const std::string_view text :
       {"matches no streams", "does not contain any stream", "Output file #0 does not contain"}) {
    if (err.find(text) != std::string_view::npos) return true;
  }
  return false;
}

}  // namespace

Result<void> samples(const Tools& tools, const std::filesystem::path& file, const SoundPart& part,
                     const Cancel& cancel, const OnSamples& on_samples) {
  Args args{"-loglevel", "error"};
  if (part.from > 0) args = args + Args{"-ss", number_text(part.from)};
  args = args + input(file);
  if (part.length) args = args + Args{"-t", number_text(*part.length)};
  // Raw samples carry no times: silence has to stand for sound that begins late.
  args = args + Args{"-map", "0:a:0", "-af",   "aresample=async=1:first_pts=0",
                     "-ac",  "1",     "-ar",   std::to_string(part.rate),
                     "-f",   "f32le", "pipe:1"};
  std::vector<float> numbers(kAtOnce);
  const auto streamed =
      run_stream(tools, args, kAtOnce * sizeof(float), cancel, [&](std::string_view bytes) {
        const std::size_t count = bytes.size() / sizeof(float);
        std::memcpy(numbers.data(), bytes.data(), count * sizeof(float));
        on_samples(std::span(numbers).first(count));
      });
  if (!streamed) return fail(streamed.error());
  if (streamed->code == 0) return {};
  const bool none = says_no_sound(streamed->err);
  return fail(plain(none ? kNoSound : kUnreadableSound, last_lines(streamed->err)));
}

}  // namespace ovr
