#pragma once
#include <filesystem>
#include <vector>

#include "ovr-auto/style/look.h"
#include "ovr-core/proc.h"
#include "ovr-core/progress.h"
#include "ovr-core/tools.h"

namespace ovr::references {

struct Clip {
  std::filesystem::path file;
  double duration = 0;  // seconds
};

// The grade that brings a film's clips nearest to the colours of some videos; at least one of each.
Result<Json> match_look(const Tools& tools, const std::vector<style::ColourStats>& videos,
                        const std::vector<Clip>& clips, const Report& report, const Cancel& cancel);

}  // namespace ovr::references
