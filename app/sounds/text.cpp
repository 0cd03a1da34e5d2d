/*
 * Turns file and folder names into labels, ids and categories by plain text rules, without
 * touching the disk. Two of the functions need all names at once: pack_prefix looks for a code
 * that the stems share, and categories compares the folder chains with each other. clean_label
 * then works on one stem and takes the shared code as an argument, so pack_prefix has to run
 * before it.
 */
#include "app/sounds/text.h"

#include <algorithm>
#include <map>
#include <set>

#include "ovr-core/text.h"

namespace ovr::sounds {
namespace {

constexpr std::size_t kLabelMax = 80, kCategoryMax = 60;

bool has_letter(std::string_view text) { return std::ranges::any_of(characters(text), is_letter); }

std::vector<std::string> words_of(std::string_view text) {
  const std::string valid = to_utf8(text);
  const auto words = words_in(valid);
  return {words.begin(), words.end()};
}

std::string joined(const std::vector<std::string>& parts, std::string_view between = " ") {
  std::string text;
  for (const auto& part : parts) text += (text.empty() ? "" : std::string(between)) + part;
  return text;
}

// Also true for an empty word, which is why pack_prefix tests for that separately.
bool is_number(std::string_view word) {
  return std::ranges::all_of(word, [](char c) { return c >= '0' && c <= '9'; });
}

// WORDS IN CAPITALS as Words In Capitals; short ones may be a code.
std::string calm(const std::string& text) {
  const std::u32string all = characters(text);
  // Text with fewer than four letters or with a lower-case one stays as it is: "DOOR SLAM" becomes
  // "Door Slam", but "SFX" and "DOOR Slam" don't change.
  if (std::ranges::count_if(all, is_letter) < 4 || std::ranges::any_of(all, is_lower)) return text;
  std::vector<std::string> words;
  for (const auto word : split(text, ' ')) {
    const std::u32string letters = characters(word);
    // A word that begins with a digit or sign is kept whole, so "3D" doesn't become "3d".
    if (letters.empty() || !is_letter(letters[0])) {
      words.emplace_back(word);
      continue;
    }
    const std::string first = to_utf8(std::u32string_view(letters).substr(0, 1));
    words.push_back(upper_text(first) +
                    lower_text(to_utf8(std::u32string_view(letters).substr(1))));
  }
  return joined(words);
}

}  // namespace

// Makes "Door-Slam 01" and "door slam_01" equal, both as "doorslam01".
std::string norm(std::string_view text) {
  std::u32string kept = characters(text);
  std::erase_if(kept, [](char32_t c) { return !is_letter_or_digit(c); });
  return lower_text(to_utf8(std::u32string_view(kept)));
}

std::string slug(std::string_view text, std::size_t max) {
  std::string id;
  for (const char32_t c : characters(text)) {
    const bool upper = c >= 'A' && c <= 'Z';
    if (upper || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9')) {
      id += static_cast<char>(upper ? c + 32 : c);
    } else if (!id.empty() && id.back() != '-') {
      id += '-';
    }
  }
  // The cut may fall right behind a "-", so the end is tidied after it. Text without a plain
  // letter or digit gives an empty id.
  id.resize(std::min(id.size(), max));
  while (id.ends_with('-')) id.pop_back();
  return id;
}

std::string pack_prefix(const std::vector<std::string>& stems) {
  std::map<std::string, std::size_t> counts;  // by bytes, so that a tie goes to the smallest
  std::size_t total = 0;
  for (const auto& stem : stems) {
    if (const auto at = stem.find('_'); at != std::string::npos) {
      ++counts[stem.substr(0, at)];
      ++total;
    }
  }
  // Stems without "_" aren't counted at all, and fewer than three with one are too few to show a
  // habit.
  if (total < 3) return {};
  const auto best =
      std::ranges::max_element(counts, {}, [](const auto& one) { return one.second; });
  const std::string& code = best->first;
  const bool capitals = std::ranges::all_of(
      code, [](char c) { return (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9'); });
  // The code must begin at least 80 percent of the counted stems: 8 of 10 gives 80 >= 80 and
  // passes, 7 of 9 gives 70 >= 72 and fails. A bare number is never a code.
  const bool right = !code.empty() && code.size() <= 8 && capitals && !is_number(code) &&
                     best->second * 10 >= total * 8;
  return right ? code : std::string();
}

std::string clean_label(std::string_view stem, const Chain& folders, std::string_view prefix) {
  std::vector<std::string> parts;
  for (const auto part : split(stem, '_')) {
    if (const auto text = joined(words_of(part)); !text.empty()) parts.push_back(text);
  }
  // Drops the first part only if a later one has a letter, so that "SFX_01" keeps its "SFX"
  // instead of becoming a lone number. It needs at least one part, which both callers check.
  const auto drop_first = [&] {
    const bool rest = std::any_of(parts.begin() + 1, parts.end(),
                                  [](const std::string& part) { return has_letter(part); });
    if (rest) parts.erase(parts.begin());
  };
  if (!prefix.empty() && parts.size() > 1 && parts[0] == prefix) drop_first();
  // Runs after the code is gone, so both can go: SFX_Doors_Slam_01 from a folder "Doors" ends as
  // "Slam 1".
  if (parts.size() > 1) {
    const std::string first = norm(parts[0]);
    const bool folder =
        !first.empty() &&
        std::ranges::any_of(folders, [&](const std::string& name) { return norm(name) == first; });
    if (folder) drop_first();
  }
  std::vector<std::string> words = words_of(joined(parts));
  if (words.size() > 1 && words.back().size() <= 4 && is_number(words.back())) {
    std::string& take = words.back();
    // Removes leading zeros but leaves the last digit: "01" becomes "1" and "000" becomes "0".
    // Longer numbers than four digits are left alone.
    take.erase(0, std::min(take.find_first_not_of('0'), take.size() - 1));
  }
  std::string label(trim(cut_chars(calm(joined(words)), kLabelMax)));
  if (!label.empty()) return label;
  // When the rules leave nothing, the stem itself serves, with spaces for "_".
  std::string plain(stem);
  std::ranges::replace(plain, '_', ' ');
  return cut_chars(trim(plain), kLabelMax);
}

std::vector<std::string> categories(const std::vector<Chain>& chains) {
  // `children` holds the names directly below each folder path, `parents` the names of the folders
  // that each innermost folder name is found in. Both must be complete before the first category
  // is named.
  std::map<std::string, std::set<std::string>> children, parents;
  const auto path = [](const Chain& chain, std::size_t count) {
    return joined({chain.begin(), chain.begin() + static_cast<std::ptrdiff_t>(count)}, "/");
  };
  for (const auto& chain : chains) {
    for (std::size_t i = 1; i < chain.size(); ++i) children[path(chain, i)].insert(chain[i]);
    if (chain.size() > 1) parents[chain.back()].insert(chain[chain.size() - 2]);
  }
  std::vector<std::string> names;
  for (const auto& chain : chains) {
    std::string name = chain.empty() ? "Other" : chain.back();
    if (chain.size() > 1) {
      // The innermost name stands alone only if its parent has more than five subfolders in use
      // and no other parent name has it. "Wood" below both "Doors" and "Floors" becomes "Doors ·
      // Wood" and "Floors · Wood".
      const bool alone =
          children[path(chain, chain.size() - 1)].size() > 5 && parents[name].size() < 2;
      if (!alone) name = chain[chain.size() - 2] + " · " + name;
    }
    names.push_back(cut_chars(name, kCategoryMax));
  }
  return names;
}

}  // namespace ovr::sounds
