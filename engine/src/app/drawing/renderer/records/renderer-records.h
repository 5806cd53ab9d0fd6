// Renderer records: what is kept from run to run about render drivers that failed, as the lines of a small file.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace zq::app::renderer_state {

inline constexpr const char *records_file_name = "renderer-state.conf", *sentinel_file_name = "renderer-sentinel.conf";

using Values = std::map<std::string, std::string>;

enum class AcceleratedPath : u8 { magnify, prescale, blend, full };
constexpr u8 path_mark(AcceleratedPath path) { return static_cast<u8>(1u << static_cast<u8>(path)); }
enum class SentinelStage : u8 { create, standard, probe, accelerated, path, running };

// A failure that has been seen once. Seen again in a later run it becomes a record.
enum class StrikeKind : u8 { none, create, standard, probe, path, present, call, lost, resets, card };
struct Strike {
  StrikeKind kind = StrikeKind::none;
  AcceleratedPath path{};  // of `path`
  std::string detail{};    // of `present`, `call` and `card`: the call that failed
};
bool same_strike(const Strike& a, const Strike& b);

enum class RecordedFailure : u8 { none, stopped, present, call, lost, resets, card };
struct FailureRecord {
  RecordedFailure failure = RecordedFailure::none;
  bool told = false;  // to the player

  explicit operator bool() const { return failure != RecordedFailure::none; }
};

struct ScaleLevel {
  u8 level = 0;  // up to 15
  u32 milliseconds = 0;
  bool operator==(const ScaleLevel&) const = default;
};

struct DriverRecords {
  std::string name{};
  Strike strike{};
  bool struck_this_run = false;  // not kept
  FailureRecord failed_driver{}, accelerated_unusable{}, full_unusable{};
  std::optional<ScaleLevel> scale_level{};

  bool empty() const {
    return strike.kind == StrikeKind::none && !failed_driver && !accelerated_unusable && !full_unusable && !scale_level;
  }
};

// What is being tried right now: found at the next start, it is what the program stopped at.
struct Trial {
  SentinelStage stage = SentinelStage::accelerated;  // or `path`
  AcceleratedPath path{};
  std::string driver{};
};

// The driver with which a window of the display's own pixel density has worked, and the program that saw it.
struct NativeDensity {
  std::string driver, identity;
  bool operator==(const NativeDensity&) const = default;
};

struct Records {
  std::string adapter;  // empty while none is known
  std::optional<Trial> trial;
  std::optional<NativeDensity> native_density;
  std::vector<DriverRecords> drivers;
  u32 ignored = 0;  // entries that were not taken
};

// `identity` is the program's version: records of another one, or of another card, count no more.
Values format_records(const Records& records, std::string_view identity);
Records parse_records(const Values& values, std::string_view identity);

struct Sentinel {
  SentinelStage stage = SentinelStage::create;
  AcceleratedPath path{};
  std::string driver{};
  std::vector<std::string> via{};  // drivers that help to show the software renderer's pictures
};
std::string format_sentinel(const Sentinel& sentinel);
std::optional<Sentinel> parse_sentinel(std::string_view text);

std::string normalise_adapter(std::string_view name);
bool valid_identity(std::string_view identity);
bool valid_driver_name(std::string_view name);

}  // namespace zq::app::renderer_state
