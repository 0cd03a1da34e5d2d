#pragma once
#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "ovr-core/proc.h"
#include "ovr-core/result.h"

namespace ovr {

// The one way a file is made from other files: previews, copies, stills, reversed parts. It waits
// while another job makes the same target, writes to a name of its own, checks what was written
// and renames it: a target that exists is whole.
struct MakeFile {
  std::filesystem::path target;

  // Tried in order. Each writes the given temporary file (same folder, same extension) and answers
  // whether it worked; an error, such as a stop, ends the whole making.
  std::vector<std::function<Result<bool>(const std::filesystem::path& temporary)>> attempts;

  std::string failed;     // the sentence when no attempt worked
  std::string not_saved;  // the sentence when the result could not be put in place

  std::vector<std::filesystem::path> made_from = {};  // a target older than these is made anew
  // Whether an existing target counts as done, for rules of another kind.
  std::function<bool(const std::filesystem::path& target)> is_fresh = {};
  // A test of the written file beyond "not empty".
  std::function<bool(const std::filesystem::path& temporary)> is_whole = {};
  // What went wrong in the last attempt, for the log.
  std::function<std::string()> detail = {};
};

Result<void> make_file(const MakeFile& make, const Cancel& cancel);

// A name for unfinished work beside `target`; it begins with a dot, names this process, and keeps
// the extension, by which ffmpeg chooses the format.
std::filesystem::path temporary_for(const std::filesystem::path& target);

// Whether the process with the id at the start of a text runs; true for a text without one.
bool process_lives(std::string_view digits);

// Whether a file or folder is unfinished work of a process that is gone.
bool is_leftover(const std::filesystem::path& path);

// Removes such files and folders below a folder.
void remove_leftovers(const std::filesystem::path& folder);

// Whether a file exists and is not older than what it was made from; a source that is gone does not
// make it stale. What `make_file` made counts as fresh also when a camera's clock was ahead.
bool is_fresh(const std::filesystem::path& made, const std::vector<std::filesystem::path>& sources);
bool is_fresh(const std::filesystem::path& made, const std::filesystem::path& source);

bool exists_nonempty(const std::filesystem::path& path);

}  // namespace ovr
