// Log files: everything that the program prints, in dated files of which the oldest go.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "base/numbers.h"

namespace zq::platform::log_files {

using Moment = i64;  // whole seconds since 1970-01-01 00:00:00 UTC

struct Limits {
  u64 max_bytes = 10'485'760;  // a file of this size is not written to any more
  i32 max_files = 25;          // the current one included; below 1 counts as 1
  i32 max_age_days = 7;
};

// From now on standard output and standard error go to a file in `folder`. On failure they stay as they are.
bool begin(const std::filesystem::path& folder, const Limits& limits = {});

// Starts a new file when the day has changed or the current one is full. Cheap enough for every frame.
void maintain();
void maintain(Moment now);

bool output_captured();  // does whoever started the program already collect what it prints?
// Reaches whoever reads standard error, or the terminal that it had before `begin`; false when there is none.
bool write_to_terminal(std::string_view text);
std::filesystem::path current_file();  // empty before `begin` succeeded

std::string file_name(Moment begun, i32 number);  // the number tells files of one second apart; 0 is left out
std::optional<Moment> begun_at(std::string_view file_name);  // nothing when it is not the name of a log
bool must_roll(Moment begun, u64 size, Moment now, const Limits& limits);
std::filesystem::path choose_file(const std::filesystem::path& folder, Moment now, const Limits& limits);
void prune(const std::filesystem::path& folder, Moment now, const Limits& limits,
           const std::filesystem::path& current_file);

}  // namespace zq::platform::log_files
