/*
 * Finds the text under a setting, line by line, and fits it to the room there is. shown_hint
 * handles the settings whose text depends on the machine or the player's folders and leaves the
 * rest to plain_hint, which picks from fixed texts by the draft. Texts are translated before
 * placeholders are filled or lines are broken. break_lines counts characters, whereas path_tail
 * measures width.
 */
#include "ui/engine-settings/dialog/hints.h"

#include <algorithm>

#include "data/languages.h"

namespace zq::ui::engine_settings {
namespace {

constexpr std::size_t hint_characters = 50;

// The search goes on behind the inserted value, so a value that contains the placeholder isn't
// replaced again without end. The placeholder must not be empty.
std::string with(std::string text, std::string_view placeholder, std::string_view value) {
  for (std::size_t at = text.find(placeholder); at != text.npos; at = text.find(placeholder, at + value.size()))
    text.replace(at, placeholder.size(), value);
  return text;
}

// While the graphics card draws, what it reaches counts; else the level that was chosen.
std::string_view anti_aliasing_hint(const Dialog& dialog, std::size_t line) {
  const u8 reach = dialog.acceleration.full_reach;
  const auto level = static_cast<u8>(dialog.draft.anti_aliasing);
  // A reach of 0 means that the card doesn't draw, so the hint describes the chosen level instead.
  if (!reach) {
    if (level == 16) return line ? "Needs a fast CPU." : "Units drawn at 16x and scaled down.";
    if (level >= 8) return line ? "Needs a fast CPU." : "Units drawn at 8x and scaled down.";
    return line ? "for smoother edges." : "Units drawn at higher resolution and scaled down";
  }
  if (line) {
    if (reach == 1) return "a level draws it finer for smoother edges.";
    // The window can hold the card below the choice: level 8 with a reach of 4 gets the first
    // text, level 4 with a reach of 4 the second.
    return reach < level ? "the most this window allows, scaled down." : "and scales them down for smoother edges.";
  }
  if (reach >= 16) return "In Full the card draws 16x16 samples a pixel";
  if (reach >= 8) return "In Full the card draws 8x8 samples a pixel";
  if (reach >= 4) return "In Full the card draws 4x4 samples a pixel";
  return reach >= 2 ? "In Full the card draws 2x2 samples a pixel" : "In Full the graphics card draws the view 1:1;";
}

std::string_view plain_hint(const Dialog& dialog, Setting setting, std::size_t line) {
  if (line > 1) return {};
  switch (setting) {
    case Setting::anti_aliasing:
      return anti_aliasing_hint(dialog, line);
    case Setting::hardware_acceleration:
      return acceleration_text(dialog.acceleration, line);
    case Setting::text_size:
      if (line)
        return dialog.draft.modern_fonts ? "Larger sizes are easier to read."
                                         : "The game's own fonts have fixed sizes.";
      break;
    default:
      break;
  }
  const Strip strip = strip_of(setting);
  if (!strip.levels.empty()) {
    const Level& level = strip.levels[strip_level(dialog.draft, setting)];
    // A level's first hint decides for both lines: if it is empty, the row's own hints are used
    // throughout.
    if (!level.hints[0].empty()) return level.hints[line];
  }
  return setting_row(setting).hints[line];
}

std::string line_of(std::string_view text, std::size_t lines, std::size_t line) {
  const std::vector<std::string> broken = break_lines(text, hint_characters, lines);
  return line < broken.size() ? broken[line] : std::string{};
}

bool is_separator(char c) { return c == '/' || c == '\\'; }
// In UTF-8 the bytes 0x80 to 0xBF continue a character: 0xC3 starts one, the 0xA9 behind it
// doesn't.
bool starts_character(char c) { return (static_cast<u8>(c) & 0xC0) != 0x80; }

std::size_t character_length(char lead) {
  const auto byte = static_cast<u8>(lead);
  // The lead byte tells the length: 0xC3 gives 2 and 0xE2 gives 3. A stray continuation byte
  // counts as 1, so the caller still moves on.
  return byte < 0xC0 ? 1 : byte < 0xE0 ? 2 : byte < 0xF0 ? 3 : 4;
}

}  // namespace

std::string translated(std::string_view text) { return std::string{data::languages::interface_text(text)}; }

Lock lock_of(const Locks& locks, Setting setting) {
  switch (setting) {
    case Setting::game_speed:
      return locks.game_speed_lock;
    case Setting::pathfinding_cycles:
      return locks.path_search_lock;
    case Setting::unit_limit:
      return locks.unit_limit_lock;
    case Setting::max_frame_rate:
      return locks.max_fps_lock;
    case Setting::hardware_acceleration:
      return locks.acceleration_lock;
    case Setting::vertical_sync:
      return locks.vertical_sync_lock;
    case Setting::language:
      return locks.language_lock;
    case Setting::text_size:
      return locks.text_size_lock;
    case Setting::mod:
      return locks.mod_lock;
    case Setting::mex_snap_radius:
      return locks.mex_snap_lock;
    case Setting::wreck_snap_radius:
      return locks.wreck_snap_lock;
    case Setting::native_density:
      return locks.native_density_lock;
    default:
      return Lock::none;
  }
}

Locks shown_locks(const Dialog& dialog) {
  Locks locks = dialog.locks;
  // A lock that is already there keeps its own reason. The copy is changed and not dialog.locks,
  // so lock_of on the latter doesn't see this one.
  if (locks.text_size_lock == Lock::none && !dialog.draft.modern_fonts) locks.text_size_lock = Lock::needs_modern_fonts;
  return locks;
}

std::size_t hint_line_count(const Dialog& dialog, Setting setting) {
  if (setting == Setting::max_frame_rate && dialog.steam_deck_rate) return 2;
  return setting_row(setting).hint_lines;
}

Hint shown_hint(const Dialog& dialog, Setting setting, std::size_t line, i32 width, const TextWidth& measure) {
  switch (setting) {
    case Setting::max_frame_rate:
      if (line == 1 && dialog.steam_deck_rate) {
        // Translated with the placeholder still in it, as the text is looked up whole; the number
        // goes in afterwards.
        return {with(translated("Steam Deck: starts at the screen's {rate} fps."), "{rate}",
                     std::to_string(dialog.steam_deck_rate))};
      }
      break;
    case Setting::steam_input: {
      const std::string notice = translated(
          "Steam Input is on: the trackpads and back grips reach the game as Steam's mouse and keys. Turn Steam Input "
          "off for Zaqmire in Steam's controller settings to use them here.");
      // The whole notice is broken anew for each line, and lines past the last come out empty.
      return {line_of(notice, 4, line), true};
    }
    case Setting::game_files_installed:
      return {line == 0 ? dialog.installed_first : line == 1 ? dialog.installed_second : std::string{}};
    case Setting::game_files_backed_up:
      return {with(translated(plain_hint(dialog, setting, line)), "{device}",
                   dialog.device_name.empty() ? translated("device") : dialog.device_name)};
    case Setting::game_files_place:
      return {line_of(dialog.files_place, 2, line)};
    case Setting::your_files:
      if (line == 0) return {dialog.player_folder.empty() ? "" : path_tail(dialog.player_folder, width, measure)};
      if (line == 1 && !dialog.folder_notice.empty()) return {translated(dialog.folder_notice), true};
      break;
    default:
      break;
  }
  return {translated(plain_hint(dialog, setting, line))};
}

// Drops as little as it can from the front. For /data/games/Saves it tries the whole path, then
// .../games/Saves, then .../Saves, and after that cuts into the last name itself. If nothing fits,
// the dots alone are returned, even when they are wider than the room.
std::string path_tail(std::string_view path, i32 width, const TextWidth& measure) {
  while (path.size() > 1 && is_separator(path.back())) path.remove_suffix(1);
  if (measure(path) <= width) return std::string{path};

  const auto shortened = [&](std::size_t from) { return "..." + std::string{path.substr(from)}; };
  std::size_t last_part = 0;
  for (std::size_t i = 1; i < path.size(); ++i) {
    if (!is_separator(path[i])) continue;
    if (std::string text = shortened(i); measure(text) <= width) return text;
    last_part = i + 1;
  }
  for (std::size_t i = last_part; i < path.size(); ++i) {
    // A cut inside a UTF-8 character would leave broken text.
    if (!starts_character(path[i])) continue;
    if (std::string text = shortened(i); measure(text) <= width) return text;
  }
  return "...";
}

std::string mods_folder_line(const Dialog& dialog) {
  if (!dialog.folder_notice.empty()) return dialog.folder_notice;
  std::string_view folder = dialog.player_folder;
  while (folder.ends_with('/')) folder.remove_suffix(1);
  if (folder.empty()) return "in your own Mods folder.";
  // The line has room for its name and that of the folder around it.
  const std::size_t name = folder.rfind('/'), around = name && name != folder.npos ? folder.rfind('/', name - 1) : 0;
  return translated("in") + " " + std::string{around && around != folder.npos ? folder.substr(around + 1) : folder} +
         "/Mods.";
}

std::vector<std::string> break_lines(std::string_view text, std::size_t line_characters, std::size_t lines) {
  constexpr std::string_view menu_mark = "\xE2\x80\xBA";
  std::vector<std::string> result;
  while (result.size() < lines) {
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    if (text.empty()) break;

    std::size_t end = 0, last_space = 0, space_behind_mark = 0;  // 0: none, as a line never begins with one
    for (std::size_t taken = 0; taken < line_characters && end < text.size(); ++taken) {
      if (text[end] == ' ') {
        last_space = end;
        if (text.substr(0, end).ends_with(menu_mark)) space_behind_mark = end;
      }
      // Steps by whole characters, while end counts bytes; the minimum stops a character cut off
      // at the end of the text from leading past it.
      end = std::min(end + character_length(text[end]), text.size());
    }
    std::size_t break_at = end;
    if (end < text.size()) {
      // A break behind a menu mark is preferred if it leaves the line at least half full: with end
      // at 50, a space at 25 will do and one at 24 won't.
      if (space_behind_mark && space_behind_mark * 2 >= end) {
        break_at = space_behind_mark;
      } else if (last_space && text[end] != ' ') {
        break_at = last_space;
      }
    }
    const std::string_view line = text.substr(0, break_at);
    result.emplace_back(line.substr(0, line.find_last_not_of(' ') + 1));
    text.remove_prefix(break_at);
  }
  return result;
}

}  // namespace zq::ui::engine_settings
