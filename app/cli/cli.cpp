#include "app/cli/cli.h"

#include <algorithm>
#include <array>
#include <cstdio>

#include "app/routes.h"

namespace ovr::cli {

bool is_command(std::string_view word) {
  static constexpr std::array<std::string_view, 13> words = {
      "status", "projects", "compositions", "open",    "import", "captions", "autocut",
      "render", "hf",       "snapshot",     "changes", "guide",  "mcp"};
  return std::ranges::find(words, word) != words.end();
}

int main(const std::vector<std::string>&) {
  std::fprintf(stderr, "%s\n", not_yet("Commands are").c_str());
  return 1;
}

}  // namespace ovr::cli
