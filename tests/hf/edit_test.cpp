#include "ovr-hf/edit.h"

#include <gtest/gtest.h>

#include "ovr-core/json.h"
#include "ovr-core/numbers.h"
#include "ovr-core/result.h"
#include "ovr-hf/model.h"
#include "tests/support/error_of.h"

using namespace ovr;
using namespace ovr::hf;

namespace {

const std::string kPage =
    R"html(<!DOCTYPE html><HTML><head><!-- <div id=w1> --><STYLE>@font-face{font-family:'Inter Tight'}</STYLE></head>
<body><DIV ID=root data-composition-id=main data-duration=10>
<div class="line"  style="color:#fff;font-size: 80px"><span id=w1 class='ovr-word'><span class=ovr-t>Hi</span></span></div>
<div class="ovr-block clip" id=b1 data-for=w1 data-start=1 data-duration="2" data-track-index=1></div>
<div class="ovr-label clip" id=names data-start=0 data-duration=0.05 data-track-index=1></div>
<img id=pic class=clip src=a.png data-start=0 data-duration=5 data-track-index=2 style='opacity: .5;color:red'>
<audio id=song data-start=5.0333333 data-duration=1.3 data-track-index=2 data-label=Song></audio>
<p id=p style="translate: 10px 20px">a  b</p><p>c</p></DIV>
<script>if(a<b){s="</div>"}</script></body></HTML>
)html";

using Swaps = std::vector<std::pair<std::string, std::string>>;

std::string swapped(std::string page, const Swaps& swaps) {
  for (const auto& [old, now] : swaps) {
    const auto at = page.find(old);
    EXPECT_NE(at, std::string::npos) << old;
    page.replace(at, old.size(), now);
  }
  return page;
}

Result<edit::Applied> edited(const std::string& page, const char* edits) {
  const auto list = edit::parse_edits(parse_json(edits).value());
  if (!list) return fail(list.error());
  return edit::apply_all(page, *list);
}

}  // namespace

TEST(Edit, EveryOtherByteStays) {
  struct Case {
    const char* edits;
    Swaps swaps;
  };
  const std::string mask = "; mask-image: linear-gradient(rgba(0, 0, 0, 0.8), rgba(0, 0, 0, 0.8))";
  for (const Case& c : std::vector<Case>{
           {R"([{"target":"w1","set":{"text":" A  & B ","fontSize":96.456,"start":2.5}},
                {"target":"pic","set":{"opacity":0.4}}])",
            {{"font-size: 80px", "font-size: 96.46px"},
             {">Hi<", ">A &amp; B<"},
             {"data-start=1 ", "data-start=\"2.5\" "},
             {"color:red", "color:red" + mask}}},
           {R"([{"target":"w1","set":{"fontSize":80,"text":"Hi"}},{"target":"pic","set":{}}])", {}},
           {R"([{"target":"w1","set":{"fontSize":null}}])", {{";font-size: 80px", ""}}},
           {R"([{"target":"b1","set":{"start":0}}])", {{"data-start=1 ", "data-start=\"0\" "}}},
           {R"([{"target":"p","set":{"x":0,"y":null}}])",
            {{" style=\"translate: 10px 20px\"", ""}}},
           {R"([{"target":"p","set":{"fontFamily":"inter tight","italic":false}}])",
            {{"20px", "20px; font-style: normal; font-family: 'Inter Tight', sans-serif"}}},
           {R"([{"target":"pic","set":{"opacity":0.8}}])",
            {}},  // more than its own is out of reach
           {R"([{"target":"song","set":{"volume":0.5}}])",
            {{"data-label=Song", "data-label=Song data-volume=\"0.5\""}}},
           {R"([{"target":"@13","set":{"color":" #FFF "}}])",
            {{"<p>c", "<p style=\"color: #FFF\">c"}}},
           // Each sees what those before it did.
           {R"([{"target":"song","set":{"start":8}},{"target":"pic","set":{"duration":6}},
                {"target":"song","set":{"duration":2}},{"target":"pic","set":{"start":1}}])",
            {{"data-start=5.0333333 data-duration=1.3", "data-start=\"8\" data-duration=\"2\""},
             {"data-start=0 data-duration=5 ", "data-start=\"1\" data-duration=\"6\" "}}},
       }) {
    const auto applied = edited(kPage, c.edits);
    ASSERT_TRUE(applied) << applied.error();
    EXPECT_EQ(applied->text, swapped(kPage, c.swaps)) << c.edits;
    EXPECT_EQ(applied->touched.empty(), c.swaps.empty()) << c.edits;
  }
}

TEST(Edit, Refusals) {
  const std::string letters(501, 'a');
  const std::vector<std::pair<std::string, std::string>> cases = {
      {"{}", "No changes were sent."},
      {R"([{"target":"  "}])", "A change does not say which element it is for."},
      {R"([{"target":"w1"}])", "A change does not say what to set."},
      {R"([{"target":"no","set":{}}])", "There is no element with the id “no” in this video."},
      {R"([{"target":"pic","set":{"scale":2}},{"target":"w1","set":{"zzz":1,"color":"red"}}])",
       "“zzz” cannot be changed. Use text, fontSize, color, x, y, left, top, right, bottom, "
       "weight, "
       "italic, uppercase, fontFamily, opacity, volume, scale, start or duration."},
      {R"([{"target":"b1","set":{"color":"red"}}])", "The colour of “Hi” cannot be changed here."},
      {R"([{"target":"w1","set":{"text":")" + letters + "\"}}]",
       "This text is too long. Keep it under 500 letters."},
      {R"([{"target":"w1","set":{"fontSize":"12"}}])", "The size of “Hi” must be a number."},
      {R"([{"target":"w1","set":{"weight":1001}}])", "The weight must be between 100 and 900."},
      {R"([{"target":"w1","set":{"uppercase":1}}])",
       "The capitals setting of “Hi” must be on or off."},
      {R"([{"target":"w1","set":{"fontFamily":"Arial"}}])",
       "This video does not load the font “Arial”. Pick one of: Inter Tight."},
      {R"([{"target":"w1","set":{"duration":0.02}}])", "“Hi” must last at least one frame."},
      {R"([{"target":"w1","set":{"duration":9.01}}])",
       "“Hi” would go past the end of the video (10 s)."},
      {R"([{"target":"song","set":{"start":4.999}}])",
       "This would overlap “a” (0–5 s) on the same track. Move that one first or pick another "
       "time."},
      // The reason is told as the page is after the edit before.
      {R"([{"target":"w1","set":{"text":"New"}},{"target":"b1","set":{"start":-1}}])",
       "The start cannot be before the beginning of the video."},
      {R"([{"target":"w1","set":{"text":"New"}},{"target":"w1","set":{"x":1e9,"size":1}}])",
       "“size” cannot be changed. Use text, fontSize, color, x, y, left, top, right, bottom, "
       "weight, "
       "italic, uppercase, fontFamily, opacity, volume, scale, start or duration."},
      {R"([{"target":"w1","set":{"text":"New"}},{"target":"w1","set":{"start":null,"color":1}}])",
       "Use a colour like #FFD84A."},
  };
  for (const auto& [edits, want] : cases) EXPECT_EQ(error_of(edited(kPage, edits.c_str())), want);
}

TEST(Edit, TimesAreWrittenAsTheFilmReadsThem) {
  struct Case {
    const char *why, *inside, *edits;
    Swaps swaps;
    std::vector<std::string> touched;
  };
  for (const Case& c : std::vector<Case>{
           {"what is cut off at the beginning is not played, in the sound that belongs to it "
            "either",
            "<video id=v data-link=k data-start=1 data-duration=4 data-playback-rate=2></video>"
            "<audio id=a data-link=k data-start=1 data-duration=4 data-media-start=3></audio>",
            R"([{"target":"v","set":{"start":2,"duration":3}}])",
            {{"data-start=1 data-duration=4 data-playback-rate=2>",
              "data-start=\"2\" data-duration=\"3\" data-playback-rate=2 data-media-start=\"2\">"},
             {"data-start=1 data-duration=4 data-media-start=3",
              "data-start=\"2\" data-duration=\"3\" data-media-start=\"4\""}},
            {"v", "a"}},
           {"a scene that does not say how long it is lasts as long as what it holds",
            "<i id=s data-composition-id=s data-start=1><i id=a class=clip data-start=0 "
            "data-duration=1></i></i>",
            R"([{"target":"a","set":{"duration":3}}])",
            {{"data-duration=1", "data-duration=\"3\""}},
            {"a", "s"}},
           {"a shorter one that belongs to it keeps a frame",
            "<video id=v data-link=k data-start=1 data-duration=5></video>"
            "<audio id=a data-link=k data-start=1 data-duration=2></audio>",
            R"([{"target":"v","set":{"duration":2}}])",
            {{"data-duration=5", "data-duration=\"2\""},
             {"data-duration=2", "data-duration=\"0.033\""}},
            {"v", "a"}},
           {"another length at another time plays from where it did",
            "<video id=v data-start=1 data-duration=4></video>",
            R"([{"target":"v","set":{"start":2,"duration":4}}])",
            {{"data-start=1", "data-start=\"2\""}},
            {"v"}},
           {"after another one, and others after it",
            "<i id=a class=clip data-start=1 data-duration=2></i>"
            "<i id=b class=clip data-start='a + 1' data-duration=1></i>"
            "<i id=c class=clip data-start=b data-duration=1></i>",
            R"([{"target":"b","set":{"start":5}}])",
            {{"'a + 1'", "'5'"}},
            {"b", "c"}},
           {"in a scene, whose clock it keeps",
            "<i id=s data-composition-id=s data-start=2 data-duration=4>"
            "<i id=a class=clip data-start=1 data-end=4></i></i>",
            R"([{"target":"a","set":{"start":4}}])",
            {{"data-start=1 data-end=4", "data-start=\"2\" data-duration=\"1\""}},
            {"a"}},
           {"to the beginning of a scene that lies between two milliseconds",
            "<i id=s data-composition-id=s data-start=3.33337 data-duration=4>"
            "<i id=a class=clip data-start=1 data-duration=1></i></i>",
            R"([{"target":"a","set":{"start":3.333}}])",
            {{"data-start=1 ", "data-start=\"0\" "}},
            {"a"}},
           {"a section, whose texts go along with it",
            "<i id=s class=clip data-start=2 data-duration=4><p id=a>A</p><p id=b>B</p></i>"
            "<p id=c>C</p>",
            R"([{"target":"s","set":{"start":3}}])",
            {{"data-start=2", "data-start=\"3\""}},
            {"s", "a", "b"}},
           {"what a scene holds may last as long as the scene",
            "<i data-composition-id=s id=s data-start=0 data-duration=5>"
            "<i id=a class=clip data-start=0 data-duration=1></i></i>",
            R"([{"target":"s","set":{"duration":4}}])",
            {{"data-duration=5", "data-duration=\"4\""}},
            {"s", "a"}},
           {"a section is called by its words",
            "<i id=s class=clip data-start=1 data-duration=3><p id=a>Old</p></i>",
            R"([{"target":"a","set":{"text":"New"}}])",
            {{"Old", "New"}},
            {"a", "s"}},
           {"what overlapped before may still be moved",
            "<i id=a class=clip data-start=1 data-duration=3 data-track-index=1></i>"
            "<i id=b class=clip data-start=2 data-duration=3 data-track-index=1></i>",
            R"([{"target":"a","set":{"start":1.5}}])",
            {{"data-start=1 ", "data-start=\"1.5\" "}},
            {"a"}},
       }) {
    const std::string page = "<b data-composition-id=m data-duration=9>" + std::string(c.inside);
    const auto applied = edited(page, c.edits);
    ASSERT_TRUE(applied) << c.why << applied.error();
    EXPECT_EQ(applied->text, swapped(page, c.swaps)) << c.why;
    EXPECT_EQ(applied->touched, c.touched) << c.why;
  }
  const std::string scene =
      "<b data-composition-id=m data-duration=9><i data-composition-id=s "
      "data-start=2 data-duration=4><img id=a data-start=0></i>";
  EXPECT_EQ(error_of(edited(scene, R"([{"target":"a","set":{"start":1}}])")),
            "The start cannot be before the beginning of its scene.");
  EXPECT_EQ(error_of(edited(scene, R"([{"target":"a","set":{"start":4}}])")),
            "“a” would go past the end of its scene (6 s).");
  // Without a length of its own the video ends with its last thing.
  const std::string grows =
      "<b data-composition-id=m><i id=a class=clip data-start=0 "
      "data-duration=2 data-track-index=1></i>";
  EXPECT_EQ(error_of(edited(grows, R"([{"target":"a","set":{"start":7}}])")), "");
  EXPECT_EQ(model::build(grows + "<i class=clip data-start=1 data-duration=3>").duration, 4);
}

TEST(Edit, ClipsThatTouchOnAGridOfFramesCanBeTrimmed) {
  // Times of frames, exact or rounded to milliseconds each by itself, as people write them.
  const auto time = [](int frame, bool exact) {
    return exact ? frame / 30.0 : rounded(frame / 30.0, 3);
  };
  for (int start = 1; start <= 3; ++start) {
    for (int length = 1; length <= 3; ++length) {
      for (const bool exact_page : {true, false}) {
        for (const bool exact_edit : {true, false}) {
          const auto clip = [&](const char* id, int at, int frames) {
            return std::string("<i class=clip data-track-index=1 id=") + id +
                   " data-start=" + number_text(time(at, exact_page)) +
                   " data-duration=" + number_text(time(frames, exact_page)) + "></i>";
          };
          const std::string page = "<div data-composition-id=m data-duration=" +
                                   number_text(time(start + length + 1, exact_page)) + ">" +
                                   clip("a", 0, start) + clip("b", start, 9) +
                                   clip("c", start + length, 1) + "</div>";
          const Json trimmed = {{"duration", time(length, exact_edit)}};
          const Json placed = {{"start", time(start, exact_edit)},
                               {"duration", time(length, exact_edit)}};
          for (const Json& set : {trimmed, placed})
            EXPECT_EQ(error_of(edit::apply_all(page, {{"b", set}})), "") << page << set;
        }
      }
    }
  }
}

TEST(Edit, Colours) {
  for (const char* good :
       {"#fff", "#FFD84A", "#ffd84a80", "RGB(1, 2, 3)", "tomato", "hsla(10deg, 50%, 50%, .5)"})
    EXPECT_TRUE(edit::valid_color(good)) << good;
  for (const char* bad : {"#ffff0", "rgb(1;2;3)", "var(--x)", "", "red;top:0", "#ggg"})
    EXPECT_FALSE(edit::valid_color(bad)) << bad;
}

TEST(Edit, PlacesBelongToAVersion) {
  EXPECT_TRUE(edit::needs_version({{"w1", {}}, {"@12", {}}}));
  EXPECT_FALSE(edit::needs_version({{"w1", {}}, {"@", {}}, {"@me", {}}}));
}
