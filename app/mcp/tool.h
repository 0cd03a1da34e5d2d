#pragma once
#include <array>
#include <cstddef>
#include <functional>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "app/client/client.h"
#include "ovr-core/json.h"
#include "ovr-core/result.h"

// What the bodies of the tools are written with.
namespace ovr::mcp {

struct Picture {
  std::string path;
  std::string png;  // Base64
};

// A tool's answer: a sentence, the data behind it (null when there is none), and pictures.
struct ToolOut {
  std::string text;
  Json json;
  std::vector<Picture> images = {};
};

// Makes the sentence for a request's answer.
using Sentence = std::function<std::string(const Json& answer)>;

// One call of a tool. `tool` goes with every request, so that the gate knows who asks.
struct Call {
  Client& client;
  std::string_view tool;
  const Json& args;
  const OnProgress& progress;
  const std::function<bool()>& cancelled;
  // The tool's answer when work goes on for longer than the assistant waits.
  std::optional<ToolOut>& unfinished;

  // A request's body of the named arguments, which must be texts, or `Missing "…".`
  Result<Json> need(std::initializer_list<const char*> names) const;
  // The same body with those of the named arguments that are given, as they are.
  Result<Json> with(Result<Json> body, std::initializer_list<const char*> names) const;

  // A list for the application to judge: the argument as it was given, or an empty list.
  Json given_list(std::string_view name) const;

  Result<Json> ask(std::string_view method, const Json& body) const;  // one request
  // A job, to its end. An unfinished one fails, and the tool then answers `unfinished`: whatever
  // belongs to its work is the job's own to do.
  Result<Json> run(std::string_view method, const Json& body) const;

  // Most tools are one request and one sentence; the answer is the data.
  Result<ToolOut> ask(std::string_view method, const Result<Json>& body,
                      const Sentence& sentence) const;
  Result<ToolOut> run(std::string_view method, const Result<Json>& body,
                      const Sentence& sentence) const;
};

// The export settings among a call's arguments; the export itself judges them.
Json render_options(const Call& call);
// What an answer adds about export settings that do not exist, a line each. In a terminal it stands
// on the error output, before the work begins.
std::string render_notes(const Call& call, const Json& options);

// Follows a job for at most `seconds`, and not for longer than the assistant waits.
Result<ToolOut> follow_job(const Call& call, const std::string& job, double seconds);

// The pictures of a list of {path, …}, each at most 720 pixels wide and high. What cannot be read
// is left out.
std::vector<Picture> pictures(const Json& frames);

// The member of an answer when it is a list, else an empty one.
const Json& list(const Json& answer, std::string_view key);
// The member, or null.
const Json& value(const Json& answer, std::string_view key);
bool is_true(const Json& answer, std::string_view key);
bool is_false(const Json& answer, std::string_view key);
std::string joined(const std::vector<std::string>& parts, std::string_view between);
// A text from outside that cannot begin a line of its own: control characters become spaces.
std::string on_one_line(std::string_view text);

// The form with each {} replaced by the next part. JSON values are written as JSON.
std::string fill_in_parts(std::string_view form, const std::string* parts, std::size_t count);
template <class... Parts>
std::string fill_in(std::string_view form, const Parts&... parts) {
  const auto text = []<class T>(const T& part) -> std::string {
    if constexpr (std::is_same_v<T, Json>) {
      return to_text(part);
    } else if constexpr (std::is_integral_v<T>) {
      return std::to_string(part);
    } else {
      return std::string(part);
    }
  };
  const std::array<std::string, sizeof...(Parts)> all = {text(parts)...};
  return fill_in_parts(form, all.data(), all.size());
}

}  // namespace ovr::mcp
