/*
 * Answers one page of help lines, either from the game's help file or from a built-in table.
 * help_lines reads and parses the file on each call into a fixed number of slots, decides between
 * the two sources for the whole help, and then cuts out the page. Lines from the file are split at
 * a bar into key and description; the built-in ones are already pairs.
 */
#include "ui/dialogs/help-lines.h"

#include <algorithm>
#include <optional>

#include "assets/store/asset-store.h"
#include "data/data-layout.h"
#include "formats/tdf.h"

namespace zq::ui::frontend_dialogs {
namespace {

// Gives 3 * 17 = 51 lines, numbered 0 to 50 over pages 0 to 2. More lines than that, in the file
// or in the table, would not be shown.
constexpr i32 lines_per_page = 17, pages = 3, most_lines = lines_per_page * pages;
constexpr std::size_t most_help_text = 127;

// The position decides the page: the first 17 entries are page 0, so an entry put in the middle
// pushes later ones on.
constexpr std::pair<const char*, const char*> built_in[] = {
    {"Esc", "Pause or resume the game menu"},
    {"Ctrl+A", "Select all your units"},
    {"Left click", "Give an order on the battlefield"},
    {"Shift+click", "Queue an order after existing orders"},
    {"Left drag", "Select units in a rectangle"},
    {"Right drag", "Drag clear terrain to pan the view"},
    {"Radar drag", "Hand cursor: drag the yellow viewport"},
    {"Wheel", "Zoom over the pointer when enabled"},
    {"View edge", "Pan at a battlefield edge when enabled"},
    {"Arrows", "Pan the battlefield view"},
    {"P", "Arm the Patrol order"},
    {"A", "Arm the Attack order"},
    {"S", "Stop the selected units"},
    {"F1", "Show details of the pointed unit or item"},
    {"Shift+F1", "Pin the unit under the pointer"},
    {"F2", "Open or resume the pause menu"},
    {"Space", "Center on selection or your commander"},
    {"Ctrl+C", "Select and follow your commander"},
    {"Ctrl+B", "Select your mobile builders"},
    {"Ctrl+F", "Select your factories"},
    {"Ctrl+V", "Select your aircraft"},
    {"Ctrl+S", "Select your units visible in the view"},
    {"Ctrl+Z", "Select all matching selected types"},
    {"Ctrl+1..9", "Assign the selection to a group"},
    {"Alt+1..9", "Recall a group with default mappings"},
    {"1..9", "Choose a build page with default mappings"},
    {",", "Show the previous build page"},
    {".", "Show the next build page"},
    {"N", "Center on the next unvisited unit"},
    {"Alt+Up/Down", "Tilt; zooming out limits the angle"},
    {"Alt+Home", "Reset the camera angle and zoom"},
    {"F3", "Visit the next unit in the message log"},
    {"Briefing", "Pause menu: read the mission and resume"},
    {"Watch mode", "View only; selection and orders disabled"},
    {"Pause", "Pause the simulation without a menu"},
    {"+ / =", "Increase game speed when permitted"},
    {"-", "Decrease game speed when permitted"},
    {"Ctrl+Shift+C", "Live close-up; Command on Mac, or Esc menu"},
    {"Orbit", "Close-up: rotate above attacked enemies"},
    {"Impacts", "Close-up: switch among hits after they land"},
    {"Fixed POV", "Close-up: drag to orbit, wheel to change distance"}};

// "Ctrl+A|Select all your units"; a line that begins with the bar goes on with the one before.
HelpLine split(std::string_view text) {
  // Cut before the split, so the limit covers key, bar and description together.
  text = text.substr(0, most_help_text);
  const std::size_t bar = text.find('|');
  if (bar == text.npos) return {std::string{text}, ""};
  // A bar at the very start gives a key of one space instead of an empty one: "|and more" becomes
  // " " and "and more". Only the first bar divides; later ones stay in the description.
  return {bar ? std::string{text.substr(0, bar)} : " ", std::string{text.substr(bar + 1)}};
}

// By the number of the line; nothing where the file has none.
using FileLines = std::vector<std::optional<std::string>>;
// The result has all 51 slots even when the file is missing or can't be parsed; they are then
// empty, and the caller needs no separate failure case.
FileLines read_help_file(const AssetStore& assets) {
  FileLines lines(most_lines);
  const auto file = assets.try_read(data::defs::data_path(data::defs::DataDirectory::gamedata, "help.tdf"));
  formats::tdf::OwnedDocument document;
  if (!file || !document.parse({reinterpret_cast<const char*>(file->bytes.data()), file->bytes.size()})) return lines;
  const auto* help = formats::tdf::find_child(&document.root, "Help");
  for (i32 i = 0; i < most_lines; ++i) {
    const char* line = formats::tdf::find_value(help, ("Line" + std::to_string(i)).c_str());
    // Copied into a string, because the document that was parsed ends with this function.
    if (line) lines[static_cast<std::size_t>(i)] = line;
  }
  return lines;
}

}  // namespace

std::vector<HelpLine> help_lines(const AssetStore& assets, i32 page) {
  // Also keeps a negative page from turning into a huge unsigned index below.
  if (page < 0 || page >= pages) return {};
  const auto first = static_cast<std::size_t>(page * lines_per_page);
  const FileLines own = read_help_file(assets);
  std::vector<HelpLine> lines;
  // Judged over all pages, not just the one asked for. A single line with text in the file turns
  // the built-in table off everywhere, so another page may come out empty.
  if (std::ranges::all_of(own, [](const auto& line) { return !line || line->empty(); })) {
    // The table ends within the last page: page 2 begins at 34 and stops at 41, with seven lines.
    const std::size_t end = std::min(first + lines_per_page, std::size(built_in));
    for (std::size_t i = first; i < end; ++i) lines.push_back({built_in[i].first, built_in[i].second});
    return lines;
  }
  for (std::size_t i = first; i < first + lines_per_page && i < own.size(); ++i) {
    // A number that the file lacks leaves no gap, as later lines move up; an entry that is there
    // but empty stays as a blank line.
    if (own[i]) lines.push_back(split(*own[i]));
  }
  return lines;
}

}  // namespace zq::ui::frontend_dialogs
