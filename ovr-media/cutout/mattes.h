#pragma once
#include <array>
#include <filesystem>
#include <optional>
#include <vector>

#include "ovr-core/tools.h"
#include "ovr-core/types.h"
#include "ovr-media/cutout/names.h"
#include "ovr-media/ffmpeg.h"

// Mattes: white where people are in a file, black elsewhere. The matte tool makes them, once for
// all looks. They lie in the folder matte-<kind> of the file's cache folder: for a picture
// "matte.png" and the picture itself, "upright.png"; for a video a movie for each piece, with a
// record beside it.
namespace ovr::cutout {

std::filesystem::path matte_dir(const std::filesystem::path& cache_dir, std::string_view kind);

// A moment of a video, as its file counts time.
struct Moment {
  std::int64_t value = 0, timescale = 1;
};
struct Piece {
  Range range;
  std::uint64_t frames = 0;  // none where the video has no pictures; then there is no movie
  Moment first, last;
  std::uint32_t width = 0, height = 0;
};
std::filesystem::path movie_of(const std::filesystem::path& matte_dir, const Range& range);
std::vector<Piece> pieces_in(const std::filesystem::path& matte_dir);  // in order

// What `have` lacks of a range; spans that touch count as one.
std::vector<Range> missing(std::vector<Range> have, const Range& wanted);
// The ranges for which mattes have to be made, in pieces of which a stop may cost one.
std::vector<Range> gaps(const std::vector<Range>& have, std::vector<Range> wanted);

// Whether what a need is made from is there.
bool is_covered(const std::filesystem::path& cache_dir, const Need& need);

// Makes what is missing; answers the seconds of video that were worked on. Pieces that were
// finished before a stop or a failure stay.
Result<double> ensure_mattes(const Tools& tools, const Media& media,
                             const std::filesystem::path& cache_dir, std::string_view kind,
                             const std::vector<Range>& wanted, const Bar& bar,
                             const Cancel& cancel);
Result<void> ensure_picture_matte(const Tools& tools, const Media& media,
                                  const std::filesystem::path& cache_dir, std::string_view kind,
                                  const Bar& bar, const Cancel& cancel);

// Whether the mattes of a kind were made from the file as it is now.
bool is_fresh(const std::filesystem::path& cache_dir, const Media& media, std::string_view kind);
// Throws away mattes and copies that were made from an earlier state of the file, and makes the
// folder; answers whether there were any. A file that cannot be read changes nothing.
Result<bool> refresh(const std::filesystem::path& cache_dir, const Media& media,
                     std::string_view kind);
// Removes the previews of videos that an earlier version made in another way; answers whether there
// were any. Their mattes stay, so that new ones are soon made.
bool purge_old_previews(const std::filesystem::path& cache_dir, std::string_view kind);

// What the last line of the tool says; nothing for other lines.
std::optional<Piece> parse_done(std::string_view line);

}  // namespace ovr::cutout
