#include "app/assistants/show.h"

#include <gtest/gtest.h>

#include "ovr-core/log.h"
#include "tests/support/temp_dir.h"

namespace ovr {
namespace {

TEST(OpenNext, IsTakenOnceAndOnlyWhileItIsFresh) {
  const std::int64_t now = now_secs();
  const struct {
    const char* why;
    Json note;
    bool opens;
  } cases[] = {
      {"just written", {{"kind", "project"}, {"id", "p-1"}, {"unix", now}}, true},
      {"by a clock that is ahead",
       {{"kind", "composition"}, {"id", "c-1"}, {"unix", now + 900}},
       true},
      {"too old", {{"kind", "project"}, {"id", "p-1"}, {"unix", now - 125}}, false},
      {"a kind that is not shown", {{"kind", "sequence"}, {"id", "n-1"}, {"unix", now}}, false},
      {"an id that leads away", {{"kind", "project"}, {"id", "../p-1"}, {"unix", now}}, false},
      {"a time as text", {{"kind", "project"}, {"id", "p-1"}, {"unix", "1"}}, false},
  };
  const TempDir data;
  for (const auto& [why, note, opens] : cases) {
    const auto file = data.write("open-next.json", to_text(note));
    const auto next = take_open_next(data.path);
    ASSERT_EQ(next.has_value(), opens) << why;
    if (next) {
      EXPECT_EQ(*next, (Json{{"action", "open"}, {"kind", note["kind"]}, {"id", note["id"]}}));
    }
    EXPECT_FALSE(std::filesystem::exists(file)) << why;
  }
  EXPECT_FALSE(take_open_next(data.path));
}

}  // namespace
}  // namespace ovr
