// From what recognisers write to words that can be shown.
#include "ovr-auto/words.h"

#include <gtest/gtest.h>

#include <limits>

#include "ovr-auto/sound.h"
#include "ovr-core/numbers.h"
#include "tests/support/error_of.h"

namespace ovr::captions {
namespace {

// "Hello 1-1.5, world. 1.5-2"
std::string shown(const std::vector<Word>& words) {
  std::string text;
  for (const Word& word : words) {
    text += (text.empty() ? "" : ", ") + word.text + " " + number_text(word.start) + "-" +
            number_text(word.end);
  }
  return text;
}

// A segment of tokens, written as "text from to", with times in milliseconds.
std::string segment(const std::vector<std::tuple<std::string, int, int>>& tokens) {
  std::string text;
  for (const auto& [token, from, to] : tokens) {
    text += (text.empty() ? "" : ",") + ("{\"text\":\"" + token) +
            "\",\"offsets\":{\"from\":" + std::to_string(from) + ",\"to\":" + std::to_string(to) +
            "}}";
  }
  return "{\"tokens\":[" + text + "]}";
}
std::string whole(const std::string& segments) { return "{\"transcription\":[" + segments + "]}"; }

TEST(Words, AreJoinedFromTokens) {
  const struct {
    const char* why;
    std::string json, words;
  } cases[] = {
      {"pieces and punctuation belong to the word before them",
       segment({{" Hel", 0, 200}, {"lo", 200, 500}, {" world", 500, 900}, {" .", 900, 1000}}),
       "Hello 0-0.5, world. 0.5-1"},
      {"control tokens say nothing",
       segment({{"[_BEG_]", 0, 0}, {"a", 0, 100}, {"<|endoftext|>", 0, 9000}}), "a 0-0.1"},
      {"a segment begins a new word, with or without a space",
       segment({{" a", 0, 100}}) + "," + segment({{"b", 100, 200}}), "a 0-0.1, b 0.1-0.2"},
      {"a remark over several words",
       segment({{" oh", 0, 100},
                {" (", 100, 200},
                {"up", 200, 300},
                {"beat", 300, 400},
                {" music", 400, 500},
                {")", 500, 600},
                {" yes", 600, 700}}),
       "oh 0-0.1, yes 0.6-0.7"},
      {"a bracket that its segment never closes hides its own word only",
       segment({{" [one", 0, 100}, {" two", 100, 200}}) + "," + segment({{" three]", 200, 300}}),
       "two 0.1-0.2, three 0.2-0.3"},
      {"a character whose bytes come in several tokens, and one written as an escape",
       segment({{" \xE6\x97", 0, 100}, {"\xA5\xE6", 100, 200}, {"\x9C\xAC", 200, 300}}) + "," +
           segment({{" caf\\u00e9", 300, 400}}),
       "日本 0-0.3, café 0.3-0.4"},
      {"bytes that never become a character", segment({{" a\xFF", 0, 100}, {" b", 100, 200}}),
       "a\uFFFD 0-0.1, b 0.1-0.2"},
  };
  for (const auto& [why, json, words] : cases) {
    const auto read = parse_whisper_json(whole(json));
    ASSERT_TRUE(read) << why;
    EXPECT_EQ(shown(finish(*read, 100)), words) << why;
  }
  for (const char* text : {"", "[]", "{\"transcription\":{}}"}) {
    EXPECT_EQ(error_of(parse_whisper_json(text)),
              "The captions could not be read. Please try again.");
  }
}

TEST(Words, LoseRemarksAndSignsOfMusic) {
  for (const auto& [text, left] :
       std::initializer_list<std::pair<const char*, const char*>>{{"[Music] ♪ la la ♪", "la la"},
                                                                  {"(inaudible)", ""},
                                                                  {"a)b", "ab"},
                                                                  {"*wow*", "wow"},
                                                                  {"…", ""},
                                                                  {"é", "é"}})
    EXPECT_EQ(strip_tags(text), left) << text;
}

TEST(Words, AreFinished) {
  const double no = std::numeric_limits<double>::quiet_NaN();
  const struct {
    const char* why;
    std::vector<Word> words;
    std::string want;
  } cases[] = {
      {"in order", {{"", "b", 1, 1.2}, {"", "a", 0.8, 1}}, "a 0.8-1, b 1-1.2"},
      {"until the next one begins", {{"", "a", 1, 2.5}, {"", "b", 2, 3}}, "a 1-2, b 2-3"},
      {"inside the file, in thousandths",
       {{"", "a", -0.2, 1.23456}, {"", "b", 9, 12}},
       "a 0-1.235, b 9-10"},
      {"no time at all becomes a moment",
       {{"", "a", 1, 1}, {"", "b", 1.1, 1.12}, {"", "c", 9.9, 9.9}},
       "a 1-1.1, b 1.1-1.4, c 9.9-10"},
      {"what cannot be shown goes", {{"", "(x)", 1, 2}, {"", "a", no, 2}}, ""},
  };
  for (const auto& [why, words, want] : cases) {
    const auto done = finish(words, 10);
    EXPECT_EQ(shown(done), want) << why;
    for (std::size_t i = 0; i < done.size(); ++i) EXPECT_EQ(done[i].id, "w" + std::to_string(i));
  }
}

TEST(Words, NeedSoundAroundThem) {
  // Silence for two seconds, then a sound until the tenth.
  std::vector<float> levels(1000, 0.3f);
  std::fill_n(levels.begin(), 200, 0.0001f);
  const std::vector<Word> words{{"", "Thank", 0, 0.5},
                                {"", "you", 0.5, 0.9},
                                {"", "early", 1.5, 1.8},
                                {"", "yes", 4, 4.5},
                                {"", "after", 10.3, 10.4}};
  EXPECT_EQ(shown(drop_silent(words, levels)), "early 1.5-1.8, yes 4-4.5");
  EXPECT_EQ(drop_silent(words, std::vector<float>(1000, 0.001f)).size(), 0u) << "silence";
  EXPECT_EQ(drop_silent(words, std::vector<float>(1000, 0.3f)).size(), 5u) << "steady sound";
}

}  // namespace
}  // namespace ovr::captions
