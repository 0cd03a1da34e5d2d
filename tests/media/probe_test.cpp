// What a file is, from ffprobe's own words, and how its previews are divided.
#include "ovr-media/probe.h"

#include <gtest/gtest.h>

#include <map>

#include "ovr-media/ffmpeg.h"
#include "ovr-media/preview.h"
#include "tests/support/temp_dir.h"

namespace ovr {
namespace {

// A file with one video stream; `more` replaces members of the stream.
Result<ProbeInfo> video(const Json& more, const Json& format = {{"duration", "10"}}) {
  Json stream = {{"codec_type", "video"}, {"codec_name", "h264"}, {"width", 1920},
                 {"height", 1080},        {"index", 0},           {"r_frame_rate", "30/1"}};
  // A merge patch goes into nested objects but replaces arrays whole, so a case names just the
  // members it changes.
  stream.merge_patch(more);
  // The description is passed as text, as ffprobe would print it, so no film has to exist at this
  // path.
  return parse_probe(Json{{"streams", {stream}}, {"format", format}}.dump(), "/a/film.mp4");
}

TEST(Probe, PicturesAreSeenUpright) {
  // Side data counts the turn the other way from the old tag: -90 there and "90" in the tag both
  // give 90. Angles go to the nearest quarter turn: 44 / 90 is below one half and gives 0, while
  // 315 / 90 = 3.5 rounds to 4, a full turn, which is 0 again. Wide pixels stretch the width, 1440
  // * 4 / 3 = 1920, and a ratio of 0:1 counts as square.
  const struct {
    const char* why;
    Json more;
    std::uint32_t width, height, rotation;
  } cases[] = {
      {"a phone's video", {{"side_data_list", {{{"rotation", -90}}}}}, 1080, 1920, 90},
      {"the other way", {{"side_data_list", {{{"rotation", 90}}}}}, 1080, 1920, 270},
      {"an old tag", {{"tags", {{"rotate", "90"}}}}, 1080, 1920, 90},
      {"hardly turned", {{"tags", {{"rotate", 44}}}}, 1920, 1080, 0},
      {"nearly round", {{"tags", {{"rotate", 315}}}}, 1920, 1080, 0},
      {"wide pixels", {{"width", 1440}, {"sample_aspect_ratio", "4:3"}}, 1920, 1080, 0},
      {"unknown pixels", {{"sample_aspect_ratio", "0:1"}}, 1920, 1080, 0},
  };
  for (const auto& [why, more, width, height, rotation] : cases) {
    const auto info = video(more);
    ASSERT_TRUE(info) << why;
    // A quarter turn, 90 or 270, also swaps width and height.
    EXPECT_EQ(std::tuple(info->media.width, info->media.height, info->rotation),
              std::tuple(width, height, rotation))
        << why;
  }
}

TEST(Probe, FramesPerSecond) {
  // The average rate goes first and the base rate steps in when the average is 0/0 or as absurd as
  // 1000; with neither usable the answer is 30. 29.97 beside a base of 30 becomes 30, but 23.976
  // beside the same base stays.
  const struct {
    const char *average, *base;
    double fps;
  } cases[] = {{"0/0", "25/1", 25},    {"30000/1001", "30/1", 30}, {"24000/1001", "30/1", 23.976},
               {"1000/1", "60/1", 60}, {"1000/1", "0/0", 30},      {"0/0", "0/0", 30}};
  for (const auto& [average, base, fps] : cases) {
    const auto info = video({{"avg_frame_rate", average}, {"r_frame_rate", base}});
    // The comparison is exact, so 24000 / 1001 = 23.97602... must have been rounded to three
    // decimals.
    EXPECT_EQ(info->media.fps, fps) << average << " and " << base;
  }
}

TEST(Probe, Kinds) {
  // Music files carry their cover as a video stream. It stands first here, so a kind taken from
  // the first stream would be wrong.
  const Json cover = {{"codec_type", "video"}, {"disposition", {{"attached_pic", 1}}}};
  const Json sound = {{"codec_type", "audio"}, {"duration", "3.5"}};
  const auto song = parse_probe(Json{{"streams", {cover, sound}}}.dump(), "/a/song.mp3");
  EXPECT_EQ(song->media.kind, "audio");
  // There is no format section, so the duration comes from the sound stream.
  EXPECT_EQ(song->media.duration, 3.5);

  // A png without a duration is a still picture, whereas a gif counts as video even without one.
  EXPECT_EQ(video({{"codec_name", "png"}}, Json::object())->media.kind, "image");
  EXPECT_EQ(video({{"codec_name", "gif"}}, {{"format_name", "gif"}})->media.kind, "video");
  // smpte2084 is the PQ transfer curve of HDR video.
  EXPECT_TRUE(video({{"color_transfer", "smpte2084"}})->media.hdr);
  EXPECT_TRUE(video({{"tags", {{"alpha_mode", "1"}}}})->alpha);

  const std::string unreadable =
      "The file \"film.mp4\" could not be read. It may be damaged, or it is not a video, audio or "
      "image file.";
  EXPECT_EQ(video({{"width", 0}}).error(), unreadable);
  EXPECT_EQ(video({}, {{"format_name", "hls"}}).error(), unreadable);
  // Text that is not JSON gives the same sentence as a width of 0. An empty but valid object gets
  // another one, as it was read and has no streams. Both name the file without its folder.
  EXPECT_EQ(parse_probe("{", "/a/film.mp4").error(), unreadable);
  EXPECT_EQ(parse_probe("{}", "/a/film.mp4").error(),
            "The file \"film.mp4\" has no picture or sound that Ovrel can use.");
}

TEST(Probe, AFingerprintTellsTheContentAndNotTheName) {
  const TempDir dir;
  std::string large(5 << 20, 'a');
  const auto one = dir.write("one", large), two = dir.write("two", large);
  // The two texts have the same length and differ in one byte at the very middle, which a
  // fingerprint of just the beginning and the end would miss.
  large[large.size() / 2] = 'b';
  EXPECT_EQ(fingerprint(one), fingerprint(two));
  // The id differs for equal content under two paths, so it cannot stand in for the fingerprint.
  EXPECT_NE(media_id(one), media_id(two));
  EXPECT_NE(fingerprint(one), fingerprint(dir.write("three", large)));
  EXPECT_EQ(fingerprint(one)->size(), 17u);
}

TEST(FilmStrip, HasATileForEachStepAndFitsIntoAPicture) {
  // The last tile may cover less than a step: 1000 / 5.5 = 181.8 makes 182. A rest of 0.04 s gets
  // no tile of its own, but 0.06 s does. Tile widths agree with a height of 160: 160 * 1920 / 1080
  // = 284.4, kept as 284. Longer films, or wider tiles, lead to larger steps.
  const struct {
    double seconds;
    std::uint32_t width, height, count, tile;
    double step;
  } cases[] = {{10, 1920, 1080, 10, 284, 1},    {10.04, 1920, 1080, 10, 284, 1},
               {10.06, 1920, 1080, 11, 284, 1}, {0.5, 1080, 1920, 1, 90, 1},
               {398, 1920, 1080, 199, 284, 2},  {1000, 1920, 1080, 182, 284, 5.5},
               {180, 2390, 1000, 120, 382, 1.5}};
  for (const auto& [seconds, width, height, count, tile, step] : cases) {
    const Strip strip =
        strip_of({.kind = "video", .duration = seconds, .width = width, .height = height});
    EXPECT_EQ(std::tuple(strip.count, strip.width, strip.step), std::tuple(count, tile, step))
        << seconds << " s of " << width << " x " << height;
  }
}

TEST(Ffmpeg, TellsHowFarItIs) {
  // Despite its name, out_time_ms counts microseconds. A negative time gives no value, and "time="
  // must begin a word, so "mytime=" is passed over.
  const std::map<std::string, std::optional<double>> lines = {
      {"out_time_ms=1500000", 1.5},     {"out_time=00:01:02.50", 62.5},
      {"out_time=-00:00:00.02", {}},    {"frame=9 time=00:00:03.00 bitrate=1", 3},
      {"fps=2 mytime=00:00:03.00", {}}, {"progress=end", {}}};
  for (const auto& [line, seconds] : lines) EXPECT_EQ(parse_ffmpeg_time(line), seconds) << line;
}

}  // namespace
}  // namespace ovr
