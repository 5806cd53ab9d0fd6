#include "ui/dialogs/help-lines.h"

#include <algorithm>
#include <optional>

#include "assets/store/asset-store.h"
#include "data/data-layout.h"
#include "formats/tdf.h"
#include "ui/controls/keyboard-profile.h"

namespace zq::ui::frontend_dialogs {
namespace {

constexpr i32 lines_per_page = 17, pages = 3, most_lines = lines_per_page * pages;
constexpr std::size_t most_help_text = 127;

// In braces stand commands of the keyboard, which may lie on other keys now.
const HelpLine built_in[] = {{"Left click", "Select a unit, or order the selected ones"},
                             {"Shift+click", "Queue an order after existing orders"},
                             {"Ctrl+click", "Attack whatever is there, ground or friend"},
                             {"Left drag", "Select units in a rectangle"},
                             {"Right drag", "Drag clear terrain to pan the view"},
                             {"Radar drag", "Pull the yellow frame to pan the view"},
                             {"Wheel", "Zoom over the pointer when enabled"},
                             {"{m}", "Move; works send new units there"},
                             {"{a}", "Attack a unit or the ground"},
                             {"{p}", "Patrol: to and fro, fighting on the way"},
                             {"{g}", "Guard a unit"},
                             {"{r}", "Repair a unit or help to build it"},
                             {"{e}", "Reclaim wrecks, trees and rocks"},
                             {"{c}", "Capture an enemy"},
                             {"{d}", "The commander's great gun (D-gun)"},
                             {"{s}", "Stop the selected units"},
                             {"Esc", "Put a command away; open or leave the menu"},

                             {"Ctrl+{a}", "Select all your units"},
                             {"Ctrl+{c}", "Select and follow your commander"},
                             {"Ctrl+{b}", "Select your mobile builders"},
                             {"Ctrl+{f}", "Select your factories"},
                             {"Ctrl+{v}", "Select your aircraft"},
                             {"Ctrl+{s}", "Select your units visible in the view"},
                             {"Ctrl+{z}", "Select all matching selected types"},
                             {"Ctrl+1..9", "Assign the selection to a group"},
                             {"Alt+1..9", "Recall a group with default mappings"},
                             {"1..9", "Orders, then the building pages"},
                             {"{comma}", "Show the previous build page"},
                             {"{period}", "Show the next build page"},
                             {"Arrows", "Pan the view, as its edges do"},
                             {"{space}", "Center on selection or your commander"},
                             {"{t}", "Follow the selected unit"},
                             {"{n}", "Center on the next unvisited unit"},
                             {"{f3}", "Visit the next unit in the message log"},

                             {"{f1}", "Show details of the pointed unit or item"},
                             {"Shift+{f1}", "Pin the unit under the pointer"},
                             {"{f2}", "Open or resume the pause menu"},
                             {"{f4}", "Everybody's scores, not in campaigns"},
                             {"{tab}", "With other players: allies, control"},
                             {"{h}", "With other players: share with them"},
                             {"Enter", "Write to the other players"},
                             {"{pause}", "Pause the simulation without a menu"},
                             {"+", "Increase game speed when permitted"},
                             {"-", "Decrease game speed when permitted"},
                             {"{grave}", "Show or hide health bars"},
                             {"Ctrl+{d}", "Self-destruct; once more to stop it"},
                             {"Alt+Up/Down", "Tilt; zooming out limits the angle"},
                             {"Alt+Home", "Reset the camera angle and zoom"},
                             {"Ctrl+Shift+C", "Live close-up; Esc ends it"},
                             {"Ctrl+F9", "Take a screenshot"},
                             {"Ctrl+Alt+M", "Put commands on other keys"}};
static_assert(std::size(built_in) <= most_lines, "the last lines would be on no page");

std::string with_keys(std::string text) {
  const std::size_t open = text.find('{'), close = text.find('}');
  if (open == text.npos || close == text.npos) return text;
  const auto command = std::ranges::find(kry::controls::commands(), text.substr(open + 1, close - open - 1),
                                         &kry::controls::Command::id);
  if (command == kry::controls::commands().end()) return text;
  const SDL_Scancode key = physical_key(kry::controls::current_profile(), command->scancode);
  return text.replace(open, close - open + 1, kry::controls::key_label(key));
}

// "Ctrl+A|Select all your units"; a line that begins with the bar goes on with the one before.
HelpLine split(std::string_view text) {
  text = text.substr(0, most_help_text);
  const std::size_t bar = text.find('|');
  if (bar == text.npos) return {std::string{text}, ""};
  return {bar ? std::string{text.substr(0, bar)} : " ", std::string{text.substr(bar + 1)}};
}

// By the number of the line; nothing where the file has none.
using FileLines = std::vector<std::optional<std::string>>;
FileLines read_help_file(const AssetStore& assets) {
  FileLines lines(most_lines);
  const auto file = assets.try_read(data::defs::data_path(data::defs::DataDirectory::gamedata, "help.tdf"));
  formats::tdf::OwnedDocument document;
  if (!file || !document.parse({reinterpret_cast<const char*>(file->bytes.data()), file->bytes.size()})) return lines;
  const auto* help = formats::tdf::find_child(&document.root, "Help");
  for (i32 i = 0; i < most_lines; ++i) {
    const char* line = formats::tdf::find_value(help, ("Line" + std::to_string(i)).c_str());
    if (line) lines[static_cast<std::size_t>(i)] = line;
  }
  return lines;
}

}  // namespace

std::vector<HelpLine> help_lines(const AssetStore& assets, i32 page) {
  if (page < 0 || page >= pages) return {};
  const auto first = static_cast<std::size_t>(page * lines_per_page);
  const FileLines own = read_help_file(assets);
  std::vector<HelpLine> lines;
  if (std::ranges::all_of(own, [](const auto& line) { return !line || line->empty(); })) {
    const std::size_t end = std::min(first + lines_per_page, std::size(built_in));
    for (std::size_t i = first; i < end; ++i) lines.push_back({with_keys(built_in[i].key), built_in[i].description});
    return lines;
  }
  for (std::size_t i = first; i < first + lines_per_page && i < own.size(); ++i) {
    if (own[i]) lines.push_back(split(*own[i]));
  }
  return lines;
}

}  // namespace zq::ui::frontend_dialogs
