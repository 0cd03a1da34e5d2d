// What a look makes of a picture, and that it is in every film of an HDR video, however large.
#include <gtest/gtest.h>

#include "ovr-core/files.h"
#include "ovr-media/master.h"
#include "ovr-media/prepared.h"
#include "tests/support/temp_dir.h"

namespace ovr {
namespace {

// The grey in the middle of a video's first frame.
int grey_of(const Tools& tools, const std::filesystem::path& file) {
  const TempDir dir;
  const auto pixel = dir.path / "pixel";
  Command command = tools.command(*tools.ffmpeg);
  // Scaling to 1:1 turns the whole first frame into a single rgb24 pixel, so the file holds three
  // bytes: red, green and blue.
  command.add({"-v", "error", "-i", file.string(), "-vf", "scale=1:1,format=rgb24", "-frames:v",
               "1", "-f", "rawvideo", pixel.string()});
  EXPECT_TRUE(run(command, Cancel()));
  const auto bytes = read_file(pixel).text.value_or("");
  // In a grey the three bytes are alike, so red is enough. Without the cast, 215 would be read as
  // -41 where char is signed. -1 means that no pixel came, and it is near none of the expected
  // greys.
  return bytes.empty() ? -1 : static_cast<unsigned char>(bytes[0]);
}

TEST(HdrLook, IsBesideTheMasterThatAFilmReads) {
  const Tools tools = discover();
  const TempDir dir;
  const auto film = dir.path / "film.mp4";
  Command make = tools.command(*tools.ffmpeg);
  // Luma 721 in 10-bit video range is (721 - 64) / 876 = 0.75 of the signal, which is reference
  // white in HLG; chroma 512 is neutral. The x265 parameters write the BT.2020 and HLG marks into
  // the stream.
  make.add({"-v", "error", "-f", "lavfi", "-i", "color=gray:s=2000x20:r=5:d=1", "-vf",
            "format=yuv420p10le,geq=lum=721:cb=512:cr=512", "-c:v", "libx265", "-x265-params",
            "log-level=none:colorprim=bt2020:transfer=arib-std-b67:colormatrix=bt2020nc",
            film.string()});
  ASSERT_TRUE(run(make, Cancel()));

  const ProjectDir project(dir.path / "p-1");
  // Red runs fastest in a .cube, so the first entry answers for black and the last for white: this
  // look inverts. Reference white at 215 becomes 255 - 215 = 40.
  dir.write("p-1/luts/neg.cube",
            "LUT_3D_SIZE 2\n1 1 1\n0 1 1\n1 0 1\n0 0 1\n1 1 0\n0 1 0\n1 0 0\n0 0 0\n");
  const auto info = probe_info(tools, film);
  ASSERT_TRUE(info) << info.error();
  const Media& media = info->media;
  const auto cache = *project.cache_dir(media.id);
  const Tag tag{.look = "neg"};
  const auto copy = ensure_prepared(tools, project, media, tag, {}, Cancel());
  ASSERT_TRUE(copy) << copy.error();
  EXPECT_NEAR(grey_of(tools, *copy), 40, 8);  // of the 215 that reference white has

  // A larger film needs a larger master; the smaller one serves no more.
  const auto master = ensure_master(tools, media, cache, 3840, {}, Cancel());
  // Two checks, because the call may fail, and a success may still hold no path.
  ASSERT_TRUE(master && *master);
  // 3840 was asked for, but the film is 2000 wide, and the master is named after that width.
  EXPECT_EQ((*master)->filename(), "master-2000.mp4");
  // Here the look is laid on the master. The copy's name adds the look and its strength to the
  // master's, and the strength is 100 when the tag sets none.
  const auto looked = ensure_master_prepared(tools, project, media, tag, **master, Cancel());
  ASSERT_TRUE(looked) << looked.error();
  EXPECT_EQ(looked->filename(), "master-2000.lut-neg-100.mp4");
  EXPECT_NEAR(grey_of(tools, *looked), 40, 8);
  EXPECT_EQ(**ensure_master(tools, media, cache, 1280, {}, Cancel()), **master);
}

TEST(Look, AtHalfStrengthLiesBetweenBothPictures) {
  const Tools tools = discover();
  const TempDir dir;
  const auto picture = dir.path / "grey.png";
  Command make = tools.command(*tools.ffmpeg);
  make.add({"-v", "error", "-f", "lavfi", "-i", "color=0x404040:s=16x16,format=rgb24", "-frames:v",
            "1", picture.string()});
  ASSERT_TRUE(run(make, Cancel()));
  const auto info = probe_info(tools, picture);
  ASSERT_TRUE(info) << info.error();
  const ProjectDir project(dir.path / "p-1");
  for (const char* white : {"1 1 1\n", "3 3 3\n"}) {  // brighter than white is white
    std::string cube = "LUT_3D_SIZE 2\n";
    // All eight corners get the same colour, so the input does not matter. A 3 must be cut to 1
    // before mixing: uncut, (64 + 765) / 2 = 414 would end as 255.
    for (int i = 0; i < 8; ++i) cube += white;
    const std::string id = white[0] == '1' ? "plain" : "beyond";
    dir.write("p-1/luts/" + id + ".cube", cube);
    const Tag tag{.look = id, .percent = 50};
    const auto copy = ensure_prepared(tools, project, info->media, tag, {}, Cancel());
    ASSERT_TRUE(copy) << copy.error();
    // The mix is made on the stored values, not on linear light: (64 + 255) / 2 = 159.
    EXPECT_NEAR(grey_of(tools, *copy), (0x40 + 0xff) / 2, 2) << id;
  }
}

}  // namespace
}  // namespace ovr
