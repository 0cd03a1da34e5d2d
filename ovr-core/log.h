#pragma once
#include <atomic>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <system_error>

namespace ovr {

// While true, `log` writes nothing to standard error. Set once, by the command line.
extern std::atomic<bool> QUIET;

void init_log();
std::filesystem::path log_file();

// One line with the time, to the log file and (unless quiet) to standard error.
void log(std::string_view message);
// A detail without a time, to the log file only.
void note(std::string_view text);
// Logs the technical detail and hands back the sentence for the person: the given one, or that of a
// full disk when the detail tells of it, since trying again would not help.
std::string plain(std::string message, std::string_view detail);
std::string plain(std::string message, const std::error_code& detail);

inline constexpr const char* kDiskFull = "The disk is full. Make some room and try again.";
// Whether a program's or the system's own words tell of a full disk.
bool tells_full_disk(std::string_view detail);

std::string iso_from_secs(std::int64_t seconds);                     // 2023-11-14T22:13:20Z
std::optional<std::int64_t> secs_from_iso(const std::string& text);  // exactly that form
std::int64_t now_secs();  // since 1970; 0 for a clock before that
std::string now_iso();

}  // namespace ovr
