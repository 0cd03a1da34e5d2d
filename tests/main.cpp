#include <gtest/gtest.h>
#include <signal.h>

#include <cstdlib>
#include <filesystem>

#include "ovr-core/log.h"
#include "ovr-core/supervisor.h"

int main(int argc, char** argv) {
  if (ovr::is_supervisor(argc, argv)) return ovr::supervise(argc, argv);
  testing::InitGoogleTest(&argc, argv);

  // No test touches the person's own projects, settings and log.
  std::string home = (std::filesystem::temp_directory_path() / "ovr-tests-XXXXXX").string();
  if (!mkdtemp(home.data())) return 2;
  setenv("HOME", home.c_str(), 1);
  ovr::QUIET = true;
  ovr::init_log();
  signal(SIGPIPE, SIG_IGN);  // as in the program

  const int code = RUN_ALL_TESTS();
  std::filesystem::remove_all(home);
  return code;
}
