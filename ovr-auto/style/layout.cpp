#include "ovr-auto/style/layout.h"

// Panels are not looked for yet: every video counts as footage on the whole screen.
namespace ovr::layout {

Layout find(const style::Pics&, std::span<const int>) { return {}; }

std::optional<std::string> Layout::where_change(const style::Pics&, int, int) const { return {}; }

std::optional<std::vector<bool>> Layout::footage_cells(const style::Pics&, int) const { return {}; }

void refine(const Tools&, const std::filesystem::path&, const style::VideoInfo&, Json&,
            const Cancel&) {}

std::optional<std::string> sentence(const Json&) { return {}; }

}  // namespace ovr::layout
