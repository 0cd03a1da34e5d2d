#pragma once
#include <filesystem>
#include <string_view>
#include <vector>

#include "ovr-core/proc.h"
#include "ovr-core/progress.h"
#include "ovr-core/tools.h"
#include "ovr-core/types.h"

namespace ovr::captions {

// The sentence when the files of the work cannot be written.
inline constexpr const char* kNotSaved = "Could not save the captions work files.";

struct Speech {
  std::vector<Word> words;
  std::vector<Span> sound;  // where something is heard: recognisers put some words beside it
};

// What is said in a file, heard by whisper-cli, or by the renderer's recogniser when that or its
// model is missing. `work` is a folder for this run alone; its files stay.
Result<Speech> transcribe(const Tools& tools, const Media& media, const std::filesystem::path& work,
                          std::string_view language, const Report& report, const Cancel& cancel);

}  // namespace ovr::captions
