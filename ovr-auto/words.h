#pragma once
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "ovr-core/types.h"

// What recognisers of speech write, made into words that can be shown.
namespace ovr::captions {

// The words of a whisper-cli JSON file with tokens. Remarks in brackets are left out, also when
// they run over several words.
Result<std::vector<Word>> parse_whisper_json(std::string text);

// One word of the renderer's transcript.
std::optional<Word> parse_simple_json(const Json& element);

// The text without brackets and their content, and without signs of music; empty when nothing that
// can be read is left.
std::string strip_tags(std::string_view text);

// The words that have sound around them; `levels` as `Levels` measures them.
std::vector<Word> drop_silent(std::vector<Word> words, std::span<const float> levels);

// Clean, in order, without overlaps, numbered, and long enough to be seen and cut.
std::vector<Word> finish(std::vector<Word> words, double duration);

}  // namespace ovr::captions
