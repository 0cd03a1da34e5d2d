#pragma once
#include <string>

// Where missing tools come from: addresses that the build fixes in assets/downloads.json.
namespace ovr::setup {

struct Sources {
  std::string node;               // the folder with the index of Node.js releases
  std::string model, model_hash;  // the speech model and its SHA-256
  std::string ytdlp;              // the page of yt-dlp's releases
};

// OVR_DOWNLOADS=<file> names another list, for tests. What it lacks is empty.
Sources sources();

}  // namespace ovr::setup
