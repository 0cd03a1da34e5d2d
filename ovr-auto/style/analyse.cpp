#include "ovr-auto/style/analyse.h"

namespace ovr::style {

Result<Json> analyse(const Tools&, const std::filesystem::path&, const VideoInfo&,
                     const std::string&, const std::string&, const Report&, const Cancel&) {
  return fail(not_yet("Analyses of videos are"));
}

}  // namespace ovr::style
