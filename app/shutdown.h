#pragma once

namespace ovr {

class App;

// The closing steps of every mode that serves: run.json goes, the jobs end, the log gets its last
// line. Free of the window's libraries.
void shutdown(App& app);

}  // namespace ovr
