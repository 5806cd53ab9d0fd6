/*
 * Reads the words as pairs of a name and a value into a fresh set of options. Each value is
 * checked as it is taken, while rules that span several options wait until the last word, so the
 * order of the options doesn't matter. A broken rule throws inside, and the public function turns
 * that into false with its text. The caller's options are assigned after parsing has succeeded,
 * which is what keeps them intact on a refusal.
 */
#include "workbench/options.h"

#include <algorithm>
#include <charconv>
#include <stdexcept>

#include "base/ascii.h"
#include "base/enum-rows.h"

namespace kry::workbench {
namespace {

// Member pointers let one loop store any of the path options; a new one needs a row here and a
// field in WindowsOptions.
constexpr std::pair<std::string_view, std::filesystem::path WindowsOptions::*> paths[] = {
    {"--content", &WindowsOptions::content},   {"--visuals", &WindowsOptions::visuals},
    {"--game", &WindowsOptions::game},         {"--compare", &WindowsOptions::compare},
    {"--snapshot", &WindowsOptions::snapshot}, {"--self-test", &WindowsOptions::self_test},
};
constexpr zq::base::EnumRow<SmokeView, std::string_view> smoke_names[] = {
    {SmokeView::puffs, "puffs"}, {SmokeView::wisps, "wisps"}, {SmokeView::side_by_side, "side-by-side"}};
static_assert(zq::base::rows_in_order(smoke_names));

void require(bool holds, const char* text) {
  if (!holds) throw std::invalid_argument(text);
}

std::uint32_t number(std::string_view text, std::uint32_t least, std::uint32_t most, const char* refusal) {
  std::uint32_t value = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  // The whole text must be used up, so "12x" is refused although 12 was read. Signs, blanks, an
  // empty text and values too big for 32 bits are refused as well.
  require(error == std::errc{} && end == text.data() + text.size() && value >= least && value <= most, refusal);
  return value;
}

void take_size(WindowsOptions& options, std::string_view value) {
  constexpr const char* refusal = "Snapshot size must be WIDTHxHEIGHT, with each dimension between 16 and 4096.";
  // Splits at the first x: "800x500" gives 800 and 500. In "800x500x2" the second part is "500x2",
  // which number refuses, as it does the empty part of "800x".
  const std::size_t cross = value.find('x');
  require(cross != value.npos, refusal);
  options.width = number(value.substr(0, cross), least_picture_side, most_picture_side, refusal);
  options.height = number(value.substr(cross + 1), least_picture_side, most_picture_side, refusal);
}

void take(WindowsOptions& options, std::string_view name, const std::string& value) {
  for (const auto& [option, member] : paths) {
    if (name == option) return void(options.*member = value);
  }
  if (name == "--unit") {
    options.unit = value;
  } else if (name == "--detail") {
    options.detail = number(value, 0, 2, "Detail must be 0, 1 or 2.");
  } else if (name == "--ticks") {
    options.ticks = number(value, 0, 18000, "Ticks must be between 0 and 18000.");
  } else if (name == "--health") {
    options.health = number(value, 0, 100, "Health must be between 0 and 100 percent.");
  } else if (name == "--snapshot-size") {
    take_size(options, value);
  } else if (name == "--team") {
    const auto found = std::ranges::find_if(team_names, [&](auto team) { return zq::base::same_letters(team, value); });
    require(found != std::end(team_names), "Unknown player colour.");
    // The position in the table is the team's number, so Yellow becomes 2.
    options.team = static_cast<std::size_t>(found - team_names);
  } else {
    // The last name left, so anything unknown ends here. An unknown word at the very end is
    // reported as missing its value instead, since parse asks for that first.
    require(name == "--smoke", "Unknown Workbench option.");
    const auto smoke = zq::base::value_of(smoke_names, value);
    require(smoke.has_value(), "Smoke must be puffs, wisps or side-by-side.");
    options.smoke = *smoke;
  }
}

WindowsOptions parse(std::span<const std::string> arguments) {
  WindowsOptions options;
  bool sized = false;
  for (std::size_t i = 0; i < arguments.size(); ++i) {
    const std::string& name = arguments[i];
    // The one option without a value; the words after it are still parsed and can still be
    // refused.
    if (name == "--help") {
      options.help = true;
      continue;
    }
    // Steps on to the value, and the loop's own step then reaches the next name.
    require(++i < arguments.size(), "An option is missing its value.");
    require(!arguments[i].empty(), "Option values must not be empty.");
    take(options, name, arguments[i]);
    sized |= name == "--snapshot-size";
  }
  const bool snapshot = !options.snapshot.empty(), sequence = !options.self_test.empty();
  require(options.content.empty() == options.visuals.empty(), "Content and visuals folders must be provided together.");
  require(!snapshot || !sequence, "Choose either a snapshot or a capture sequence for one run.");
  require(!options.content.empty() || !(snapshot || sequence),
          "Captures require explicit content and visuals folders.");
  // A sequence has a smaller default size. `sized` records that a size was given, so an explicit
  // 1280x800 is kept and not mistaken for the default.
  if (sequence && !sized) options.width = 800, options.height = 500;
  return options;
}

}  // namespace

bool parse_windows_options(std::span<const std::string> arguments, WindowsOptions& options, std::string& error) {
  try {
    options = parse(arguments);
    error.clear();
    return true;
  } catch (const std::invalid_argument& refusal) {
    error = refusal.what();
    return false;
  }
}

}  // namespace kry::workbench
