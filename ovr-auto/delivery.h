#pragma once
#include "ovr-auto/film_facts.h"

// Whether a finished film will play well once it is uploaded.
namespace ovr::checks {

// The facts, the findings [{level: ok | note | fix, text}] and the gravest level as `verdict`.
Json delivery_json(const Facts& facts);

}  // namespace ovr::checks
