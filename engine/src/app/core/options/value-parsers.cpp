/*
 * Turns the text of option values into checked numbers, ranges and enum values. The integer
 * parsers go through decimal, which yields a plain run of digits as a number or nothing, and then
 * apply their own limits; parse_zoom alone reads a fraction, with strtof. The word parsers look
 * the text up in a constant table. Text that a parser can't take ends in refuse, which throws
 * std::runtime_error with one line. parse_resolution stores its result in Options instead of
 * returning it.
 */
#include "app/core/options/value-parsers.h"

#include <charconv>
#include <cstdlib>
#include <optional>
#include <stdexcept>
#include <system_error>

#include "app/core/options/options.h"
#include "app/core/text/text-paths.h"
#include "base/enum-rows.h"

namespace zq::app {
namespace {

// Doesn't return, so the parsers may dereference their optionals right after the check that calls
// it.
[[noreturn]] void refuse(const std::string& line) { throw std::runtime_error(line); }

// Digits and nothing else.
template <class Number>
std::optional<Number> decimal(std::string_view text) {
  Number value = 0;
  // For a signed Number, from_chars would take a minus sign, so the first character must be a
  // digit. Leading zeros pass: "007" is 7.
  if (text.empty() || text[0] < '0' || text[0] > '9') return {};
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  // A value too big for Number sets error, as 4294967296 does for u32. "12x" is read as 12 without
  // an error, but end then stops at the x.
  if (error != std::errc{} || end != text.data() + text.size()) return {};
  return value;
}

}  // namespace

// parse_camera, parse_resolution and parse_render_fault lean on this limit: it fits in i32 and
// u32, so their casts lose nothing.
u64 parse_count(std::string_view text) {
  const auto count = decimal<u64>(text);
  if (!count || *count > 10'000'000) refuse("frame counts must be integers from 0 through 10,000,000");
  return *count;
}

u32 parse_frame_rate(std::string_view text, u32 least, bool zero_allowed, const char* refusal) {
  const auto rate = decimal<u32>(text);
  // Zero is tested apart from the range, so it can pass where small rates don't: with `least` 10
  // and zero_allowed, 0 and 10 pass but 5 is refused.
  if (!rate || !((*rate >= least && *rate <= 1000) || (*rate == 0 && zero_allowed))) refuse(refusal);
  return *rate;
}

u64 parse_frame_clock(std::string_view text) {
  const auto time = decimal<u64>(text);
  if (!time || *time > 1'000'000'000'000) refuse("--frame-clock expects milliseconds from 0 through 1000000000000");
  return *time;
}

u32 parse_seed(std::string_view text) {
  // The range of u32 is the limit itself, so a larger number already fails in decimal.
  const auto seed = decimal<u32>(text);
  if (!seed) refuse("--seed expects an integer from 0 through 4294967295");
  return *seed;
}

u32 parse_draw_threads(std::string_view text, std::string_view name) {
  const auto threads = decimal<u32>(text);
  if (!threads || *threads < 1 || *threads > 32) refuse(std::string(name) + " expects threads from 1 through 32");
  return *threads;
}

u64 parse_game_files_bytes(std::string_view text, std::string_view name, bool above_zero) {
  const auto bytes = decimal<u64>(text);
  // The upper limit is that of u64. above_zero decides both whether 0 passes and how the refusal
  // ends.
  if (!bytes || (above_zero && *bytes == 0)) {
    refuse(std::string(name) + " expects a whole number of bytes" + (above_zero ? " above 0" : ""));
  }
  return *bytes;
}

ChunkRange parse_chunks(std::string_view text) {
  const std::size_t dash = text.find('-');
  const auto first = decimal<u32>(text.substr(0, dash));
  // Without a dash, substr(0, npos) took the whole text, so "7" becomes 7 to 7. "3-" leaves an
  // empty last part and "3-5-6" leaves "5-6"; decimal takes neither.
  const auto last = dash == std::string_view::npos ? first : decimal<u32>(text.substr(dash + 1));
  if (!first || !last || *last < *first) {
    refuse("--chunks expects A-B or A: chunk numbers from 0, the first not after the last");
  }
  return {*first, *last};
}

std::vector<u64> parse_stills(std::string_view text) {
  std::vector<u64> frames;
  // The test is <= so that the empty piece after a last comma is still read and refused: in "5,"
  // start becomes 2, the size of the text. An empty text is refused the same way. After the last
  // real piece, start is size + 1 and the loop ends.
  for (std::size_t start = 0; start <= text.size();) {
    const std::size_t comma = std::min(text.find(',', start), text.size());
    const auto frame = decimal<u64>(text.substr(start, comma - start));
    // Strictly increasing, so a repeated frame is refused too.
    if (!frame || (!frames.empty() && *frame <= frames.back())) {
      refuse("--stills expects frame numbers from 0, in increasing order, separated by commas");
    }
    frames.push_back(*frame);
    start = comma + 1;
  }
  return frames;
}

RenderFault parse_render_fault(std::string_view text) {
  // The refusal spells the names out by itself: a new row needs its word there as well.
  static constexpr base::EnumRow<RenderFaultPoint, std::string_view> names[] = {
      {RenderFaultPoint::create, "create"},
      {RenderFaultPoint::present, "present"},
      {RenderFaultPoint::reset, "reset"},
      {RenderFaultPoint::lost, "lost"},
      {RenderFaultPoint::stall, "stall"},
      {RenderFaultPoint::floating, "float"},
      {RenderFaultPoint::memory, "memory"},
      {RenderFaultPoint::card, "card"},
      {RenderFaultPoint::full_memory, "full-memory"}};
  static_assert(base::rows_in_order(names));
  static constexpr const char* refusal =
      "--render-fault takes create, present, reset, lost, stall, float, memory, card or full-memory, optionally @FRAME";
  const std::size_t at = text.find('@');
  const auto point = base::value_of(names, text.substr(0, at));
  if (!point) refuse(refusal);
  // A name without '@' leaves the frame at its default; "lost@120" carries 120.
  if (at == std::string_view::npos) return {*point, {}};
  if (*point == RenderFaultPoint::create) refuse("--render-fault create acts at start-up and takes no frame");
  // Text that isn't a number, or is above the limit of parse_count, is refused there with that
  // function's own line.
  const u64 frame = parse_count(text.substr(at + 1));
  if (frame == 0) refuse(refusal);
  return {*point, static_cast<u32>(frame)};
}

GameFilesRoute parse_game_files_route(std::string_view text) {
  static constexpr base::EnumRow<GameFilesRoute, std::string_view> names[] = {
      {GameFilesRoute::folder, "folder"},
      {GameFilesRoute::demo, "demo"},
      {GameFilesRoute::copy_yourself, "copy-yourself"},
      {GameFilesRoute::manage, "manage"}};
  static_assert(base::rows_in_order(names));
  const auto route = base::value_of(names, text);
  if (!route) refuse("--game-files-route takes folder, demo, copy-yourself or manage");
  return *route;
}

GameFilesExpectation parse_game_files_expect(std::string_view text) {
  static constexpr base::EnumRow<GameFilesExpectation, std::string_view> names[] = {
      {GameFilesExpectation::main_menu, "main-menu"},     {GameFilesExpectation::stopped_kept, "stopped-kept"},
      {GameFilesExpectation::resumed, "resumed"},         {GameFilesExpectation::not_a_game, "not-a-game"},
      {GameFilesExpectation::short_space, "short-space"}, {GameFilesExpectation::next_start, "next-start"}};
  static_assert(base::rows_in_order(names));
  const auto expected = base::value_of(names, text);
  if (!expected) {
    refuse("--game-files-expect takes main-menu, stopped-kept, resumed, not-a-game, short-space or next-start");
  }
  return *expected;
}

Showcase parse_showcase(std::string_view text) {
  static constexpr base::EnumRow<Showcase, std::string_view> names[] = {
      {Showcase::none, ""},
      {Showcase::arm_first_mission, "arm-first-mission"},
      {Showcase::skirmish_battle, "skirmish-battle"}};
  static_assert(base::rows_in_order(names));
  const auto showcase = base::value_of(names, text);
  // Showcase::none has a row in the table but can't be asked for, so it is refused like an unknown
  // word.
  if (!showcase || *showcase == Showcase::none)
    refuse("--showcase knows two showcases: arm-first-mission and skirmish-battle");
  return *showcase;
}

// Takes a std::string because strtof needs text that ends in a zero byte.
f32 parse_zoom(const std::string& text) {
  char* end = nullptr;
  const f32 zoom = std::strtof(text.c_str(), &end);
  // end == text.c_str() means that nothing was read. `!(zoom > 0)` also refuses NaN, which `zoom
  // <= 0` would let through.
  if (end == text.c_str() || *end != '\0' || !(zoom > 0)) refuse("--zoom expects a positive number");
  return zoom;
}

CameraPosition parse_camera(std::string_view text) {
  const std::size_t comma = text.find(',');
  if (comma == std::string_view::npos) refuse("--camera expects X,Z");
  // Negative coordinates are refused, as decimal takes digits only. A second comma lands in the Z
  // part and is refused there.
  return {static_cast<i32>(parse_count(text.substr(0, comma))), static_cast<i32>(parse_count(text.substr(comma + 1)))};
}

void parse_resolution(std::string_view text, Options& options) {
  const std::size_t x = text.find('x');
  if (x == std::string_view::npos) refuse("--resolution expects WIDTHxHEIGHT");
  const u64 width = parse_count(text.substr(0, x)), height = parse_count(text.substr(x + 1));
  if (width == 0 || height == 0) refuse("--resolution expects a width and height above 0");
  // Stored only after both numbers have passed, so a refused text leaves the options as they were.
  options.resolution_width = static_cast<i32>(width);
  options.resolution_height = static_cast<i32>(height);
  options.resolution_given = true;
}

std::filesystem::path mod_package_path(std::string_view text) {
  const std::filesystem::path path = path_from_utf8(text);
  std::error_code error;
  std::filesystem::path absolute = std::filesystem::absolute(path, error);
  // When the absolute path can't be worked out, the path is returned as given instead of throwing.
  return error ? path : absolute;
}

void validate_bundled_motion_profile(std::string_view text) {
  // Drops one line feed at the end; more than one, or a carriage return before it, is refused.
  if (text.ends_with('\n')) text.remove_suffix(1);
  if (text != "cinematic-articulation-v1" && text != "supported-articulation-v1") {
    refuse("unsupported bundled motion profile");
  }
}

}  // namespace zq::app
