#include <cstdio>

#include "matte/edges.h"
#include "matte/fail.h"
#include "matte/reader.h"
#include "matte/run.h"
#include "matte/size.h"
#include "matte/writer.h"

namespace matte {

void matte_picture(const Settings& settings) {
  constexpr int kMostSeen = 2048, kMostUpright = 4096;
  Reader reader(settings.in, "This picture could not be read.");
  const auto frame = reader.next();
  if (!frame) throw Fail("This picture could not be read.");
  const int width = reader.width(), height = reader.height();
  const auto [seen_width, seen_height] = even_size(kMostSeen, width, height);
  const Picture seen = reader.picture(*frame->frame, seen_width, seen_height);
  std::puts("progress 0.2");

  const Segmenter segmenter(
      settings.nets, settings.balanced ? Segmenter::Quality::Balanced : Segmenter::Quality::Best);
  Segmenter::Worker worker(segmenter);
  const Plane matte = refine(worker.mask(seen, follow({}, worker.look(seen))), seen);
  if (stopped) throw Stopped();
  std::puts("progress 0.8");
  const auto [w, h] = even_size(settings.longest, width, height);
  if (!write_grey(settings.out, resized(matte, w, h))) throw Fail("The matte could not be saved.");
  if (settings.upright) {
    const auto [wide, high] = even_size(kMostUpright, width, height);
    if (!write_colours(*settings.upright, reader.with_alpha(*frame->frame, wide, high), wide,
                       high)) {
      throw Fail("The picture could not be saved.");
    }
  }
  std::puts("progress 1");
  std::printf("done frames=1 first=0/1 last=0/1 width=%d height=%d\n", w, h);
}

}  // namespace matte
