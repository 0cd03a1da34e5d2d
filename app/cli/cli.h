#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace ovr::cli {

// The words that make the program a command line instead of the editor.
bool is_command(std::string_view word);

// Runs one command; the answer is the program's exit code.
int main(const std::vector<std::string>& args);

}  // namespace ovr::cli
