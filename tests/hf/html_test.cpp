#include "ovr-hf/html.h"

#include <gtest/gtest.h>

#include "ovr-hf/css.h"
#include "tests/support/error_of.h"

using namespace ovr::hf;
using html::Doc;

namespace {

// Each element with its content; those inside another one are indented.
std::string outline(std::string_view page) {
  const Doc doc = Doc::parse(page);
  std::string text;
  for (std::size_t i = 0; i < doc.nodes.size(); ++i) {
    const html::Node& node = doc.nodes[i];
    std::string depth;
    for (auto up = node.parent; up; up = doc.nodes[*up].parent) depth += '>';
    text += (i > 0 ? " | " : "") + depth + node.tag + "=" + std::string(doc.inner(i));
  }
  return text;
}

std::string with_attr(std::string_view page, const char* name,
                      const std::optional<std::string>& value) {
  const Doc doc = Doc::parse(page);
  const auto patch = html::set_attr(page, doc.nodes[0], name, value);
  return patch ? html::apply(page, {*patch}).value() : "unchanged";
}

}  // namespace

TEST(Html, ElementsOfCarelessPages) {
  const std::vector<std::pair<std::string, std::string>> cases = {
      {"a < b, x<1 </ >", ""},
      {"a<b", "b="},
      {"<p>one<p>two", "p=one | p=two"},
      {"<p>x<div>y</div></p>", "p=x | div=y"},
      {"<p><i>x<div>", "p=<i>x<div> | >i=x<div> | >>div="},
      {"<div><i>x</div></i>y", "div=<i>x | >i=x"},
      {"<DIV>a</Div >b", "div=a"},
      {"<script>if(a<b){s='</div>'}</SCRIPT ><b>", "script=if(a<b){s='</div>'} | b="},
      {"<title><b></title>x<style>", "title=<b> | style="},
      {"<svg><path d='M0 0'/><g></g></svg><i/>x",
       "svg=<path d='M0 0'/><g></g> | >path= | >g= | i=x"},
      {"<!-- <b> --><!--><i></i><![CDATA[<b>]]><!doctype <u>", "i="},
      {"<img src=a/b.png/>x<a title='>'>y", "img= | a=y"},
      {"<b><!-- <i>", "b=<!-- <i>"},
  };
  for (const auto& [page, want] : cases) EXPECT_EQ(outline(page), want) << page;
}

TEST(Html, AttributesAreChangedWhereTheyStand) {
  struct Case {
    const char *page, *name;
    std::optional<std::string> value;
    const char* want;
  };
  for (const Case& c : std::vector<Case>{
           {"<a Title='x'>", "title", "it's \"&", "<a Title='it&#39;s \"&amp;'>"},
           {"<a title=\"x\">", "title", "it's \"&", "<a title=\"it's &quot;&amp;\">"},
           {"<a title=a&amp;b>", "title", "a&b", "unchanged"},
           {"<input DISABLED>", "disabled", "x", "<input DISABLED=\"x\">"},
           {"<a b=1 B=2>", "b", "3", "<a b=\"3\" B=2>"},
           {"<a b=1 / >", "c", "2", "<a b=1 / c=\"2\" >"},
           {"<img a />", "b", "2", "<img a b=\"2\" />"},
           {"<a   b='1' c>", "b", std::nullopt, "<a c>"},
           {"<a c>", "b", std::nullopt, "unchanged"},
           {"<a b='1'c=2>", "b", std::nullopt, "<a c=2>"},
           {"<a b= >", "c", "2", "<a c=\"2\" b= >"},
           {"<a b='x", "c", "2", "<a c=\"2\" b='x"},
       })
    EXPECT_EQ(with_attr(c.page, c.name, c.value), c.want) << c.page;
}

TEST(Html, References) {
  const std::string long_name(33, 'a');
  const std::vector<std::pair<std::string, std::string>> cases = {
      {"pi&ugrave; &eacute;&Prime;", "più é″"},
      {"&amp;lt;", "&lt;"},
      {"&#65;&#x41;&#X41;&#+65;", "AAAA"},
      {"&#0;&#xD800;&#1114112;", "\uFFFD\uFFFD\uFFFD"},
      {"&AMP; &zzz; &nbsp &; &#; &#-5; &#99999999999;",
       "&AMP; &zzz; &nbsp &; &#; &#-5; &#99999999999;"},
      {"&" + long_name + ";&lt;", "&" + long_name + ";<"},
      {"&&amp;", "&&"},
  };
  for (const auto& [text, want] : cases) EXPECT_EQ(html::decode(text), want) << text;
}

TEST(Html, PatchesMayTouchButNotOverlap) {
  EXPECT_EQ(html::apply("012345", {{4, 6, "b"}, {2, 4, "a"}, {2, 2, "x"}, {2, 2, "y"}}), "01xyab");
  const std::string overlap = "Two changes touch the same place in the file.";
  EXPECT_EQ(error_of(html::apply("012345", {{2, 5, ""}, {4, 6, ""}})), overlap);
  EXPECT_EQ(error_of(html::apply("012345", {{2, 7, ""}})), overlap);
}

TEST(Css, OnePropertyChangesWhereItStands) {
  struct Case {
    const char *text, *name;
    std::optional<std::string> value;
    const char* want;
  };
  for (const Case& c : std::vector<Case>{
           {"", "opacity", "0.5", "opacity: 0.5"},
           {"color: red", "opacity", "1", "color: red; opacity: 1"},
           {"color: red;  ", "opacity", "1", "color: red; opacity: 1"},
           {" Color : red ;x", "color", "blue", " Color : blue ;x"},
           {"color: red; opacity: 1; color: green", "color", "blue", "opacity: 1; color: blue"},
           {"color: red; color: blue", "color", "blue", "color: red; color: blue"},
           {"background: url(a;b:c); content: ';\\';'; b: 1", "b", "2",
            "background: url(a;b:c); content: ';\\';'; b: 2"},
           {"color: red; opacity: 1", "opacity", std::nullopt, "color: red"},
           {"opacity: 1; color: red", "opacity", std::nullopt, "color: red"},
           {"a:1; b:2; a:3;a:4", "a", std::nullopt, "b:2"},
           {"opacity: 1", "opacity", std::nullopt, ""},
           {"content: 'open", "left", "1px", "left: 1px; content: 'open"},
       })
    EXPECT_EQ(css::set(c.text, c.name, c.value), c.want) << c.text;
}

TEST(Css, Fonts) {
  const auto fonts = css::font_faces(
      "/* @font-face{font-family:No} */ @FONT-FACE { src: url(a); font-family: 'Inter Tight' }"
      "@font-face{font-family:inter tight}@font-face{font-family:\"B\"} @font-face{");
  EXPECT_EQ(fonts, (std::vector<std::string>{"Inter Tight", "B"}));
  EXPECT_EQ(css::first_family(" 'A, B' , serif"), "A, B");
}
