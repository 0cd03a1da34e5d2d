// Links to videos: which ones are taken, what a download tells meanwhile, and why it fails.
#include "ovr-auto/link.h"

#include <gtest/gtest.h>

#include <cmath>

#include "ovr-core/files.h"
#include "ovr-core/log.h"
#include "tests/support/error_of.h"
#include "tests/support/temp_dir.h"

namespace ovr::link {
namespace {

TEST(Link, IsWholeOrRefused) {
  for (const auto& [text, url] : std::initializer_list<std::pair<const char*, const char*>>{
           {"  HTTPS://One.org/A?b=1 \n", "HTTPS://One.org/A?b=1"},
           {"http://localhost:80/x", "http://localhost:80/x"},
           {"\u00A0http://é.org\u3000", "http://é.org"},
           {"one.org/a", ""},
           {"ftp://one.org", ""},
           {"http:///a.b", ""},
           {"http://one/a.b", ""},
           {"http://one.org/a b", ""},
           {"http://one.org/\u2003b", ""},
           {"http://one.org/\x07", ""}}) {
    const auto found = check_url(text);
    EXPECT_EQ(found.value_or(""), url) << text;
    EXPECT_EQ(error_of(found), *url ? "" : "Please paste a full web link to a video page.");
  }
}

// What yt-dlp really wrote, in the order of the sentences.
TEST(Link, FailsWithAReason) {
  for (const auto& [error, sentence] : std::initializer_list<std::pair<const char*, const char*>>{
           {"ERROR: [youtube] abc: Private video. Sign in if you've been granted access to this "
            "video",
            "This video is private, so it cannot be downloaded."},
           {"ERROR: [generic] x: This video is only available for registered users. Use --cookies "
            "for the authentication",
            "This video needs a sign-in to watch, so it cannot be downloaded."},
           {"ERROR: Unsupported URL: http://localhost:18555/page.html",
            "This website is not supported. Try a link to a single video page."},
           {"ERROR: [generic] None: Unable to download webpage: HTTP Error 404: File not found "
            "(caused by <HTTPError 404: 'File not found'>)",
            "This video is not available any more."},
           {"ERROR: [generic] None: Unable to download webpage: <urlopen error [Errno 111] "
            "Connection refused>",
            "Could not reach the website. Check your internet connection and try again."},
           {"ERROR: [vimeo] 1: This video is not available from your location due to geo "
            "restriction",
            "This video is not available in your country."},
           {"ERROR: [youtube] abc: The uploader has not made this video available in your country",
            "This video is not available in your country."},
           {"ERROR: [generic] x: Requested format is not available. Use --list-formats for a list "
            "of available formats",
            "No downloadable video was found at this link."},
           {"ERROR: unable to write data: [Errno 28] No space left on device",
            "The download did not work. Check the link and try again."}})
    EXPECT_EQ(explain_error(error), sentence) << error;
}

TEST(Link, TellsHowFarItIs) {
  const TempDir dir;
  Tools tools = discover();
  tools.ytdlp = dir.write("yt-dlp",
                          "#!/bin/sh\n"
                          "[ \"$1\" = --ignore-config ] || exit 1\n"
                          "for url; do :; done\n"
                          "[ \"$url\" = 'http://one.org/$(x)' ] || exit 2\n"
                          "for p in 0.0 42.3 41.9 100 0.5 50.0 100; do\n"
                          "  echo \"[download]  $p% of 3.00MiB at 1.00MiB/s ETA 00:01\"\n"
                          "done\n"
                          "echo '[download] 100% of nothing'\n"
                          "touch video.mp4\n"
                          "echo \"$PWD/video.mp4\"\n"
                          "echo '[info] done'\n");
  std::filesystem::permissions(*tools.ytdlp, std::filesystem::perms::owner_all);
  std::vector<std::pair<int, std::string>> told;  // in thousandths
  const auto file = download(tools, "http://one.org/$(x)", dir.path / "downloads/one",
                             [&](double fraction, std::string_view text) {
                               told.emplace_back(std::lround(fraction * 1000), text);
                             },
                             {});
  ASSERT_TRUE(file) << file.error();
  EXPECT_EQ(*file, dir.path / "downloads/one/video.mp4");
  const std::vector<std::pair<int, std::string>> want = {
      {0, "Starting the download…"}, {0, "Downloading… 0 %"},     {360, "Downloading… 42 %"},
      {850, "Downloading… 100 %"},   {850, "Downloading… 1 %"},   {900, "Downloading… 50 %"},
      {950, "Downloading… 100 %"},   {950, "Downloading… 100 %"}, {1000, "Downloaded"}};
  EXPECT_EQ(told, want);

  tools.ytdlp.reset();
  EXPECT_EQ(error_of(download(tools, "http://one.org", dir.path, {}, {})),
            "The link download tool is missing. Go to Home and press Download.");
}

TEST(Link, AFullDiskKeepsNoHalfVideos) {
  const TempDir dir;
  Tools tools = discover();
  tools.ytdlp = dir.write("yt-dlp",
                          "#!/bin/sh\n"
                          "for kind in mp4 f137.mp4 f137.mp4.part f140.m4a.ytdl temp.mp4; do\n"
                          "  touch \"A.b [x.1].$kind\"\n"
                          "done\n"
                          "echo 'ERROR: [Errno 28] No space left on device' >&2; exit 1\n");
  std::filesystem::permissions(*tools.ytdlp, std::filesystem::perms::owner_all);
  const auto file = download(tools, "http://one.org", dir.path / "one", [](double, auto) {}, {});
  EXPECT_EQ(error_of(file), kDiskFull);
  EXPECT_EQ(entries(dir.path / "one"),
            std::vector<std::filesystem::path>{dir.path / "one/A.b [x.1].mp4"});
}

}  // namespace
}  // namespace ovr::link
