#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <utility>
#include <vector>

#include "ovr-media/ffmpeg.h"
#include "ovr-media/probe.h"

// Masters: what a film reads in place of a file that the renderer does not show or play exactly.
// They lie in the file's cache folder, for the program and for the film's page alike.
//
//   master-<n>.mp4  a video with its sound, with at most n pixels on the longest side; the largest
//                   that is not empty is the one in use
//   master.m4a      the sound alone, for sounds and for exports of sound
namespace ovr {

// Whether a film needs the one or the other. The answer is remembered: the id of a file changes
// with the file. One that cannot be read needs none.
bool needs_master(const Tools& tools, const Media& media);
bool needs_sound_master(const Tools& tools, const Media& media);

// Whether a reader that jumps to a time in a video gets the frame of that time.
bool finds_frames(const ProbeInfo& info);

std::vector<std::pair<std::uint32_t, std::filesystem::path>> masters_in(
    const std::filesystem::path& cache_dir);  // smallest first

// A master that suffices for `limit`, made when it has to be; none when the source needs none.
Result<std::optional<std::filesystem::path>> ensure_master(const Tools& tools, const Media& media,
                                                           const std::filesystem::path& cache_dir,
                                                           std::uint32_t limit, const Bar& bar,
                                                           const Cancel& cancel);
Result<void> ensure_sound_master(const Tools& tools, const Media& media,
                                 const std::filesystem::path& cache_dir, const Bar& bar,
                                 const Cancel& cancel);

}  // namespace ovr
