#include <gtest/gtest.h>

#include "app/updates/feed.h"
#include "app/updates/fetch.h"
#include "app/updates/version.h"
#include "ovr-core/files.h"

using namespace ovr;
using namespace ovr::updates;

// The page orders versions by the same table.
TEST(Versions, AreOrderedAsOnThePage) {
  const auto cases = read_json("tests/support/versions.json");
  ASSERT_TRUE(cases);
  for (const auto& row : *cases) {
    const auto a = Ver::parse(row[0].get<std::string>()), b = Ver::parse(row[1].get<std::string>());
    ASSERT_EQ(a && b, !row[2].is_null()) << row;
    if (!a || !b) continue;
    EXPECT_EQ(*a <=> *b, row[2].get<int>() <=> 0) << row;
  }
}

TEST(Addresses, OfReleasesComeFromTheirPublisherOnly) {
  Config config;
  config.repo = "someone/ovrel";
  struct Case {
    const char* url;
    bool always, with_own_feed;
  };
  for (const auto& [url, always, with_own_feed] : std::initializer_list<Case>{
           {"https://github.com/a/b", true, true},
           {"https://objects.githubusercontent.com:443/x", true, true},
           {"https://githubusercontent.com/x", false, false},
           {"https://github.com@evil.org/x", false, false},
           {"https://evil.org/github.com", false, false},
           {"HTTPS://github.com/a", false, false},
           {"https://github.com:8x/a", false, false},
           {"http://github.com/a", false, false},
           {"http://127.0.0.1:80/a", false, true},
           {"http://localhost/a", false, false},
           {"http://127.0.0.1.evil.org/a", false, false},
       }) {
    config.feed.reset();
    EXPECT_EQ(config.download_allowed(url), always) << url;
    config.feed = "http://127.0.0.1/feed";
    EXPECT_EQ(config.download_allowed(url), with_own_feed) << url;
  }
}
