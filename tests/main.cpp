#include <gtest/gtest.h>
#include <signal.h>

#include "ovr-core/supervisor.h"

int main(int argc, char** argv) {
  if (ovr::is_supervisor(argc, argv)) return ovr::supervise(argc, argv);
  signal(SIGPIPE, SIG_IGN);  // as in the program
  testing::InitGoogleTest(&argc, argv);
  return RUN_ALL_TESTS();
}
