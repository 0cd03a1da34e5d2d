#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "app/jobs/jobs.h"
#include "app/references/store.h"

// Which job works on which reference video. One at a time does: two would write the same files.
namespace ovr::references {

// The job that works on a video or is going to; empty without one.
std::string job_on(const Folder& folder);

// Starts a job that has these videos to itself until it ends, and answers {job: id}. While a copy
// or download is at work on one of them, another one is not started: the answer is the running job.
// An analysis is refused instead.
Result<Json> start_on(const std::vector<Folder>& folders, Jobs& jobs, std::string_view kind,
                      std::string_view project, JobBody body);

// For the body of such a job: works on one of its videos. The work's own stop flag is set when the
// job is stopped, and when only this video is let go; both fail with "Cancelled".
using Work = std::function<Result<Json>(const Cancel&)>;
Result<Json> work_on(const Folder& folder, const Ctx& job, const Work& work);

// Ends what a job does on a video or was going to do, and waits for it. The rest of the job goes
// on.
void let_go(const Folder& folder);

}  // namespace ovr::references
