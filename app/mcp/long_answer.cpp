#include "app/mcp/long_answer.h"

#include <algorithm>
#include <charconv>
#include <mutex>
#include <optional>
#include <string_view>

#include "ovr-core/files.h"
#include "ovr-core/log.h"
#include "ovr-core/text.h"

namespace ovr::mcp {
namespace fs = std::filesystem;
namespace {

std::mutex guard;
std::optional<WorkDir> folder;

// Writes the whole answer; answers its file, or nothing.
std::optional<fs::path> keep(const ToolOut& answer, std::string_view tool) {
  std::lock_guard lock(guard);
  if (!folder) {
    auto made = WorkDir::make("answers", "A long answer could not be written.");
    if (!made) return std::nullopt;
    folder.emplace(std::move(*made));
  }
  const fs::path file = folder->path() / (std::string(tool) + ".json");
  const Json whole = {{"message", answer.text}, {"result", answer.json}};
  const auto error = replace_file(file, file.string() + ".part", to_text(whole, 1));
  if (!error) return file;
  log("mcp: a long answer could not be written: " + error.message());
  return std::nullopt;
}

struct Part {
  Json* value = nullptr;
  std::size_t size = 0;
};

// The longest list or text in a value; of lists in lists the innermost that is most of them.
Part longest(Json& value) {
  const std::size_t size = to_text(value).size();
  Part best;
  if (value.is_structured()) {
    for (auto& part : value) {
      if (const Part found = longest(part); found.size > best.size) best = found;
    }
  }
  const bool can_be_cut = (value.is_array() && value.size() > 1) || value.is_string();
  return can_be_cut && 2 * best.size < size ? Part{&value, size} : best;
}

constexpr std::string_view kMore = "… {} more";

// How many entries the end of a shortened list says are missing; 0 for a whole list.
std::size_t missing_from(const Json& list) {
  const auto* end = list.back().get_ptr<const std::string*>();
  const std::string_view mark = kMore.substr(0, kMore.find('{'));
  std::size_t missing = 0;
  if (end && end->starts_with(mark)) {
    std::from_chars(end->data() + mark.size(), end->data() + end->size(), missing);
  }
  return missing;
}

// Halves the longest lists and texts until all of it fits. Each says at its end that it is not
// whole, so that nobody takes it for that, or writes it back as such.
void cut(Json& json, std::size_t most) {
  while (to_text(json).size() > most) {
    const Part part = longest(json);
    if (!part.value || part.size < 200) break;
    if (part.value->is_string()) {
      const auto& text = part.value->get_ref<const std::string&>();
      *part.value = cut_bytes(text, text.size() / 2) + "…";
      continue;
    }
    Json& list = *part.value;
    std::size_t missing = missing_from(list);
    if (missing > 0) list.erase(list.size() - 1);
    const std::size_t kept = list.size() / 2;
    missing += list.size() - kept;
    list.erase(list.begin() + static_cast<std::ptrdiff_t>(kept), list.end());
    list.push_back(fill_in(kMore, missing));
  }
}

// The member that says the same as the text; it is told once.
std::string twin_of(const ToolOut& answer) {
  if (!answer.json.is_object()) return "";
  for (const auto& [name, part] : answer.json.items()) {
    if (part == answer.text) return name;
  }
  return "";
}

}  // namespace

void shorten(ToolOut& answer, std::string_view tool) {
  const std::string twin = twin_of(answer);
  Json rest = answer.json;
  if (!twin.empty()) rest.erase(twin);
  if (answer.text.size() + to_text(rest).size() <= kMostAnswer) return;

  const auto file = keep(answer, tool);
  // The text is what is read first, so the data give way.
  const std::size_t told = std::min(answer.text.size(), kMostAnswer * 4 / 5);
  cut(rest, kMostAnswer - told);
  if (answer.text.size() > told) answer.text = cut_bytes(answer.text, told) + "…";
  answer.text +=
      "\nThis answer is shortened: a list that ends with \"… 9 more\" lacks 9 entries, and a text "
      "that ends with \"…\" its rest.";
  answer.text += file ? " The whole answer lies in " + file->string() + "." : "";
  if (!twin.empty()) rest[twin] = answer.text;
  answer.json = std::move(rest);
}

void forget_long_answers() {
  std::lock_guard lock(guard);
  folder.reset();
}

}  // namespace ovr::mcp
