/*
 * Turns what speech recognisers write into timed words that can be shown as captions. A transcript
 * comes in through `parse_whisper_json`, which joins tokens into words and empties bracketed
 * remarks, or one element at a time through `parse_simple_json`. Both can leave words with empty
 * text, and both leave them without a number, so `finish` has to come after them: it cleans,
 * sorts, numbers and settles the ends. `drop_silent` looks only at the times of the words and
 * compares them with measured sound levels. Nothing is kept between calls.
 */
#include "ovr-auto/words.h"

#include <algorithm>
#include <cmath>

#include "ovr-auto/sound.h"
#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/numbers.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"

namespace ovr::captions {
namespace {

constexpr double kShortest = 0.05, kShown = 0.3;  // seconds of a word
constexpr double kAround = 0.25;                  // seconds beside a word in which it may sound

bool opens(char32_t c) { return c == '(' || c == '[' || c == '{'; }
bool closes(char32_t c) { return c == ')' || c == ']' || c == '}'; }
bool can_be_read(std::u32string_view text) { return std::ranges::any_of(text, is_letter_or_digit); }

// Tokens can end in the middle of a character. So that their bytes survive the JSON reader, each
// byte above 127 is read as a private character, and put back when whole words are there.
std::string hide_bytes(std::string_view text) {
  std::string hidden;
  hidden.reserve(text.size());
  for (const char c : text) {
    const auto byte = static_cast<unsigned char>(c);
    if (byte >= 0x80) {
      // Byte 0xC3, for example, becomes EF 9F 83, which is U+F7C3: bit 6 picks the second byte and
      // the lower six bits go into the third.
      hidden += {'\xEF', static_cast<char>(0x9E + (byte >> 6 & 1)),
                 static_cast<char>(0x80 | (byte & 0x3F))};
    } else {
      hidden += byte < ' ' ? ' ' : c;  // whisper-cli writes control characters as they are
    }
  }
  return hidden;
}

std::string show_bytes(std::string_view hidden) {
  std::string text;
  for (std::size_t i = 0; i < hidden.size(); ++i) {
    if (hidden[i] == '\xEF' && (hidden[i + 1] == '\x9E' || hidden[i + 1] == '\x9F')) {
      // 9F in the middle sets bit 6 again, so EF 9F 83 gives 0xC3 back.
      text += static_cast<char>(0x80 | (hidden[i + 1] == '\x9F') << 6 | (hidden[i + 2] & 0x3F));
      i += 2;
    } else {
      text += hidden[i];
    }
  }
  return text;
}

// Whether the last character still lacks bytes.
bool ends_within_character(std::string_view text) {
  // Walks back over continuation bytes to the byte that starts the character and compares its
  // distance with the length it announces. After a lone C3 the distance is 1 of 2, so a byte is
  // missing; after C3 A9 it is 2 of 2. Three steps are enough, because a start byte four back has
  // all it needs.
  for (std::size_t back = 1; back <= std::min<std::size_t>(3, text.size()); ++back) {
    const auto byte = static_cast<unsigned char>(text[text.size() - back]);
    if ((byte & 0xC0) == 0x80) continue;
    return byte < 0xF5 && back < (byte >= 0xF0 ? 4u : byte >= 0xE0 ? 3u : byte >= 0xC0 ? 2u : 1u);
  }
  return false;
}

struct Token {
  std::string text;
  double start = 0, end = 0;
};

// The tokens of a segment, those that share a character as one, without control tokens.
std::vector<Token> tokens_of(const Json& segment) {
  std::vector<Token> tokens;
  // False while the last token ends in half a character; the next one is then added to it. It
  // turns false only after a token was stored, so `tokens.back()` exists.
  bool whole = true;
  for (const auto& entry : list_in(segment, "tokens")) {
    const std::string text = show_bytes(s(entry, "text"));
    const auto between = [&](std::string_view a, std::string_view b) {
      return text.size() >= 2 && text.starts_with(a) && text.ends_with(b);
    };
    if (text.empty() || between("[_", "]") || between("<|", "|>")) continue;
    const Json& offsets = object_in(entry, "offsets");
    const auto seconds = [&](const char* key) {
      const Json* milliseconds = member(offsets, key);
      return milliseconds && milliseconds->is_number() ? milliseconds->get<double>() / 1000 : 0;
    };
    if (whole) {
      tokens.push_back({text, seconds("from"), seconds("to")});
    } else {
      tokens.back().text += text;
      tokens.back().end = std::max(tokens.back().end, seconds("to"));
    }
    whole = !ends_within_character(tokens.back().text);
  }
  for (Token& token : tokens) token.text = to_utf8(token.text);
  return tokens;
}

// Takes out what stands between brackets that belong together; a bracket that stays alone is for
// `strip_tags`.
void drop_remarks(std::span<Word> segment) {
  struct Place {
    std::size_t word, character;
  };
  std::vector<std::u32string> texts;
  for (const Word& word : segment) texts.push_back(characters(word.text));
  // Brackets still open, the innermost last. Their kinds are not compared, so "(" is also closed
  // by "]". A cut starts at the bracket just taken off, so the places left here lie before it and
  // stay valid.
  std::vector<Place> open;
  for (std::size_t w = 0; w < texts.size(); ++w) {
    for (std::size_t i = 0; i < texts[w].size(); ++i) {
      if (opens(texts[w][i])) open.push_back({w, i});
      if (!closes(texts[w][i]) || open.empty()) continue;
      const Place from = open.back();
      open.pop_back();
      if (from.word == w) {
        texts[w].erase(from.character, i - from.character + 1);
        // The loop's increment brings `i` to the character that moved up into the gap; for a
        // bracket at 0 it wraps round to 0 again.
        i = from.character - 1;
        continue;
      }
      // Over several words, "(soft" and "music)," become "" and ",". The words stay in the list
      // with their times until `finish` removes them.
      texts[from.word].resize(from.character);
      for (std::size_t k = from.word + 1; k < w; ++k) texts[k].clear();
      texts[w].erase(0, i + 1);
      i = static_cast<std::size_t>(-1);
    }
  }
  for (std::size_t w = 0; w < texts.size(); ++w) segment[w].text = to_utf8(texts[w]);
}

}  // namespace

Result<std::vector<Word>> parse_whisper_json(std::string text) {
  const auto json = parse_json(hide_bytes(text));
  const Json* segments = json ? member(*json, "transcription") : nullptr;
  if (!segments || !segments->is_array()) {
    return fail(plain("The captions could not be read. Please try again.",
                      json ? "no transcription" : "not JSON"));
  }
  std::vector<Word> words;
  for (const auto& segment : *segments) {
    const std::size_t first = words.size();
    for (const Token& token : tokens_of(segment)) {
      const std::string_view trimmed = trim(token.text);
      if (trimmed.empty()) continue;
      const std::u32string all = characters(trimmed);
      // A token without a leading space continues the word before it, and so does a lone mark: "
      // Hel", "lo" and " ," give "Hello,". After a space, brackets and signs of music start their
      // own word; otherwise the end of the word before would stretch over the remark.
      const bool begins = words.size() == first ||
                          (token.text.starts_with(' ') &&
                           (can_be_read(all) || std::u32string_view(U"(*[♪").contains(all[0])));
      if (begins) {
        words.push_back({"", std::string(trimmed), token.start, token.end});
      } else {
        words.back().text += trimmed;
        words.back().end = std::max(words.back().end, token.end);
      }
    }
    // Done for each segment by itself, so a bracket left open in one cannot empty words of the
    // next.
    drop_remarks(std::span(words).subspan(first));
  }
  return words;
}

std::optional<Word> parse_simple_json(const Json& element) {
  const Json* text = member(element, "text");
  if (!text) text = member(element, "word");
  const Json *start = member(element, "start"), *end = member(element, "end");
  if (!text || !text->is_string() || !start || !start->is_number()) return std::nullopt;
  // Without an end the word has no length here; `finish` gives it one where there is room.
  return Word{"", std::string(trim(text->get_ref<const std::string&>())), *start,
              end && end->is_number() ? *end : *start};
}

std::string strip_tags(std::string_view text) {
  std::u32string kept;
  int depth = 0;
  for (const char32_t c : characters(text)) {
    if (opens(c)) {
      ++depth;
    } else if (closes(c)) {
      // A closing bracket without a partner only disappears itself. An opening one without a
      // partner hides the rest: "well (you" gives "well".
      depth = std::max(0, depth - 1);
    } else if (depth == 0 && c != '*' && c != U'♪') {
      kept += c;
    }
  }
  return can_be_read(kept) ? std::string(trim(to_utf8(kept))) : "";
}

std::vector<Word> drop_silent(std::vector<Word> words, std::span<const float> levels) {
  constexpr float least = 0.002f;
  // Even the loudest level is too low to count as sound, so no word stays. Without levels nothing
  // is known, and the next line keeps all words.
  if (!levels.empty() && std::ranges::max(levels) < least) return {};
  if (levels.size() < Levels::kRate) return words;
  std::vector<float> even = smooth(levels, 10);
  const float floor = ranked(even, even.size() / 10),
              ceiling = ranked(even, even.size() * 95 / 100);
  // Quiet and loud are too close together to be told apart, so no word is judged.
  if (ceiling - floor < 0.003f) return words;
  // With a floor of 0.01 and a ceiling of 0.21 this is 0.01 + 0.015 * 0.2 = 0.013.
  const float threshold = std::max(floor + 0.015f * (ceiling - floor), least);

  const double count = static_cast<double>(levels.size());
  std::erase_if(words, [&](const Word& word) {
    const double first = std::floor(word.start * Levels::kRate) - kAround * Levels::kRate;
    const double last = std::ceil(word.end * Levels::kRate) + kAround * Levels::kRate;
    const double lo = std::max(0.0, first), hi = std::min(count, last);
    // An empty stretch has no loudest level. A word that lies behind the last level goes; one
    // whose end is far before its start stays.
    if (!(lo < hi)) return !(lo < count);
    const auto around = levels.subspan(static_cast<std::size_t>(lo),
                                       static_cast<std::size_t>(hi) - static_cast<std::size_t>(lo));
    // The levels count here as measured, not smoothed, so one short sound is enough to keep a
    // word.
    return std::ranges::max(around) <= threshold;
  });
  return words;
}

std::vector<Word> finish(std::vector<Word> words, double duration) {
  for (Word& word : words) word.text = strip_tags(word.text);
  // Times that are not finite must go before the sorting, as NaN has no order.
  std::erase_if(words, [](const Word& word) {
    return word.text.empty() || !std::isfinite(word.start) || !std::isfinite(word.end);
  });
  for (Word& word : words) {
    word.start = std::clamp(word.start, 0.0, duration);
    word.end = std::clamp(word.end, word.start, duration);
  }
  std::ranges::stable_sort(words, {}, &Word::start);
  for (std::size_t i = 0; i < words.size(); ++i) {
    Word& word = words[i];
    const double next = i + 1 < words.size() ? words[i + 1].start : duration;
    // Recognisers give some words no time at all.
    if (word.end - word.start < kShortest) word.end = word.start + kShown;
    // A word from 1.0 to 1.0 was given 1.3 as its end; when the next starts at 1.2, it ends there
    // instead. This relies on the sorting above.
    word.end = std::min(word.end, next);
    // Rounding comes after the cut, and equal times round alike, so it brings no overlap back.
    word = {"w" + std::to_string(i), word.text, rounded(word.start, 3), rounded(word.end, 3)};
  }
  return words;
}

}  // namespace ovr::captions
