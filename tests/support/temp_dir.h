/*
 * Gives a test its own new folder under the system's temporary directory, lets it write files
 * there, and deletes the folder with its content when the object goes out of scope.
 */
#pragma once
#include <stdlib.h>

#include <filesystem>
#include <fstream>
#include <string>
#include <string_view>

// A folder that is gone after the test.
struct TempDir {
  std::filesystem::path path;

  TempDir() {
    std::string name = (std::filesystem::temp_directory_path() / "ovrel-test-XXXXXX").string();
    // mkdtemp puts the real name over the X's in place, so the buffer must be writable.
    path = ::mkdtemp(name.data());
  }
  // A copy would delete the same folder while the other still uses it.
  TempDir(const TempDir&) = delete;
  ~TempDir() { std::filesystem::remove_all(path); }

  std::filesystem::path write(const std::string& name, std::string_view text) const {
    const auto file = path / name;
    // Folders in the name, as in "p-1/luts/neg.cube", are made first, since ofstream makes none.
    std::filesystem::create_directories(file.parent_path());
    std::ofstream(file, std::ios::binary) << text;
    return file;
  }
};
