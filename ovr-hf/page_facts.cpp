#include "ovr-hf/page_facts.h"

#include <algorithm>
#include <iterator>
#include <limits>

#include "ovr-core/text.h"
#include "ovr-hf/values.h"

namespace ovr::hf::model {
namespace {

constexpr std::size_t kNone = std::numeric_limits<std::size_t>::max();

constexpr std::string_view kBlocks[] = {
    "article", "aside",    "audio",   "blockquote", "button",     "canvas", "dd",     "details",
    "div",     "dl",       "dt",      "fieldset",   "figcaption", "figure", "footer", "form",
    "h1",      "h2",       "h3",      "h4",         "h5",         "h6",     "header", "hr",
    "iframe",  "img",      "input",   "li",         "main",       "nav",    "ol",     "p",
    "picture", "pre",      "section", "select",     "summary",    "svg",    "table",  "tbody",
    "td",      "textarea", "tfoot",   "th",         "thead",      "tr",     "ul",     "video"};
static_assert(std::size(kBlocks) == 48 && std::ranges::is_sorted(kBlocks));

}  // namespace

Role role_of(const html::Node& node) {
  Role role;
  role.group = node.has("data-ovr-group") || node.has("data-kelompok");
  if (!node.has("class")) return role;
  const auto is = [&](const char* word, const char* alias) {
    return node.has_class(word) || node.has_class(alias);
  };
  const auto target = [&](const char* word, const char* attribute) {
    const std::string* id = node.has_class(word) ? node.attr(attribute) : nullptr;
    return id ? std::string_view(*id) : std::string_view();
  };
  role.word = !node.id().empty() && is("ovr-word", "kata");
  role.word_text = is("ovr-t", "t");
  role.clip = node.has_class("clip");
  role.block_for = target("ovr-block", "data-for");
  if (role.block_for.empty()) role.block_for = target("blok", "data-untuk");
  role.label = role.block_for.empty() && is("ovr-label", "penanda");
  return role;
}

PageFacts::PageFacts(const html::Doc& page) : doc(page) {
  const std::size_t count = doc.nodes.size();
  roles.reserve(count);
  words_before_.reserve(count + 1);
  blocks_before_.reserve(count + 1);
  group_around_.reserve(count);
  std::size_t words = 0, blocks = 0;
  for (const html::Node& node : doc.nodes) {
    roles.push_back(role_of(node));
    words_before_.push_back(words);
    blocks_before_.push_back(blocks);
    words += roles.back().word;
    blocks += std::ranges::binary_search(kBlocks, std::string_view(node.tag));
    group_around_.push_back(!node.parent                ? kNone
                            : roles[*node.parent].group ? *node.parent
                                                        : group_around_[*node.parent]);
  }
  words_before_.push_back(words);
  blocks_before_.push_back(blocks);
  next_word_text_.assign(count + 1, kNone);
  for (std::size_t i = count; i-- > 0;)
    next_word_text_[i] = roles[i].word_text ? i : next_word_text_[i + 1];
  for (const auto run : html::texts(doc)) {
    if (!trim_text(html::decode(run)).empty())
      text_at_.push_back(static_cast<std::size_t>(run.data() - doc.src.data()));
  }
}

bool PageFacts::has_text(std::size_t element) const {
  const html::Node& node = doc.nodes[element];
  const auto first = std::ranges::lower_bound(text_at_, node.open_end);
  return first != text_at_.end() && *first < node.inner_end;
}

std::string PageFacts::first_words(std::size_t element) const {
  constexpr std::size_t enough = 400;  // bytes
  const html::Node& node = doc.nodes[element];
  std::string text;
  for (auto at = std::ranges::lower_bound(text_at_, node.open_end);
       at != text_at_.end() && *at < node.inner_end && text.size() < enough; ++at) {
    const std::size_t end = std::min(doc.src.find('<', *at + 1), node.inner_end);
    text += std::string(doc.src.substr(*at, end - *at)) + " ";
  }
  return single_spaced(html::decode(text));
}

bool PageFacts::is_text_block(std::size_t element) const {
  return blocks_before_[doc.nodes[element].next] == blocks_before_[element + 1] &&
         has_text(element);
}

std::size_t PageFacts::words_inside(std::size_t element) const {
  return words_before_[doc.nodes[element].next] - words_before_[element + 1];
}

std::optional<std::size_t> PageFacts::word_text_inside(std::size_t element) const {
  const std::size_t found = next_word_text_[element + 1];
  return found < doc.nodes[element].next ? std::optional(found) : std::nullopt;
}

std::optional<std::size_t> PageFacts::group_around(std::size_t element) const {
  const std::size_t found = group_around_[element];
  return found == kNone ? std::nullopt : std::optional(found);
}

std::optional<std::int64_t> track_of(const html::Node& node) {
  const std::string* index = node.attr("data-track-index");
  const auto value = index ? num(*index) : std::nullopt;
  if (!value) return std::nullopt;
  return static_cast<std::int64_t>(std::clamp(*value, -9e18, 9e18));
}

double seconds(const html::Node& node, std::string_view attribute) {
  const std::string* value = node.attr(attribute);
  return value ? num(*value).value_or(0) : 0;
}

std::string text_content(const html::Doc& doc, std::size_t element) {
  std::string text;
  for (const auto run : html::texts(doc, element)) text += run;
  return single_spaced(html::decode(text));
}

}  // namespace ovr::hf::model
