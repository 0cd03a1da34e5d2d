#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "ovr-auto/style/look.h"
#include "ovr-core/json.h"

namespace ovr::style {

inline constexpr int kSheetVersion = 2;

// How a video is edited, in numbers; `to_json` is the only writer of its stored form, and rounds.
// Times are seconds, shares lie between 0 and 1, and so does `sure`: how far to trust a finding.
struct Sheet {
  struct Cut {
    double t = 0, sure = 0;
    std::optional<std::string> where;  // as `layout::Layout::where_change` says it
    std::optional<double> punch;       // how much closer the picture comes at the cut
    double punch_sure = 0;
  };
  struct Transition {
    double t = 0, end = 0, sure = 0;
    std::string kind;                       // "fade", "slide" or "whip"
    std::optional<std::string> dir, where;  // "left" or "right"
  };
  struct Pace {
    std::vector<double> shots;  // their lengths
    std::optional<double> first_cut;
    std::vector<int> cuts_per_5s;
    std::vector<Cut> cuts;
    std::vector<Transition> transitions;
  };
  struct Zoom {  // slow, over a whole shot
    double start = 0, end = 0, scale = 1, sure = 0;
  };
  struct Captions {  // burned into the picture
    struct Found {
      bool present = false;  // there may be a band with too little in it
      double share = 0, y = 0, height = 0, width = 0, lines = 0, median_on_screen = 0;
      int changes = 0;
    };
    std::optional<Found> band;
    double sure = 0;
  };
  struct Title {  // a plain card
    double start = 0, end = 0, sure = 0;
    Pixel colour;
  };
  struct Colour {
    Look look;
    bool mono = false;
    double black_share = 0, sure = 0;
    ColourStats stats = {};
  };
  struct Pauses {  // between phrases
    int count = 0;
    double median = 0, p75 = 0, sure = 0;
  };
  struct CutsOnBeat {
    double on_beat = 0, offset = 0, follow = 0;      // offset: seconds, negative before the beat
    std::optional<std::pair<int, int>> every_beats;  // fewest and most between cuts
  };
  struct Music {
    double bpm = 0, phase = 0, sure = 0;
    std::optional<CutsOnBeat> cuts;
  };
  struct Sound {
    std::optional<double> loudness;  // LUFS
    bool speech = false;
    std::optional<Pauses> pauses;
    std::optional<Music> music;
  };

  std::string made, note;
  VideoInfo video;
  double analysed_seconds = 0, analysed_fps = 0;
  Pace pace;
  std::vector<Zoom> zooms;
  double punch_in_share = 0;
  Captions captions;
  std::vector<Title> titles;
  Json layout;
  Colour colour;
  std::optional<Sound> sound;
};

Json to_json(const Sheet& sheet);

}  // namespace ovr::style
