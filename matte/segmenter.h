#pragma once
#include <filesystem>
#include <memory>
#include <vector>

#include "matte/net.h"
#include "matte/picture.h"

namespace matte {

// A part of a picture, in its pixels; it may reach beyond the edges.
struct Area {
  float left = 0, top = 0, width = 0, height = 0;
};

struct Point {
  float x = 0, y = 0;
};

// Where a person is: what the nets for the body and for the outline look at, and the neck, which
// tells people apart who stand close together.
struct Person {
  Area body, outline;
  Point neck;
  float size = 0;  // of the square round the whole body
  int lost = 0;    // looks in a row that did not find the person
};
using Scene = std::vector<Person>;

// In a video it is enough to look now and then: what was seen now follows on what was seen before,
// and between the two everybody moves evenly. Who is lost in one look stays for the next ones. Nets
// judge things anew when their view jumps.
Scene follow(const Scene& before, const Scene& now);
Scene between(const Scene& before, const Scene& after, float share);

// Where people are said to be, on a small copy of the picture, before its edges are worked out.
struct Mask {
  std::vector<float> values;  // from 0 to 1
  Picture picture;
};

// Where nothing moves from one frame to the next, a mask follows the one before only slowly: nets
// change their minds about things that people hold.
void calm(const Mask& before, Mask& now);

// Finds people in pictures. One net tells where they are, a second one knows people from things, a
// third one knows their outlines; the edges then follow the colours of the picture.
class Segmenter {
 public:
  enum class Quality { Best, Balanced };

  // Reads the nets of a folder. Throws Fail when they are not there or damaged.
  Segmenter(const std::filesystem::path& nets, Quality quality);

  // What one thread works with.
  class Worker {
   public:
    explicit Worker(const Segmenter& segmenter)
        : is_picture_(segmenter.is_picture_),
          finder_(segmenter.finder_),
          body_(segmenter.body_),
          outline_(segmenter.outline_) {}

    // Of a video, `turn` counts the looks: all but the first leave out some of the places.
    Scene look(const Picture& picture, std::size_t turn = 0);
    Mask mask(const Picture& picture, const Scene& scene);

   private:
    struct Guess {  // of the finder: where somebody is
      float score = 0;
      Point neck;
      Area best, body;   // the best guess, and the mean of all that are in this one
      float weight = 0;  // of them all
    };
    std::vector<Guess> find(const std::vector<Picture>& copies, std::size_t turn);
    struct Told {  // of the net for bodies: whom it saw
      bool is_person = false;
      Point nose;
    };
    const std::vector<float>& body_in(const std::vector<Picture>& copies, const Area& area,
                                      Told* told = nullptr);

    bool is_picture_;
    Net::Scratch finder_, body_, outline_;
    std::vector<float> found_;
  };

 private:
  bool is_picture_;  // there is time to look at everybody twice
  Net finder_, body_, outline_;
};

}  // namespace matte
