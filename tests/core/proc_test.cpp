#include "ovr-core/proc.h"

#include <gmock/gmock.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

#include "ovr-core/files.h"
#include "ovr-core/log.h"
#include "tests/core/processes.h"
#include "tests/support/error_of.h"

namespace ovr {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAreArray;

Command sh(const std::string& script) { return Command{"sh"}.add({"-c", script}); }

std::chrono::milliseconds since(std::chrono::steady_clock::time_point start) {
  return std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now() -
                                                               start);
}

TEST(Run, AFullDiskIsToldWhicheverProgramMetIt) {
  EXPECT_EQ(run(Command{"sh"}.add({"-c", "head -c 1 /dev/zero > /dev/full"}), Cancel()).error(),
            kDiskFull);
}

TEST(Run, CutsLines) {
  struct Case {
    const char* why;
    const char* script;
    std::vector<std::string> lines;
  };
  const Case cases[] = {
      {"line ends of every kind, and no empty lines", R"(printf 'a\r\n\nb')", {"a", "b"}},
      {"progress with carriage returns",
       R"(printf '1%%\r'; sleep 0.05; printf '2%%\r')",
       {"1%", "2%"}},
      {"a line that comes in pieces",
       R"(printf 'on'; sleep 0.05; printf 'e\ntwo\n')",
       {"one", "two"}},
      {"bytes that are not UTF-8", R"(printf 'x\377y\n\303\251\n')", {"x\uFFFDy", "é"}},
  };
  for (const Case& one : cases) {
    std::vector<std::string> lines;
    std::string joined;
    const auto output =
        run(sh(one.script), {}, [&](Stream, std::string_view line) { lines.emplace_back(line); });
    ASSERT_TRUE(output) << one.why;
    for (const std::string& line : one.lines) joined += line + "\n";
    EXPECT_THAT(lines, ElementsAreArray(one.lines)) << one.why;
    EXPECT_EQ(output->out, joined) << one.why;
  }
}

TEST(Run, KeepsTheLastPartOfTheErrors) {
  auto output = run(sh("head -c 10000 /dev/zero | tr '\\0' x >&2"), {});
  ASSERT_TRUE(output);
  EXPECT_EQ(output->err, std::string(4095, 'x') + "\n");
  // 3,000 characters of three bytes: the cut falls inside one and moves on to the next.
  output = run(sh("head -c 3000 /dev/zero | sed 's/\\x0/€/g' >&2"), {});
  ASSERT_TRUE(output);
  EXPECT_EQ(output->err.size(), 3 * 1365 + 1);
  EXPECT_TRUE(output->err.starts_with("€"));
}

TEST(Run, KeepsABoundedCopyButHandsOnEverything) {
  constexpr std::size_t cap = 16 << 20;
  for (const char* script : {"yes 123456789 | head -c 40000000", "head -c 40000000 /dev/zero"}) {
    std::size_t seen = 0, longest = 0;
    const auto output = run(sh(script), {}, [&](Stream, std::string_view line) {
      seen += line.size();
      longest = std::max(longest, line.size());
    });
    ASSERT_TRUE(output);
    EXPECT_GE(seen, 36'000'000u) << script;
    EXPECT_LE(longest, cap + (1 << 20)) << script;
    EXPECT_GE(output->out.size(), cap) << script;
    EXPECT_LE(output->out.size(), 2 * cap + (1 << 20)) << script;
  }
}

TEST(Run, TellsHowTheProgramEnded) {
  EXPECT_EQ(run(sh("exit 7"), {})->code, 7);
  EXPECT_EQ(run(sh("kill -9 $$"), {})->code, -1);
}

TEST(Run, TellsThatAProgramIsMissing) {
  const auto output = run(Command{"/nowhere/tool"}, {});
  ASSERT_FALSE(output);
  EXPECT_EQ(output.error(),
            "A part of Ovrel could not start. Go to Home and check for missing resources.");
  EXPECT_THAT(read_file(log_file()).text.value_or(""),
              testing::HasSubstr("(/nowhere/tool: No such file or directory)"));
  EXPECT_FALSE(run(Command{"true", {}, "/nowhere"}, {}));
}

TEST(Run, StartsTheProgramAsTheCommandSays) {
  setenv("OVR_TEST_KEPT", "kept", 1);
  setenv("OVR_TEST_OTHER", "old", 1);
  const int leaked = dup(0);  // without close-on-exec
  Command command = sh("pwd; nice; echo $OVR_TEST_KEPT $OVR_TEST_OTHER; ls /proc/$$/fd");
  command.folder = "/usr";
  command.env = {{"OVR_TEST_OTHER", "new"}};
  command.nice = 5;
  const auto output = run(command, {});
  close(leaked);
  ASSERT_TRUE(output);
  // The tests themselves may run with less right to the processor already.
  const int nice = std::min(19, getpriority(PRIO_PROCESS, 0) + 5);
  EXPECT_EQ(output->out, "/usr\n" + std::to_string(nice) + "\nkept new\n0\n1\n2\n");
}

TEST(Run, EndsWhatTheProgramLeavesBehind) {
  for (const std::string start : {"", "setsid ", "trap '' TERM; setsid "}) {
    const std::string sleep = unique_sleep();
    const auto begin = std::chrono::steady_clock::now();
    const auto output = run(sh(start + sleep + " & echo done"), {});
    ASSERT_TRUE(output) << start;
    EXPECT_EQ(output->out, "done\n") << start;
    EXPECT_EQ(output->code, 0) << start;
    EXPECT_LT(since(begin), kPatience) << start;
    EXPECT_FALSE(runs(sleep)) << start;
  }
}

TEST(Run, LeavesTheProgramsOfOthersAlone) {
  const std::string sleep = unique_sleep();
  const Cancel cancel;
  std::thread other([&] { run(sh(sleep + "; true"), cancel); });
  EXPECT_TRUE(soon([&] { return runs(sleep); }));
  run(sh("sleep 0.01 & exit"), {});
  EXPECT_TRUE(runs(sleep));
  cancel.cancel();
  other.join();
  EXPECT_FALSE(runs(sleep));
}

TEST(Run, StopsAProgramThatClosedItsOutputs) {
  const std::string sleep = unique_sleep();
  const Cancel cancel;
  std::thread stopper([&] {
    EXPECT_TRUE(soon([&] { return runs(sleep); }));
    cancel.cancel();
  });
  const auto output = run(sh("exec >&- 2>&-; " + sleep + "; true"), cancel);
  stopper.join();
  ASSERT_FALSE(output);
  EXPECT_EQ(output.error(), "Cancelled");
  EXPECT_FALSE(runs(sleep));
}

TEST(Run, EndsAProgramAtItsLimit) {
  const std::string sleep = unique_sleep();
  Command command = sh("echo begun; " + sleep + "; true");
  command.limit = 0.3;
  EXPECT_EQ(error_of(run(command, {})), kTooLong);
  EXPECT_EQ(quick(command), std::nullopt);
  EXPECT_FALSE(runs(sleep));
  command = sh("echo done");
  command.limit = 60;
  EXPECT_EQ(run(command, {})->out, "done\n");
}

TEST(Run, EndsTheProgramWhenTheCallerThrows) {
  const std::string sleep = unique_sleep();
  EXPECT_THROW(run(sh("echo a; " + sleep + "; true"), {},
                   [](Stream, std::string_view) { throw std::runtime_error("no"); }),
               std::runtime_error);
  EXPECT_FALSE(runs(sleep));
}

TEST(Run, LeavesNoZombie) {
  run(sh("true"), {});
  quick(Command{"/nowhere/tool"});
  EXPECT_EQ(waitpid(-1, nullptr, WNOHANG), -1) << "a child is still to be waited for";
}

TEST(Quick, AnswersOnlyForSuccess) {
  EXPECT_EQ(quick(sh("echo ' v1 '; echo 2; echo no >&2")), "v1 \n2");
  EXPECT_EQ(quick(sh("echo answer; exit 1")), std::nullopt);
  EXPECT_EQ(quick(Command{"/nowhere/tool"}), std::nullopt);
}

// Programs end with this one, also when nothing could be done before.
TEST(Programs, EndWithTheirProgram) {
  const std::string sleep = unique_sleep();
  const pid_t self = fork();
  if (self == 0) {
    run(sh("trap '' TERM; setsid " + sleep + " & " + sleep + "; true"), {});
    _exit(0);
  }
  EXPECT_TRUE(soon([&] { return runs(sleep); }));
  kill(self, SIGKILL);
  waitpid(self, nullptr, 0);
  EXPECT_TRUE(soon([&] { return !runs(sleep); }));
}

TEST(Programs, EndBeforeAnEarlyExit) {
  const std::string sleep = unique_sleep();
  const pid_t self = fork();
  if (self == 0) {
    std::thread([&] {
      run(sh("trap '' TERM; " + sleep + "; true"), {});
      run(sh(sleep), {});  // work that goes on regardless
      pause();
    }).detach();
    soon([&] { return runs(sleep); });
    end_programs();
    _exit(0);
  }
  int status = -1;
  waitpid(self, &status, 0);
  EXPECT_FALSE(runs(sleep));
  EXPECT_EQ(status, 0);
}

}  // namespace
}  // namespace ovr
