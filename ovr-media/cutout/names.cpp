#include "ovr-media/cutout/names.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "ovr-core/files.h"
#include "ovr-core/json.h"
#include "ovr-core/numbers.h"
#include "ovr-media/make_file.h"

namespace ovr::cutout {
namespace {

constexpr double kLongest = 999'999;  // seconds; names have nine digits of milliseconds

// Decimal digits alone, at most `most` of them.
std::optional<int> digits(std::string_view text, std::size_t most) {
  if (text.empty() || text.size() > most) return std::nullopt;
  if (!std::ranges::all_of(text, [](char c) { return c >= '0' && c <= '9'; })) return std::nullopt;
  return read_whole<int>(text);
}

bool is_media(std::string_view id) {
  return !id.empty() && id.size() <= 80 && std::ranges::all_of(id, [](char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '-' ||
           c == '_';
  });
}

std::uint64_t milliseconds(const Json* seconds) {
  const double value = seconds && seconds->is_number() ? seconds->get<double>() : 0;
  return value > 0 ? static_cast<std::uint64_t>(std::llround(std::min(value, kLongest) * 1000)) : 0;
}

}  // namespace

bool is_kind(std::string_view text) { return text == "person" || text == "subject"; }

std::optional<Need> read_need(const Json& value) {
  Need need{s(value, "media"), s(value, "kind"), s(value, "look"), flag(value, "picture")};
  if (!is_media(need.media) || !is_kind(need.kind) || !parse_look(need.look)) return std::nullopt;
  if (need.picture) return need;
  need.range = {milliseconds(member(value, "from")), milliseconds(member(value, "to"))};
  if (need.range.from >= need.range.to) return std::nullopt;
  return need;
}

std::vector<Need> read_needs(const Json& list) {
  std::vector<Need> needs;
  if (!list.is_array()) return needs;
  for (const auto& value : list) {
    if (auto need = read_need(value)) needs.push_back(std::move(*need));
  }
  return needs;
}

std::optional<Look> parse_look(std::string_view text) {
  const auto f = text.find('f');
  if (!text.starts_with('e') || f == std::string_view::npos) return std::nullopt;
  std::string_view edge = text.substr(1, f - 1);
  const bool tighter = edge.starts_with('-');
  if (tighter) edge.remove_prefix(1);
  const auto e = digits(edge, 2), soft = digits(text.substr(f + 1), 2);
  if (!e || !soft || *e > 10 || *soft > 10) return std::nullopt;
  return Look{(tighter ? -*e : *e) / 10.0, *soft / 10.0};
}

std::string look_filter(std::uint32_t width, std::uint32_t height, const Look& look) {
  const double side = std::min(width, height);
  const auto blur = [&](double amount) {
    return "gblur=sigma=" + number_text(std::max(amount * side, 0.5), 2) + ":planes=1";
  };
  std::string filter;
  if (std::abs(look.edge) >= 0.05) {
    // A curve over the blurred edge: the lower it begins, the more of the edge stays.
    filter = blur(std::abs(look.edge) * 0.008) + ",lut=c0='clip((val-" +
             number_text(128 - 100 * look.edge, 1) + ")*4+128,0,255)'";
  }
  if (look.feather >= 0.05) filter += (filter.empty() ? "" : ",") + blur(look.feather * 0.012);
  return filter;
}

std::string copy_name(const Need& need, For use) {
  std::string name = "cut-" + need.kind + "-";
  if (!need.picture) {
    name += std::to_string(need.range.from) + "-" + std::to_string(need.range.to) + "-";
  }
  return name + need.look + (use == For::Film ? ".master" : "") + (need.picture ? ".png" : ".mov");
}

std::optional<Need> parse_copy(std::string_view name) {
  Need need{.picture = name.ends_with(".png")};
  if (!name.starts_with("cut-") || (!need.picture && !name.ends_with(".mov"))) return std::nullopt;
  std::string_view rest = name.substr(4, name.size() - 8);
  const auto next = [&] {
    const auto dash = rest.find('-');
    const std::string_view part = rest.substr(0, dash);
    rest = dash == std::string_view::npos ? std::string_view() : rest.substr(dash + 1);
    return part;
  };
  need.kind = next();
  if (!is_kind(need.kind)) return std::nullopt;
  if (!need.picture) {
    const auto from = digits(next(), 9), to = digits(next(), 9);
    if (!from || !to || *to <= *from) return std::nullopt;
    need.range = {static_cast<std::uint64_t>(*from), static_cast<std::uint64_t>(*to)};
  }
  need.look = rest;
  // Only the one name that such a copy gets: "007" is no number of milliseconds.
  if (!parse_look(need.look) || copy_name(need) != name) return std::nullopt;
  return need;
}

Json copies_in(const std::filesystem::path& cache_dir, std::string_view kind) {
  Json copies = Json::array();
  for (const auto& path : entries(cache_dir)) {
    const std::string name = path.filename().string();
    const auto copy = parse_copy(name);
    if (!copy || copy->kind != kind || !exists_nonempty(path)) continue;
    Json entry = {{"file", name}, {"look", copy->look}};
    if (!copy->picture) {
      entry["from"] = static_cast<double>(copy->range.from) / 1000;
      entry["to"] = static_cast<double>(copy->range.to) / 1000;
    }
    copies.push_back(std::move(entry));
  }
  std::sort(copies.begin(), copies.end(),
            [](const Json& a, const Json& b) { return s(a, "file") < s(b, "file"); });
  return copies;
}

}  // namespace ovr::cutout
