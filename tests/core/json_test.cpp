#include "ovr-core/json.h"

#include <gtest/gtest.h>

namespace ovr {
namespace {

std::string nested(int levels) { return std::string(levels, '[') + std::string(levels, ']'); }

// The reader recurses: a text that is nested too deeply would end the program.
TEST(Json, OnlyRealNestingCountsAsDeep) {
  const std::string brackets(300, '[');
  for (const auto& [text, good] : std::initializer_list<std::pair<std::string, bool>>{
           {nested(256), true},
           {nested(257), false},
           {"\"" + brackets + "\"", true},
           {R"({"a\"":")" + brackets + R"(\\"})", true},
           {R"(["\\",)" + nested(256) + "]", false},
           {R"(["\\\"",)" + nested(256) + "]", false},
           {"\"never ended" + brackets, false},
       }) {
    EXPECT_EQ(parse_json(text).has_value(), good) << text.substr(0, 20);
  }
}

}  // namespace
}  // namespace ovr
