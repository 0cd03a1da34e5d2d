#pragma once
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "ovr-hf/html.h"

namespace ovr::hf::model {

// What an element is there for, by its classes and attributes.
struct Role {
  bool word = false;           // a word that can be changed by itself
  bool word_text = false;      // the text inside a word
  bool label = false;          // names a track
  bool group = false;          // holds words that belong together
  bool clip = false;           // has the class of timed elements
  std::string_view block_for;  // of a block, which holds a word's times: the id of that word
};

Role role_of(const html::Node& node);

// A page and what is asked about each of its elements again and again. Every answer is quick, also
// for pages with very many or very deep elements.
class PageFacts {
 public:
  explicit PageFacts(const html::Doc& doc);

  const html::Doc& doc;
  std::vector<Role> roles;

  bool has_text(std::size_t element) const;
  std::string first_words(
      std::size_t element) const;  // of its text, at least 60 characters if there are
  // Has text and holds nothing that stands by itself, like a picture or a paragraph.
  bool is_text_block(std::size_t element) const;
  std::size_t words_inside(std::size_t element) const;
  std::optional<std::size_t> word_text_inside(std::size_t element) const;  // the first one
  std::optional<std::size_t> group_around(std::size_t element) const;      // the nearest one

 private:
  // Counts of what stands before each element, so that a difference tells what lies inside one.
  std::vector<std::size_t> words_before_;
  std::vector<std::size_t> blocks_before_;
  std::vector<std::size_t> next_word_text_;  // from each element on
  std::vector<std::size_t> group_around_;    // or `kNone`
  std::vector<std::size_t> text_at_;         // where there is text to see
};

std::optional<std::int64_t> track_of(const html::Node& node);
double seconds(const html::Node& node, std::string_view attribute);  // 0 when it cannot be read
std::string text_content(const html::Doc& doc, std::size_t element);

}  // namespace ovr::hf::model
