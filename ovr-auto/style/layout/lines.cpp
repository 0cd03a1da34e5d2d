/*
 * Measures text by looking for pixels that stand out from the panel around it. refine_text answers
 * these pixels from all pictures, but counts lines only in the picture with the most of them,
 * where the text is likely to be complete. TextColours can gather such pixels from many calls and
 * groups them into shades, of which it names the most frequent.
 */
#include "ovr-auto/style/layout/lines.h"

#include <cmath>
#include <functional>

#include "ovr-auto/style/numbers.h"
#include "ovr-core/json.h"
#include "ovr-core/numbers.h"

namespace ovr::layout {
namespace {

using style::number_in;

// Heights of lines as shares of the picture, from rows that have letters and rows that have none. A
// single empty row is part of a letter.
std::vector<double> line_heights(const std::vector<bool>& rows, int height) {
  std::vector<double> heights;
  for (std::size_t row = 0; row < rows.size(); ++row) {
    if (!rows[row]) continue;
    const std::size_t first = row;
    while (row < rows.size() && (rows[row] || (row + 1 < rows.size() && rows[row + 1]))) ++row;
    if (row - first >= 2) heights.push_back(rounded(static_cast<double>(row - first) / height, 4));
  }
  return heights;
}

}  // namespace

std::vector<style::Pixel> refine_text(Json& block, std::span<const Picture> pictures) {
  std::vector<style::Pixel> letters;
  if (pictures.empty()) return letters;
  const int width = pictures[0].width, height = pictures[0].height;
  const auto place = [&](std::initializer_list<const char*> keys, int size) {
    double sum = 0;
    for (const char* key : keys) sum += number_in(block, key).value_or(0);
    // The sum is kept within the picture, so a block that reaches too far ends at its edge.
    return static_cast<int>(std::floor(std::clamp(sum, 0.0, 1.0) * size));
  };
  const int left = place({"x"}, width), right = place({"x", "w"}, width);
  const int top = place({"y"}, height);
  const style::Rows rows{std::max(top - 2, 0), std::min(place({"y", "h"}, height) + 2, height)};

  std::size_t most = 0;
  std::vector<bool> marked;  // rows with letters, in the picture that has the most of them
  for (const Picture& picture : pictures) {
    // Taken just outside the upper left corner of the block and anew for each picture, since the
    // panel may change its colour.
    const Rgb panel = rgb(picture.at(std::max(left - 4, 0), std::max(top - 4, 0)));
    const std::size_t before = letters.size();
    std::vector<bool> in_this;
    for (int row = rows.first; row < rows.end; ++row) {
      const std::size_t so_far = letters.size();
      for (int column = left; column < right; ++column) {
        const style::Pixel& pixel = picture.at(column, row);
        if (distance(rgb(pixel), panel) > 90) letters.push_back(pixel);
      }
      in_this.push_back(letters.size() > so_far);
    }
    // Only the marks are passed over here; the letters of this picture stay in the answer. If no
    // picture has letters, `marked` stays empty and the block is left as it was.
    if (letters.size() - before <= most) continue;
    most = letters.size() - before;
    marked = std::move(in_this);
  }

  const auto heights = line_heights(marked, height);
  if (heights.empty()) return letters;
  // The tallest line decides the size, so a headline with small print below it counts as large.
  const double tallest = std::ranges::max(heights);
  Json written = Json::array();
  for (const double line : heights) written.push_back(rounded(line, 3));
  block.update({{"lines", heights.size()},
                {"lineHeights", std::move(written)},
                {"size", tallest >= 0.05    ? "large"
                         : tallest >= 0.025 ? "medium"
                                            : "small"}});
  return letters;
}

void TextColours::add(std::span<const style::Pixel> pixels) {
  for (const style::Pixel& pixel : pixels) {
    const Rgb colour = rgb(pixel);
    const auto near = std::ranges::find_if(
        shades_, [&](const Shade& shade) { return distance(shade.mean, colour) < 40; });
    if (near == shades_.end()) {
      shades_.push_back({colour, 1});
      continue;
    }
    for (std::size_t i = 0; i < colour.size(); ++i) {
      // The mean moves with each pixel without the old ones being kept: 200 from 3 pixels and a
      // new 220 give (220 + 600) / 4 = 205.
      near->mean[i] = (colour[i] + near->mean[i] * near->count) / (near->count + 1);
    }
    ++near->count;
  }
}

std::vector<std::string> TextColours::most_used() const {
  auto sorted = shades_;
  std::ranges::stable_sort(sorted, std::greater(), &Shade::count);
  double all = 0;
  for (const Shade& shade : sorted) all += shade.count;
  std::vector<std::string> colours;
  for (const auto& [mean, count] : sorted) {
    // A shade needs at least a tenth of all pixels, which leaves out most blends at the edges of
    // letters.
    if (colours.size() < 4 && count * 10 >= all) colours.push_back(hex(mean));
  }
  return colours;
}

}  // namespace ovr::layout
