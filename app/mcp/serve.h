#pragma once

namespace ovr::mcp {

// Serves an assistant over this process's standard input and output until the input ends or a
// signal comes. The caller then ends the process without destructors: calls may still be alive.
void serve();

}  // namespace ovr::mcp
