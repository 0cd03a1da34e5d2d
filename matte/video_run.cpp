/*
 * Turns the chosen stretch of a video into a video of mattes. matte_video reads frames on the
 * calling thread and puts them into a Line, whose worker threads find the people in every eighth
 * frame, make a mask for each frame, calm the masks in frame order and refine them into mattes.
 * The mattes come back oldest first through take, are resized, pass the Smoother and reach the
 * writer. The workers' queues change under one mutex, which is released while nets and edges are
 * computed.
 */
#include <sys/stat.h>

#include <algorithm>
#include <condition_variable>
#include <cstdio>
#include <deque>
#include <map>
#include <mutex>
#include <thread>
#include <utility>

#include "matte/edges.h"
#include "matte/fail.h"
#include "matte/median.h"
#include "matte/reader.h"
#include "matte/run.h"
#include "matte/size.h"
#include "matte/writer.h"

namespace matte {
namespace {

constexpr std::size_t kLook = 8;  // frames after which people are looked for again

// Frames of a video on their way to mattes. Several are worked on at once; they come out in the
// order in which they went in.
class Line {
 public:
  // The workers use the segmenter by reference, so it must outlive the line. With no worker at
  // all, take would wait for ever.
  Line(const Segmenter& segmenter, std::size_t workers) {
    for (std::size_t i = 0; i < workers; ++i) {
      threads_.emplace_back([this, &segmenter] { work(segmenter); });
    }
  }
  // Workers stop after their current step, and frames not yet taken are dropped.
  ~Line() {
    {
      const std::lock_guard lock(mutex_);
      ended_ = true;
    }
    changed_.notify_all();
  }

  struct Done {
    std::int64_t time = 0;
    Plane matte;
  };

  void put(std::int64_t time, Picture picture) {
    const std::lock_guard lock(mutex_);
    auto job = std::make_shared<Job>(time, std::move(picture), count_++);
    // Frames 0, 8, 16 and so on start a look; frames 8 to 15 share the one of frame 8.
    if (job->number % kLook == 0) {
      // Where the people are is asked first, so that nobody has to wait for it.
      auto look = std::make_shared<Look>(job);
      if (look_) look_->next = look;
      look->before = std::exchange(look_, look);
      searches_.push_back(look);
    }
    job->look = look_;
    jobs_.push_back(std::move(job));
    changed_.notify_all();
  }

  // No more frames follow.
  void end() {
    const std::lock_guard lock(mutex_);
    // Frames after the latest look have no later scene to move towards, so is_last lets them begin
    // with that look alone. Without it can_begin stays false for them and take waits for ever.
    if (look_) look_->is_last = true;
    changed_.notify_all();
  }

  std::size_t size() const { return jobs_.size(); }  // the caller's thread alone adds and takes

  // Waits for the oldest frame.
  Done take() {
    // There must be a frame in the line. A failure in any worker ends the wait and is thrown here,
    // on the caller's thread, even if the oldest frame is ready.
    std::unique_lock lock(mutex_);
    changed_.wait(lock, [&] { return jobs_.front()->ready || failure_; });
    if (failure_) std::rethrow_exception(failure_);
    Done done{jobs_.front()->time, std::move(jobs_.front()->matte)};
    jobs_.pop_front();
    // begun_ is an index into jobs_, which just lost its front: the job that was at 5 is now at 4.
    --begun_;
    return done;
  }

 private:
  struct Job;
  struct Look {  // for people, in the first of several frames
    explicit Look(std::shared_ptr<Job> frame) : first(std::move(frame)) {}
    std::shared_ptr<Job> first;
    std::shared_ptr<Look> before, next;
    Scene scene;
    // A look is seen once its own scene is in, and known once follow has joined that scene to the
    // earlier ones; after that it no longer changes.
    bool seen = false, known = false, is_last = false;
  };
  struct Job {
    Job(std::int64_t at, Picture frame, std::size_t of_all)
        : time(at), picture(std::move(frame)), number(of_all) {}
    std::int64_t time;
    Picture picture;
    std::size_t number;
    std::shared_ptr<Look> look;
    std::shared_ptr<const Mask> mask;
    Plane matte;
    bool ready = false;
  };

  void work(const Segmenter& segmenter) {
    try {
      Segmenter::Worker worker(segmenter);
      std::unique_lock lock(mutex_);
      for (;;) {
        changed_.wait(
            lock, [&] { return ended_ || !calmed_.empty() || !searches_.empty() || can_begin(); });
        if (ended_) return;
        if (!calmed_.empty()) {
          const auto job = calmed_.front();
          calmed_.pop_front();
          lock.unlock();
          Plane matte = refine(*job->mask, job->picture);
          // Nobody else reads the picture any more: a look at it had to be known before the mask
          // could begin.
          job->picture = {};
          lock.lock();
          job->mask.reset();
          job->matte = std::move(matte);
          job->ready = true;
        } else if (!searches_.empty()) {
          const auto look = searches_.front();
          searches_.pop_front();
          lock.unlock();
          Scene scene = worker.look(look->first->picture, look->first->number / kLook);
          lock.lock();
          look->scene = std::move(scene);
          look->seen = true;
          // Job and look point at each other; dropping this link now, and the other once the mask
          // is made, lets both be freed.
          look->first.reset();
          // Looks may end out of order. If look 2 ends before look 1, it stays unknown until look
          // 1 arrives, and then this loop joins both.
          for (auto at = look; at && at->seen; at = at->next) join(*at);
        } else {
          const auto job = jobs_[begun_++];
          const Look& look = *job->look;
          // Frame 11 lies 3 of 8 frames past the look at frame 8, so its share is 0.375 towards
          // the look at frame 16.
          const float share = static_cast<float>(job->number % kLook) / kLook;
          const Scene scene = look.next ? between(look.scene, look.next->scene, share) : look.scene;
          lock.unlock();
          auto mask = std::make_shared<Mask>(worker.mask(job->picture, scene));
          lock.lock();
          job->look.reset();
          masks_[job->number] = {job, std::move(mask)};
          calm_in_order();
        }
        changed_.notify_all();
      }
    } catch (...) {
      // Unwinding has already released the lock of the try block, so the mutex can be taken again.
      // Only the first failure is kept.
      const std::lock_guard lock(mutex_);
      if (!failure_) failure_ = std::current_exception();
      changed_.notify_all();
    }
  }

  // A mask follows on the one before it, so they take turns here; it is quickly done.
  void calm_in_order() {
    // Needs the mutex. Masks wait under their frame number: with 4 and 5 there and calm_ at 3,
    // nothing moves; when 3 comes, all three pass.
    for (auto next = masks_.find(calm_); next != masks_.end(); next = masks_.find(++calm_)) {
      auto& [job, mask] = next->second;
      if (last_mask_) calm(*last_mask_, *mask);
      // From here the mask is const, so refine can read it without the lock while the next mask is
      // calmed against it.
      last_mask_ = job->mask = std::move(mask);
      calmed_.push_back(std::move(job));
      masks_.erase(next);
    }
  }

  // Each look follows on the one before it, once that is known.
  static void join(Look& look) {
    if (look.known || (look.before && !look.before->known)) return;
    look.scene = follow(look.before ? look.before->scene : Scene(), look.scene);
    // Also breaks the ring of before and next, which would keep both looks alive.
    look.before.reset();
    look.known = true;
  }

  bool can_begin() const {
    if (begun_ >= jobs_.size()) return false;
    const Look& look = *jobs_[begun_]->look;
    return look.known && (look.next ? look.next->known : look.is_last);
  }

  std::mutex mutex_;
  // Workers and take wait on this for different things, hence notify_all.
  std::condition_variable changed_;
  std::deque<std::shared_ptr<Job>> jobs_;
  std::deque<std::shared_ptr<Look>> searches_;
  std::map<std::size_t, std::pair<std::shared_ptr<Job>, std::shared_ptr<Mask>>> masks_;
  std::deque<std::shared_ptr<Job>> calmed_;  // whose edges are to be worked out
  std::shared_ptr<const Mask> last_mask_;
  std::size_t calm_ = 0;        // the number of the next mask to be calmed
  std::shared_ptr<Look> look_;  // the latest
  std::size_t begun_ = 0;       // of the jobs in the line
  std::size_t count_ = 0;
  std::exception_ptr failure_;
  bool ended_ = false;
  std::vector<std::jthread> threads_;  // last, so that they end first
};

// Writes mattes, each as the middle one of itself and its neighbours: a spot that is there in one
// frame only goes.
class Smoother {
 public:
  Smoother(MovieWriter& writer, bool smooth) : writer_(writer), smooth_(smooth) {}

  // When smoothing, frames A, B, C give A unchanged, then the median of all three at B's time, and
  // C unchanged from finish.
  void write(Line::Done frame) {
    if (!smooth_) {
      writer_.write(frame.matte, frame.time);
      return;
    }
    window_.push_back(std::move(frame));
    if (window_.size() == 2 && !begun_) {
      writer_.write(window_[0].matte, window_[0].time);
      begun_ = true;
    }
    if (window_.size() < 3) return;
    const auto& [a, b, c] = std::tie(window_[0].matte, window_[1].matte, window_[2].matte);
    Plane middle(b.width, b.height);
    // Works value by value, so the three mattes must be of one size; 0, 1, 0 gives 0.
    median3(a.values.data(), b.values.data(), c.values.data(), middle.values.data(),
            middle.values.size());
    writer_.write(middle, window_[1].time);
    window_.pop_front();
  }

  void finish() {
    if (!window_.empty()) writer_.write(window_.back().matte, window_.back().time);
  }

 private:
  MovieWriter& writer_;
  bool smooth_, begun_ = false;
  std::deque<Line::Done> window_;
};

// The file that is written, which goes again unless it is kept.
class Output {
 public:
  explicit Output(const std::filesystem::path& file) : file_(file) { remove(); }
  ~Output() {
    if (!kept_) remove();
  }
  void keep() { kept_ = true; }

 private:
  void remove() const {
    std::error_code ignored;
    std::filesystem::remove(file_, ignored);
  }
  const std::filesystem::path& file_;
  bool kept_ = false;
};

}  // namespace

void matte_video(const Settings& settings) {
  constexpr double kHair = 1e-9;  // seconds
  Reader reader(settings.in, "This video could not be read.");
  const double length = reader.duration();
  if (length > 0 && length <= settings.from) {
    throw Fail("The part of the video to use starts after its end.");
  }
  const auto [width, height] = even_size(settings.longest, reader.width(), reader.height());
  // The nets see a copy of their own size: for 1920x1080 and a longest of 640, they get 960x540
  // while the output is 640x360.
  const auto [seen_width, seen_height] =
      even_size(std::clamp(settings.longest, 960, 1280), reader.width(), reader.height());
  const double scale = reader.timescale();
  // Frames up to a second past the stated length still count, but progress ignores that second:
  // length 10, from 4 and to 20 give end 11 and span 6.
  const double end = length > 0 ? std::min(length + 1, settings.to) : settings.to;
  const double span = std::max(0.001, (length > 0 ? std::min(length, end) : end) - settings.from);

  const Segmenter segmenter(settings.nets, Segmenter::Quality::Balanced);
  // Declared before the writer, so that on a throw the writer is destroyed first and the file
  // removed afterwards.
  Output output(settings.out);
  MovieWriter writer(settings.out, width, height, reader.timescale(), reader.frame_rate());
  Smoother smoother(writer, settings.smooth);
  const std::size_t workers = std::max(1u, std::thread::hardware_concurrency());
  Line line(segmenter, workers);

  std::int64_t first = 0, last = 0, written = 0;
  std::size_t count = 0, finished = 0;
  double printed = -1;
  const auto write_oldest = [&] {
    Line::Done done = line.take();
    written = done.time;
    ++finished;
    const double at = static_cast<double>(done.time) / scale;
    // Output times start at 0 with the first frame used; written keeps the input's time for the
    // closing report.
    done.time -= first;
    done.matte = resized(done.matte, width, height);
    smoother.write(std::move(done));
    const double fraction = std::clamp((at - settings.from) / span, 0.0, 0.99);
    if (fraction - printed >= 0.01) {
      std::printf("progress %.3f\n", fraction);
      printed = fraction;
    }
  };
  const auto finish = [&] {
    smoother.finish();
    writer.finish();
    output.keep();
    std::printf("done frames=%zu first=%lld/%d last=%lld/%d width=%d height=%d\n", finished,
                static_cast<long long>(first), reader.timescale(), static_cast<long long>(written),
                reader.timescale(), width, height);
  };
  const auto stop_when_asked = [&] {
    if (!stopped) return;
    // Frames still in the line are left out; what was already taken is finished and kept.
    if (settings.keep && finished > 0) finish();
    throw Stopped();
  };
  reader.seek(settings.from);
  while (auto frame = reader.next()) {
    stop_when_asked();
    const double at = static_cast<double>(frame->time) / scale;
    // Times must rise strictly, so a frame that is not later than the last one used is skipped.
    if (at < settings.from - kHair || (count > 0 && frame->time <= last)) continue;
    if (at >= end - kHair) break;
    if (count++ == 0) first = frame->time;
    last = frame->time;
    line.put(frame->time, reader.picture(*frame->frame, seen_width, seen_height));
    // A few more than are worked on, so that nobody waits.
    if (line.size() >= workers + 2 * kLook) write_oldest();
  }
  if (reader.broken()) throw Fail("This video could not be read to the end.");
  if (count == 0) throw Fail("This part of the video has no pictures.");
  line.end();
  while (line.size() > 0) {
    stop_when_asked();
    write_oldest();
  }
  std::puts("progress 1");
  finish();
}

}  // namespace matte
