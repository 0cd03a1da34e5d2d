#pragma once
#include <algorithm>
#include <cmath>
#include <cstddef>
#include <optional>
#include <string_view>
#include <vector>

#include "ovr-core/json.h"
#include "ovr-core/numbers.h"

// What all measures do with numbers.
namespace ovr::style {

// Hundredths: as exact as measures are written down.
inline double two(double value) { return rounded(value, 2); }

// A number that a sheet has under that name; a stored one may hold anything.
inline std::optional<double> number_in(const Json& value, std::string_view key) {
  const Json* found = member(value, key);
  return found && found->is_number() ? std::optional(found->get<double>()) : std::nullopt;
}

// The middle value, or the mean of the two middle ones; 0 for an empty list.
template <class T>
double median(std::vector<T> values) {
  if (values.empty()) return 0;
  const auto middle = values.begin() + static_cast<std::ptrdiff_t>(values.size() / 2);
  std::ranges::nth_element(values, middle);
  const auto upper = static_cast<double>(*middle);
  if (values.size() % 2 == 1) return upper;
  return (static_cast<double>(*std::max_element(values.begin(), middle)) + upper) / 2;
}

// Which of so many sorted values has the share `q` of them below it.
inline std::size_t rank(std::size_t count, double q) {
  return std::min(count - 1, static_cast<std::size_t>(static_cast<double>(count) * q));
}

// The value at that place; 0 for an empty list.
template <class T>
double quantile(std::vector<T> values, double q) {
  if (values.empty()) return 0;
  const auto place = values.begin() + static_cast<std::ptrdiff_t>(rank(values.size(), q));
  std::ranges::nth_element(values, place);
  return static_cast<double>(*place);
}

}  // namespace ovr::style
