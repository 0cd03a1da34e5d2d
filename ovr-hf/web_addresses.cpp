#include "ovr-hf/web_addresses.h"

#include <algorithm>

#include "ovr-core/text.h"
#include "ovr-hf/html.h"

namespace ovr::hf {

std::vector<std::string> web_addresses(std::string_view page) {
  std::vector<std::string> found;
  const auto add = [&](std::string_view address) {
    const std::string lower = lower_ascii(address.substr(0, 8));
    const bool outside =
        lower.starts_with("http://") || lower.starts_with("https://") || lower.starts_with("//");
    if (outside && std::ranges::find(found, address) == found.end()) found.emplace_back(address);
  };
  const auto doc = html::Doc::parse(page);
  for (std::size_t i = 0; i < doc.nodes.size(); ++i) {
    const auto& node = doc.nodes[i];
    if (const auto* source = node.attr("src")) add(trim(*source));
    if (const auto* target = node.attr("href"); target && node.tag == "link") add(trim(*target));
    if (node.tag != "style") continue;
    std::string_view rest = doc.inner(i);
    for (auto at = rest.find("url("); at != std::string_view::npos; at = rest.find("url(")) {
      rest.remove_prefix(at + 4);
      const auto end = rest.find(')');
      std::string_view address = trim(rest.substr(0, end));
      while (address.starts_with('"') || address.starts_with('\'')) address.remove_prefix(1);
      while (address.ends_with('"') || address.ends_with('\'')) address.remove_suffix(1);
      add(address);
    }
  }
  return found;
}

}  // namespace ovr::hf
