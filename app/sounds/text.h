#pragma once
#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

// Names for sounds, made from the names of files and folders. Sound libraries write these in many
// house styles.
namespace ovr::sounds {

using Chain = std::vector<std::string>;  // folder names, the outer ones first

std::string norm(std::string_view text);                   // for comparing: letters and digits only
std::string slug(std::string_view text, std::size_t max);  // for ids: a to z, 0 to 9 and single "-"

// The vendor's code that most names begin with, "SFX" of SFX_Door_01; or empty.
std::string pack_prefix(const std::vector<std::string>& stems);
// "Door Slam 1" of SFX_DOOR_SLAM_01. `folders` begins with the chosen folder's own name.
std::string clean_label(std::string_view stem, const Chain& folders, std::string_view prefix);
// A category for each sound, from the folders below the chosen one.
std::vector<std::string> categories(const std::vector<Chain>& chains);

}  // namespace ovr::sounds
