#pragma once

// A hidden mode of every program that uses `run` or `quick`: a small process between the program
// and a tool that it starts. Whatever the tool leaves behind hangs below the supervisor, which ends
// it: when the tool has ended, when the program asks for it, and when the program is gone.
//
// `main` begins with
//   if (ovr::is_supervisor(argc, argv)) return ovr::supervise(argc, argv);
namespace ovr {

// The name under which the program starts itself, so that no argument leads here.
inline constexpr const char* kSupervisorName = "ovrel-supervise";

bool is_supervisor(int argc, char** argv);

// Takes {name, nice value, tool, arguments…}; standard streams, folder and environment are already
// the tool's own.
int supervise(int argc, char** argv);

// What the two say to each other, one packet each, through a socket with this number. Its end
// means that the other one is gone.
inline constexpr int kControl = 3;

enum class Order : char {
  Stop,  // SIGTERM, and SIGKILL two seconds later
  Kill,  // SIGKILL
};

struct Notice {
  enum Kind { NotStarted, Ended } kind;
  int value;  // an errno, or a wait status
};

}  // namespace ovr
