#include "ovr-media/ffprobe.h"

#include "ovr-core/json.h"
#include "ovr-core/log.h"
#include "ovr-core/numbers.h"
#include "ovr-core/result.h"
#include "ovr-core/text.h"
#include "ovr-media/probe.h"

namespace ovr {
namespace fs = std::filesystem;

Result<Json> ffprobe(const Tools& tools, const fs::path& path, const Args& args) {
  if (!tools.ffprobe) return fail(kNoVideoTools);
  Command command = tools.command(*tools.ffprobe);
  command.args = Args{"-v", "error", "-print_format", "json"} + args + input(path);
  const auto output = run(command, Cancel());
  if (!output) return fail(output.error());
  auto json = output->code == 0 ? parse_json(output->out) : std::nullopt;
  if (!json) {
    note(to_utf8(path.string()) + ": " + output->err);
    return fail(unreadable(path));
  }
  return std::move(*json);
}

namespace probed {

std::optional<double> number(const Json* value) {
  if (!value) return std::nullopt;
  if (value->is_number()) return value->get<double>();
  if (value->is_string()) return read_number(trim(value->get_ref<const std::string&>()));
  return std::nullopt;
}

std::optional<double> rate(const Json* value) {
  if (!value || !value->is_string()) return std::nullopt;
  const std::string_view text = value->get_ref<const std::string&>();
  const auto bar = text.find_first_of(":/");
  const auto above = read_number(trim(text.substr(0, bar)));
  const auto below =
      bar == std::string_view::npos ? 1 : read_number(trim(text.substr(bar + 1))).value_or(0);
  if (!above || *above <= 0 || below <= 0) return std::nullopt;
  return *above / below;
}

std::optional<double> side_rotation(const Json& holder) {
  const Json* list = member(holder, "side_data_list");
  if (!list || !list->is_array()) return std::nullopt;
  for (const auto& entry : *list) {
    if (const auto turn = number(member(entry, "rotation"))) return -*turn;
  }
  return std::nullopt;
}

double stream_rotation(const Json& stream) {
  if (const auto turn = side_rotation(stream)) return *turn;
  const Json* tags = member(stream, "tags");
  return tags ? number(member(*tags, "rotate")).value_or(0) : 0;
}

bool is_cover(const Json& stream) {
  const Json* disposition = member(stream, "disposition");
  const Json* cover = disposition ? member(*disposition, "attached_pic") : nullptr;
  return cover && cover->is_number_integer() && cover->get<std::int64_t>() == 1;
}

}  // namespace probed
}  // namespace ovr
