// The workbench's command line.
#pragma once

#include <cstdint>
#include <filesystem>
#include <span>
#include <string>

namespace kry::workbench {

enum class SmokeView : std::uint8_t { puffs, wisps, side_by_side };

// A name's place here is the number kept in `team`, so reordering the names changes which team a
// number means.
inline constexpr const char* team_names[] = {"Blue", "Red", "Yellow", "Green", "Purple", "Orange", "White", "Black"};
inline constexpr std::uint32_t least_picture_side = 16, most_picture_side = 4096;

struct WindowsOptions {
  // An empty path means the option was not given; main tells a windowed run from a capture by
  // this.
  std::filesystem::path content, visuals, game, compare, snapshot, self_test;
  std::string unit;
  // Also sets the shape of the camera's first framing when a window is shown, not just the
  // picture's size.
  std::uint32_t width = 1280, height = 800;
  std::uint32_t ticks = 0;
  std::uint32_t health = 100;  // percent
  std::size_t detail = 0, team = 0;
  SmokeView smoke = SmokeView::puffs;
  bool help = false;
};

// A refused command line leaves `options` as they were.
bool parse_windows_options(std::span<const std::string> arguments, WindowsOptions& options, std::string& error);

// Team names and ranges are written out by hand, so they have to change along with `team_names`
// and the limits in the parser.
inline constexpr const char* usage =
    "Usage: kry-workbench [--content FOLDER --visuals FOLDER] [--unit KEY] [--game EXECUTABLE]\n"
    "  --compare VISUALS --detail 0|1|2 --team Blue|Red|Yellow|Green|Purple|Orange|White|Black\n"
    "  --smoke puffs|wisps|side-by-side --health 0..100 --ticks 0..18000\n"
    "  --snapshot NEW.png | --self-test NEW_DIRECTORY [--snapshot-size WIDTHxHEIGHT]\n"
    "Captures are hidden, preserve existing files and use the shared renderer.\n";

}  // namespace kry::workbench
