#include <gtest/gtest.h>

#include "app/compositions/preview_page.h"
#include "app/compositions/see_through.h"

namespace ovr::preview {
namespace {

namespace fs = std::filesystem;

TEST(Preview, ScriptsOfTheEditorRunBeforeThoseOfThePage) {
  struct Case {
    const char* why;
    const char* page;
    const char* played;
  };
  const Additions add{.runtime = "r"};
  const std::string in = "<script src=\"r\"></script>";
  for (const Case& c : {
           Case{"first in the head", "<HTML><head a=b><script>1</script>",
                "<HTML><head a=b>|<script>1</script>"},
           Case{"a script above the head is earlier", "<script>1</script><head>",
                "|<script>1</script><head>"},
           Case{"no head", "<!doctype html><html><body>x", "<!doctype html><html>|<body>x"},
           Case{"a head in a comment is none", "<!-- <head> --><p>", "<!-- <head> -->|<p>"},
           Case{"nothing but text", "x", "x|"},
       }) {
    std::string want = c.played;
    want.replace(want.find('|'), 1, in);
    const auto made = played_page(c.page, add, [](std::string_view) { return Serving{}; });
    ASSERT_TRUE(made) << c.why;
    EXPECT_EQ(made->html, want) << c.why;
  }
}

TEST(Preview, AnyFontIsTheOneThatFilmsHave) {
  const std::string page =
      "<div data-composition-id=main><style>/* p{font-family:serif} */ @media print { p { "
      "font-family: system-ui, Arial } } @font-face{font-family:serif}</style>"
      "<p style=\"font-family: 'Serif'; font: 9px serif\"><p style='--own:Lato, serif'>";
  const auto made = played_page(page, std::nullopt, [](std::string_view) { return Serving{}; });
  ASSERT_TRUE(made);
  EXPECT_EQ(made->html,
            "<div data-composition-id=main><style>/* p{font-family:serif} */ @media print { p { "
            "font-family: Inter, system-ui, Arial } } @font-face{font-family:serif}</style>"
            "<p style=\"font-family: Inter, 'Serif'; font: 9px serif\">"
            "<p style='--own:Lato, serif'>");
}

TEST(Preview, VideosAreTakenFromTheirCopiesAndMutedOnesComeWithoutSound) {
  const std::string page =
      "<video src=' A.WEBM?x#t '></video><source src=b.webm type=\"video/webm\"><img src=a.webm>"
      "<video muted src='A.WEBM'></video><video muted><source src='c.mp4#t=1'></video>"
      "<video muted src=//x/c.mp4></video><video src=c.mp4></video><audio muted src=c.mp4></audio>";
  const auto made = played_page(page, std::nullopt, [](std::string_view video) {
    return Serving{.own = video != "//x/c.mp4", .copy = video == "A.WEBM"};
  });
  ASSERT_TRUE(made);
  EXPECT_EQ(made->html,
            "<video src='A.WEBM.ovr.mov?x#t'></video><source src=b.webm type=\"video/webm\">"
            "<img src=a.webm>"
            "<video muted src='A.WEBM.ovr.mov.ovr.mp4'></video>"
            "<video muted><source src='c.mp4.ovr.mp4#t=1'></video>"
            "<video muted src=//x/c.mp4></video><video src=c.mp4></video>"
            "<audio muted src=c.mp4></audio>");
  EXPECT_FALSE(played_page("<p>", std::nullopt, [](std::string_view) {
    return Serving{true, true};
  }));
}

TEST(Preview, ReferencesStayInTheFolder) {
  struct Case {
    const char *base, *reference, *path;
  };
  for (const auto& [base, reference, path] : {
           Case{"scenes", "clips/a.webm", "scenes/clips/a.webm"},
           Case{"scenes", "../a%20b.webm", "a b.webm"},
           Case{"", " ./a&amp;b.webm ", "a&b.webm"},
           Case{"", "../a.webm", ""},
           Case{"", "%2e%2e/a.webm", ""},
           Case{"scenes", "/etc/a.webm", "etc/a.webm"},
           Case{"", "//x/a.webm", ""},
           Case{"scenes", "#a", ""},
           Case{"", "http://x/a.webm", ""},
           Case{"", "a\\b.webm", ""},
           Case{"", ".ovr/a.webm", ""},
           Case{"", "100%.webm", "100%.webm"},
       }) {
    EXPECT_EQ(resolve(base, reference).value_or(""), path) << reference;
  }
}

}  // namespace
}  // namespace ovr::preview
