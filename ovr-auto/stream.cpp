#include "ovr-auto/stream.h"

#include <algorithm>

#include "ovr-core/log.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"

namespace ovr {
namespace {

constexpr std::size_t kMostErr = 32 << 20;  // a damaged film of hours is complained about for hours

}  // namespace

std::string last_lines(std::string_view err) {
  std::string text;
  for (int i = 0; i < 3 && !(err = trim(err)).empty(); ++i) {
    const auto line = err.rfind('\n');
    if (!text.empty()) text += " | ";
    text += trim(err.substr(line == std::string_view::npos ? 0 : line + 1));
    err = err.substr(0, line == std::string_view::npos ? 0 : line);
  }
  return text;
}

Result<Streamed> run_stream(const Tools& tools, const Args& args, std::size_t chunk,
                            const Cancel& cancel, const OnChunk& on_chunk) {
  if (!tools.ffmpeg) return fail(kNoVideoTools);
  Command command = tools.command(*tools.ffmpeg);
  command.args = Args{"-hide_banner", "-nostdin", "-nostats"} + args;

  chunk = std::max<std::size_t>(chunk, 1);
  std::string pending;  // less than a chunk
  pending.reserve(chunk);
  Streamed streamed;
  const auto code = run_bytes(command, cancel, [&](Stream from, std::string_view bytes) {
    if (from == Stream::Err) {
      streamed.err += bytes;
      if (streamed.err.size() > kMostErr) streamed.err.erase(0, kMostErr / 2);
      return;
    }
    if (cancel.is_cancelled()) return;
    if (!pending.empty()) {
      const auto missing = std::min(chunk - pending.size(), bytes.size());
      pending += bytes.substr(0, missing);
      bytes.remove_prefix(missing);
      if (pending.size() < chunk) return;
      on_chunk(pending);
      pending.clear();
    }
    for (; bytes.size() >= chunk; bytes.remove_prefix(chunk)) on_chunk(bytes.substr(0, chunk));
    pending = bytes;
  });
  if (!code) return fail(code.error() == kNotStarted ? kNoVideoTools : code.error());
  if (!pending.empty()) on_chunk(pending);
  streamed.code = *code;
  streamed.err = to_utf8(streamed.err);
  return streamed;
}

Result<std::string> stream(const Tools& tools, const Args& args, std::size_t chunk,
                           const Cancel& cancel, const OnChunk& on_chunk) {
  auto streamed = run_stream(tools, args, chunk, cancel, on_chunk);
  if (!streamed) return fail(streamed.error());
  if (streamed->code != 0) return fail(plain(kNotAVideo, last_lines(streamed->err)));
  return std::move(streamed->err);
}

}  // namespace ovr
