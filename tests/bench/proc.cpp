// What it costs to take in the lines of a program, and to ask for a job beside many finished ones.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <thread>

#include "app/jobs/jobs.h"
#include "ovr-core/proc.h"
#include "ovr-core/supervisor.h"

namespace {

using namespace ovr;

// The shortest of several tries, in seconds.
template <class Work>
double shortest(int tries, const Work& work) {
  double best = 1e9;
  for (int i = 0; i < tries; ++i) {
    const auto start = std::chrono::steady_clock::now();
    work();
    best = std::min(
        best, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
  }
  return best;
}

long peak_kb() {
  std::ifstream status("/proc/self/status");
  for (std::string line; std::getline(status, line);)
    if (line.starts_with("VmHWM:")) return std::atol(line.c_str() + 6);
  return 0;
}

void lines() {
  const std::string file = std::filesystem::temp_directory_path() / "ovr-bench-lines";
  {
    std::ofstream out(file);
    for (int i = 0; i < 4'000'000; ++i)
      out << "frame=" << 10'000'000 + i << " fps=25 time=00:00:01.000000\n";
  }
  const std::string count = "wc -l <" + file + " >/dev/null",
                    piped = "cat " + file + " | wc -l >/dev/null";
  const double wc = shortest(5, [&] { (void)!std::system(count.c_str()); });
  const double through_pipe = shortest(5, [&] { (void)!std::system(piped.c_str()); });
  const long before = peak_kb();
  std::size_t seen = 0;
  const double ours = shortest(5, [&] {
    run(Command{"cat"}.arg(file), {}, [&](Stream, std::string_view line) { seen += line.size(); });
  });
  std::printf(
      "200 MB of lines: run %.3f s, wc -l %.3f s (%.1f times), through a pipe %.3f s (%.1f times); "
      "%ld MB more memory\n",
      ours, wc, ours / wc, through_pipe, ours / through_pipe, (peak_kb() - before) / 1024);
  std::filesystem::remove(file);
}

double ask_beside(int count) {
  Jobs jobs;
  std::string id;
  for (int i = 0; i < count; ++i) {
    id = (*jobs.start("import", "",
                      [](const Ctx&) { return Json(std::string(1 << 20, 'x')); }))["job"];
    while (jobs.running() > 8) std::this_thread::yield();
  }
  while (jobs.running() > 0) std::this_thread::yield();
  const std::string small = (*jobs.start("import", "", [](const Ctx&) { return Json(1); }))["job"];
  while (jobs.running() > 0) std::this_thread::yield();
  return shortest(20,
                  [&] {
                    for (int i = 0; i < 1000; ++i) (void)jobs.get(small);
                  }) /
         1000;
}

}  // namespace

int main(int argc, char** argv) {
  if (is_supervisor(argc, argv)) return supervise(argc, argv);
  const double start = shortest(50, [] { quick(Command{"true"}); });
  std::printf("quick: %.2f ms\n", start * 1e3);
  lines();
  const double one = ask_beside(1), many = ask_beside(1000);
  std::printf(
      "jobs.get: %.2f us beside one, %.2f us beside 1,000 finished jobs of 1 MB (%.2f times)\n",
      one * 1e6, many * 1e6, many / one);
}
