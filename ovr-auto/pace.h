#pragma once
#include "ovr-auto/film_facts.h"

// How a finished film moves over time, in numbers and in a few sentences of advice.
namespace ovr::checks {

Json pace(const Changes& changes, double duration);

}  // namespace ovr::checks
