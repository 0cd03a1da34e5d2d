#include "app/window/splash.h"

#include <gtest/gtest.h>

using namespace ovr;

TEST(Splash, EndsWhenTheEditorStandsAndNeverWaitsForEver) {
  struct Case {
    const char* why;
    splash::Times times;  // now, page loaded, editor loaded, done, length
    const char* reason;   // empty: it goes on
  };
  for (const auto& [why, times, reason] : {
           Case{"both are ready", {4100, 100, 1000, true, 4000}, "the editor is ready"},
           Case{"played to its end before the editor stands", {5000, 100, {}, true, 4000}, ""},
           Case{"the page never says that it is done", {5099, 100, 1000, false, 4000}, ""},
           Case{"a second later that is enough", {5100, 100, 1000, false, 4000}, "time limit"},
           Case{"an editor that never loads", {21600, 100, {}, false, 20000}, "time limit"},
           Case{"its own page is still loading", {2400, {}, 1000, false, 4000}, ""},
           Case{
               "its own page did not load", {2500, {}, 1000, false, 4000}, "its page did not load"},
       }) {
    EXPECT_EQ(splash::ends(times).value_or(""), reason) << why;
  }
}

TEST(Splash, OnlyItsOwnMessageCounts) {
  EXPECT_TRUE(splash::is_done_message(R"({"splash":"done"})"));
  for (const char* other : {R"({"splash":"Done"})", "done", "[]"}) {
    EXPECT_FALSE(splash::is_done_message(other)) << other;
  }
  EXPECT_EQ(splash::url("http://h/t/", "2.1 b+3", 900), "http://h/t/splash.html?v=2.1b3&ms=900");
}
