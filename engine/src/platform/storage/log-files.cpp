/*
 * Sends standard output and standard error to a dated file and deletes old files by age and
 * number. `begin` picks a file, moves the streams and only then fills the shared `State`, from
 * which the `maintain` pair, `write_to_terminal` and `current_file` work. A log's start time lives
 * in its name: `file_name` writes it and `begun_at` reads it back, so age and day are judged
 * without the file system's dates. The `maintain` without a parameter is a throttle in front of
 * the other, which checks the file and changes it.
 */
#include "platform/storage/log-files.h"

#include <algorithm>
#include <charconv>
#include <chrono>
#include <cstdio>
#include <vector>

#include "platform/processes/standard-streams.h"
#include "platform/storage/files.h"

namespace zq::platform::log_files {
namespace {

namespace fs = std::filesystem;
using SteadyClock = std::chrono::steady_clock;

constexpr std::string_view prefix = "zaqmire-";
constexpr std::string_view ending = ".log";
constexpr i64 seconds_a_day = 86'400;

struct LogEntry {
  fs::path path;
  Moment begun;
};

struct State {
  fs::path folder;
  Limits limits;
  fs::path file;
  Moment begun = 0;
  SteadyClock::time_point last_check;
  int terminal = -1;  // what standard error was, or -1 when that was no terminal
  bool active = false;
};

State& state() {
  static State only;
  return only;
}

Moment current_moment() {
  return std::chrono::floor<std::chrono::seconds>(std::chrono::system_clock::now()).time_since_epoch().count();
}

struct DateTime {
  std::chrono::year_month_day date;
  std::chrono::hh_mm_ss<std::chrono::seconds> time;

  // Rounding down to the day keeps the time of day from being negative before 1970: -1 gives
  // 1969-12-31 23:59:59.
  explicit DateTime(Moment moment) {
    const std::chrono::sys_seconds seconds{std::chrono::seconds{moment}};
    const auto day = std::chrono::floor<std::chrono::days>(seconds);
    date = day;
    time = std::chrono::hh_mm_ss{seconds - day};
  }

  // `format` must take one int and then five unsigned values, in this order. A result above 63
  // characters is cut.
  std::string text(const char* format) const {
    char text[64];
    std::snprintf(text, sizeof text, format, static_cast<int>(date.year()), static_cast<unsigned>(date.month()),
                  static_cast<unsigned>(date.day()), static_cast<unsigned>(time.hours().count()),
                  static_cast<unsigned>(time.minutes().count()), static_cast<unsigned>(time.seconds().count()));
    return text;
  }
};

i64 day_of(Moment moment) { return std::chrono::floor<std::chrono::days>(std::chrono::seconds{moment}).count(); }

std::optional<i32> number(std::string_view text) {
  i32 value = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  // Anything left after the digits makes it fail, so `12a` is not read as 12.
  if (error != std::errc{} || end != text.data() + text.size()) return std::nullopt;
  return value;
}

// `text` holds nothing but `count` digits where it begins.
std::optional<int> take_digits(std::string_view& text, std::size_t count) {
  const std::string_view digits = text.substr(0, count);
  if (digits.size() != count || digits.find_first_not_of("0123456789") != digits.npos) return std::nullopt;
  text.remove_prefix(count);
  return number(digits);
}

// Oldest first.
std::vector<LogEntry> list_logs(const fs::path& folder) {
  std::vector<LogEntry> logs;
  std::error_code error;
  for (fs::directory_iterator entry{folder, error}, end; !error && entry != end; entry.increment(error)) {
    std::error_code unreadable;
    if (!entry->is_regular_file(unreadable)) continue;
    if (const auto begun = begun_at(entry->path().filename().string())) logs.push_back({entry->path(), *begun});
  }
  std::sort(logs.begin(), logs.end(), [](const LogEntry& a, const LogEntry& b) {
    return a.begun != b.begun ? a.begun < b.begun : a.path.filename() < b.path.filename();
  });
  return logs;
}

// Counts up until a name is free, so a second file begun within the same second gets `-1`.
fs::path new_file(const fs::path& folder, Moment now) {
  for (i32 number = 0;; ++number) {
    const fs::path path = folder / file_name(now, number);
    std::error_code error;
    if (!fs::exists(path, error)) return path;
  }
}

// A failure leaves both streams where they were.
bool redirect(const fs::path& path) {
  std::FILE* file = open_file(path, "ab");
  if (!file) return false;
  // The file is closed whatever the answer, so the moved streams must have handles of their own by
  // then.
  const bool moved = move_standard_streams(file);
  std::fclose(file);
  return moved;
}

void write_first_line(Moment now) {
  std::fputs(DateTime{now}.text("zaqmire log, %04d-%02u-%02u %02u:%02u:%02u UTC\n").c_str(), stdout);
}

}  // namespace

std::string file_name(Moment begun, i32 number) {
  std::string name{prefix};
  name += DateTime{begun}.text("%04d%02u%02u-%02u%02u%02u");
  if (number > 0) name += "-" + std::to_string(number);
  return name.append(ending);
}

// For example, `zaqmire-19700102-000001-3.log` gives 1 * 86400 + 1 = 86401. The number at the end
// is checked but not returned.
std::optional<Moment> begun_at(std::string_view name) {
  if (!name.starts_with(prefix)) return std::nullopt;
  name.remove_prefix(prefix.size());
  // The three calls run from left to right and each cuts its digits off `name`, so their order
  // must be that of the name.
  const auto year = take_digits(name, 4), month = take_digits(name, 2), day = take_digits(name, 2);
  if (!year || !month || !day || !name.starts_with('-')) return std::nullopt;
  name.remove_prefix(1);
  const auto hour = take_digits(name, 2), minute = take_digits(name, 2), second = take_digits(name, 2);
  if (!hour || !minute || !second || !name.ends_with(ending)) return std::nullopt;
  name.remove_suffix(ending.size());
  if (!name.empty() && (name[0] != '-' || !number(name.substr(1)))) return std::nullopt;

  const std::chrono::year_month_day date{std::chrono::year{*year}, std::chrono::month{static_cast<unsigned>(*month)},
                                         std::chrono::day{static_cast<unsigned>(*day)}};
  // Eight digits need not be a date: 20230230 gets this far and is refused by `ok()`.
  if (!date.ok() || *hour > 23 || *minute > 59 || *second > 59) return std::nullopt;
  const i64 days = std::chrono::sys_days{date}.time_since_epoch().count();
  return days * seconds_a_day + *hour * 3600 + *minute * 60 + *second;
}

// Compares UTC days, not time passed: a file begun at 23:59:59 is due one second later. A clock
// set back to an earlier day counts as a change too.
bool must_roll(Moment begun, u64 size, Moment now, const Limits& limits) {
  return size >= limits.max_bytes || day_of(begun) != day_of(now);
}

fs::path choose_file(const fs::path& folder, Moment now, const Limits& limits) {
  const auto logs = list_logs(folder);
  if (logs.empty()) return new_file(folder, now);
  const LogEntry& newest = logs.back();
  std::error_code error;
  const u64 size = fs::file_size(newest.path, error);
  // Otherwise a new run goes on in the newest log, which is then from the same UTC day and below
  // the size limit.
  if (error || must_roll(newest.begun, size, now, limits)) return new_file(folder, now);
  return newest.path;
}

void prune(const fs::path& folder, Moment now, const Limits& limits, const fs::path& current_file) {
  // With 7 days this is `now` - 604800; a log begun exactly then is kept.
  const Moment oldest_kept = now - limits.max_age_days * seconds_a_day;
  const auto is_current = [&](const LogEntry& log) { return log.path.filename() == current_file.filename(); };
  const auto removed = [](const LogEntry& log) {
    std::error_code error;
    return fs::remove(log.path, error) && !error;
  };

  std::vector<LogEntry> kept;
  for (auto& log : list_logs(folder)) {
    if (log.begun >= oldest_kept || is_current(log)) {
      kept.push_back(std::move(log));
    } else {
      removed(log);
    }
  }

  // The current file counts although it may not be written yet.
  std::size_t count = kept.size() + (std::any_of(kept.begin(), kept.end(), is_current) ? 0 : 1);
  const auto limit = static_cast<std::size_t>(std::max(limits.max_files, 1));
  for (const LogEntry& log : kept) {
    if (count <= limit) break;
    // The list runs from the oldest on. A log that cannot be deleted still counts, so a later one
    // goes in its place.
    if (!is_current(log) && removed(log)) --count;
  }
}

bool begin(const fs::path& folder, const Limits& limits) {
  std::error_code error;
  fs::create_directories(folder, error);
  if (!fs::is_directory(folder, error)) return false;

  const Moment now = current_moment();
  const fs::path file = choose_file(folder, now, limits);
  // Must come before `redirect`, after which standard error is no longer the terminal.
  const int terminal = keep_terminal();
  if (!redirect(file)) {
    close_terminal(terminal);
    return false;
  }
  // Set only once the streams have moved, so a failed start leaves the state as it was. The start
  // time comes from the name because `choose_file` may have returned the log of an earlier run.
  state() = {.folder = folder,
             .limits = limits,
             .file = file,
             .begun = begun_at(file.filename().string()).value_or(now),
             .last_check = SteadyClock::now(),
             .terminal = terminal,
             .active = true};
  prune(folder, now, limits, file);
  write_first_line(now);
  return true;
}

void maintain() {
  State& log = state();
  if (!log.active) return;
  const auto now = SteadyClock::now();
  // Uses the steady clock, so that setting the system's time cannot hold up the checks.
  if (now - log.last_check < std::chrono::seconds{1}) return;
  log.last_check = now;
  maintain(current_moment());
}

void maintain(Moment now) {
  State& log = state();
  if (!log.active) return;
  // Buffered text would be missing from the size below, and it belongs in the old file if the
  // streams move.
  std::fflush(stdout);
  std::error_code error;
  const u64 size = fs::file_size(log.file, error);
  if (!must_roll(log.begun, error ? 0 : size, now, log.limits)) return;
  const fs::path file = new_file(log.folder, now);
  // The state still names the old file, so the next check tries again.
  if (!redirect(file)) return;
  log.file = file;
  log.begun = now;
  prune(log.folder, now, log.limits, file);
  write_first_line(now);
}

bool write_to_terminal(std::string_view text) {
  const State& log = state();
  // While a log is active, standard error goes to the file, so only the handle kept by `begin` can
  // reach the terminal.
  if (log.active) return log.terminal >= 0 && write_unbuffered(log.terminal, text);
  std::fwrite(text.data(), 1, text.size(), stderr);
  std::fflush(stderr);
  return !errors_are_unread();
}

fs::path current_file() { return state().file; }

}  // namespace zq::platform::log_files
