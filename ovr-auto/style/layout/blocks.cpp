#include "ovr-auto/style/layout/blocks.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>
#include <vector>

#include "ovr-auto/style/numbers.h"
#include "ovr-core/json.h"

namespace ovr::layout {
namespace {

using style::Frames;
using style::Pics;
using style::Rows;

struct Block {
  const char* how = "";  // it appears
  Rows rows;
  double left = 0, right = 0;  // columns
  int steps = 0;               // in which the text grows
  bool lighter = false;        // than the panel
};

// The pixels of some rows that stand out from the panel.
struct Ink {
  int count = 0, left = 0, right = 0;  // `right` is the first column behind them
  int lighter = 0;                     // how many more are lighter than darker
};

Ink ink_in(const Pics& pics, const Levels& levels, int frame, const Rows& rows) {
  Ink ink{.left = pics.w64};
  const auto grey = pics.grey(frame);
  for (int row = rows.first; row < rows.end; ++row) {
    const auto level = static_cast<float>(levels.of(frame, row));
    const std::uint8_t* const values = grey.data() + std::ptrdiff_t{row} * pics.w64;
    for (int column = 0; column < pics.w64; ++column) {
      const float difference = values[column] - level;
      if (std::abs(difference) <= 20) continue;
      ++ink.count;
      ink.left = std::min(ink.left, column);
      ink.right = std::max(ink.right, column + 1);
      ink.lighter += difference > 0 ? 1 : -1;
    }
  }
  return ink;
}

// Where lines of text stand, one below the other; a text that runs out of the panel is none.
std::vector<Rows> text_rows(const Pics& pics, const Levels& levels, const Frames& panel,
                            const Rows& rows) {
  const auto has_text = [&](int row) {
    int frames = 0;
    for (int frame = panel.start; frame < panel.end; ++frame) {
      if (ink_in(pics, levels, frame, {row, row + 1}).count >= 2) ++frames;
    }
    return 4 * frames >= panel.count();
  };
  std::vector<Rows> found;
  for (int row = rows.first; row < rows.end; ++row) {
    if (!has_text(row)) continue;
    if (found.empty() || row > found.back().end + 1) {
      found.push_back({row, row + 1});
    } else {
      found.back().end = row + 1;
    }
  }
  std::erase_if(
      found, [&](const Rows& block) { return block.first == rows.first || block.end == rows.end; });
  return found;
}

// How often the amount of ink rises and then stays for three frames.
int steps(const std::vector<int>& counts, int most) {
  const double rise = std::max(0.12 * most, 2.0);
  double level = rise;
  int steps = 0;
  for (std::size_t i = 0; i + 2 < counts.size(); ++i) {
    const int least = std::min({counts[i], counts[i + 1], counts[i + 2]});
    if (least < level) continue;
    ++steps;
    level = rise + least;
    i += 2;
  }
  return steps;
}

const char* how_it_builds(const std::vector<int>& counts, int most, int steps) {
  const auto early = std::min<std::ptrdiff_t>(3, std::ssize(counts));
  const int at_first = *std::min_element(counts.begin(), counts.begin() + early);
  if (at_first >= 0.8 * most || steps < 2) return "at once";
  return steps == 2 ? "in two steps" : "word by word";
}

std::vector<Block> text_blocks(const Pics& pics, const Levels& levels, const Frames& panel,
                               const Rows& rows) {
  std::vector<Block> blocks;
  for (const Rows& block : text_rows(pics, levels, panel, rows)) {
    std::vector<int> counts, lefts, rights;
    int lighter = 0;
    for (int frame = panel.start; frame < panel.end; ++frame) {
      const Ink ink = ink_in(pics, levels, frame, block);
      counts.push_back(ink.count);
      if (ink.count == 0) continue;
      lefts.push_back(ink.left);
      rights.push_back(ink.right);
      lighter += ink.lighter;
    }
    const int most = std::ranges::max(counts);
    if (most < 2) continue;
    const int rises = steps(counts, most);
    const auto place = [](std::vector<int>& edges, double share) {
      std::ranges::sort(edges);
      const auto last = static_cast<double>(edges.size() - 1);
      return static_cast<double>(edges[static_cast<std::size_t>(std::round(last * share))]);
    };
    blocks.push_back({how_it_builds(counts, most, rises), block, place(lefts, 0.1),
                      place(rights, 0.9), rises, lighter > 0});
  }
  return blocks;
}

// Blocks at one height, each on a panel of its own.
using Group = std::vector<Block>;

double centre(const Block& block, int height) {
  return (block.rows.first + block.rows.end) / 2.0 / height;
}

const char* ink_colour(std::size_t lighter, std::size_t all) {
  if (4 * lighter >= 3 * all) return "lighter than the panel";
  if (4 * lighter > all) {
    return "the other panel colour (lighter on dark panels, darker on light ones)";
  }
  return "darker than the panel";
}

Json build_counts(const Group& group) {
  std::vector<std::pair<std::string, int>> counts;
  for (const Block& block : group) {
    auto known = std::ranges::find(counts, block.how, &std::pair<std::string, int>::first);
    if (known == counts.end()) known = counts.insert(known, {block.how, 0});
    ++known->second;
  }
  std::ranges::stable_sort(counts, std::greater(), &std::pair<std::string, int>::second);
  Json json = Json::array();
  for (const auto& [how, panels] : counts) json.push_back({{"how", how}, {"panels", panels}});
  return json;
}

Json group_json(const Group& group, const Pics& pics, std::size_t panels) {
  const auto middle = [&](auto value) {
    std::vector<double> values;
    for (const Block& block : group) values.push_back(value(block));
    return style::median(std::move(values));
  };
  const double x = middle([](const Block& block) { return block.left; }) / pics.w64;
  const double y = middle([](const Block& block) { return block.rows.first; }) / pics.h64;
  const double w = middle([](const Block& block) { return block.right; }) / pics.w64 - x;
  const double h = middle([](const Block& block) { return block.rows.end; }) / pics.h64 - y;
  const auto lighter = static_cast<std::size_t>(std::ranges::count(group, true, &Block::lighter));
  Json builds = build_counts(group);
  return {{"x", style::two(x)},
          {"y", style::two(y)},
          {"w", style::two(w)},
          {"h", style::two(h)},
          {"size", h < 0.03   ? "small"
                   : h < 0.06 ? "medium"
                              : "large"},
          {"ink", ink_colour(lighter, group.size())},
          {"panels", group.size()},
          {"of", panels},
          {"builds", builds[0]["how"]},
          {"buildCounts", std::move(builds)},
          {"steps", style::two(middle([](const Block& block) { return block.steps; }))},
          {"sure", group.size() < 3 ? 0.5 : 0.7}};
}

}  // namespace

Json describe_texts(const Pics& pics, const Levels& levels, std::span<const Frames> panels,
                    const Rows& rows) {
  std::vector<Group> groups;
  const auto height = [&](const Group& group) { return centre(group.front(), pics.h64); };
  for (const Frames& panel : panels) {
    for (const Block& block : text_blocks(pics, levels, panel, rows)) {
      const double at = centre(block, pics.h64);
      const auto near = std::ranges::find_if(
          groups, [&](const Group& group) { return std::abs(height(group) - at) < 0.03; });
      if (near == groups.end()) {
        groups.push_back({block});
      } else {
        near->push_back(block);
      }
    }
  }
  std::ranges::stable_sort(groups, {}, height);
  Json texts = Json::array();
  for (const Group& group : groups) {
    if (group.size() * 5 < panels.size() && group.size() <= 2) continue;
    texts.push_back(group_json(group, pics, panels.size()));
  }
  return texts;
}

}  // namespace ovr::layout
