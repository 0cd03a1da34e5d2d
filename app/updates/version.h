#pragma once
#include <compare>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace ovr::updates {

// A version number as releases carry them: 2.3.0 or 2.3.0-beta.1, ordered as semantic versions are.
struct Ver {
  std::uint64_t major = 0, minor = 0, patch = 0;
  std::vector<std::string> pre;  // what makes it a pre-release; empty for a release

  // Takes one "v" before it and build data behind a "+"; nothing for any other text.
  static std::optional<Ver> parse(std::string_view text);
  std::string to_string() const;
};

std::strong_ordering operator<=>(const Ver& a, const Ver& b);
bool operator==(const Ver& a, const Ver& b);

// Whether both are versions and the first is the later one.
bool is_newer(std::string_view version, std::string_view than);
bool is_same(std::string_view a, std::string_view b);

}  // namespace ovr::updates
