#include "ovr-core/parallel.h"

#include <gtest/gtest.h>

#include <stdexcept>

TEST(Parallel, WhatAThreadThrowsReachesTheCaller) {
  std::atomic<int> sum = 0;
  ovr::in_parallel(100, [&](std::size_t i) { sum += static_cast<int>(i); });
  EXPECT_EQ(sum, 4950);
  EXPECT_THROW(ovr::in_parallel(100,
                                [](std::size_t i) {
                                  if (i % 2) throw std::runtime_error("x");
                                }),
               std::runtime_error);
}
