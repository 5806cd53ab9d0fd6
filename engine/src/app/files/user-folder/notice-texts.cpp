/*
 * Builds the notices about moved saved games, files that a mod lacks and a game folder that was
 * found. Each function fills in a title, a button label and paragraphs in reading order; it shows
 * and opens nothing itself. Paragraphs with true as their second value hold the folder.
 */
#include "app/files/user-folder/notice-texts.h"

#include "app/core/text/text-paths.h"
#include "app/files/user-folder/earlier-files.h"
#include "app/files/user-folder/user-paths.h"
#include "app/screens/mods/start-gaps.h"

namespace zq::app {

ui::engine_settings::Notice saves_moved_notice(const MovesTold& moves, const std::filesystem::path& saves_folder) {
  // A move that isn't to be told of counts as zero, so both can be added without further checks.
  const MoveCounts saves = moves.saves.value_or(MoveCounts{}), loose = moves.loose_saves.value_or(MoveCounts{});
  const u64 moved = saves.moved + loose.moved, left = saves.left + loose.left;
  ui::engine_settings::Notice notice;
  notice.title = "SAVED GAMES MOVED";
  notice.action_label = "OPEN FOLDER";
  // With nothing moved, the first line introduces the folder for new saved games instead, so the
  // path below it fits either way.
  notice.paragraphs = {
      {moved ? std::to_string(moved) + (moved == 1 ? " saved game has" : " saved games have") + " moved to:"
             : "New saved games go in:"},
      {path_to_utf8(saves_folder), true}};
  if (left) {
    notice.paragraphs.push_back(
        {std::to_string(left) +
         (left == 1 ? " saved game could not be moved, so the game lists it where it is."
                    : " saved games could not be moved, so the game lists them where they are.") +
         " The log says why."});
  }
  // Goes by whether the move is to be told of, not by its counts, so the sentence comes even when
  // every file was left.
  if (moves.saves) notice.paragraphs.push_back({"Screenshots, films and mods now go in the same Zaqmire folder."});
  if (moves.loose_saves) {
    notice.paragraphs.push_back(
        {"Saved games, screenshots and films now go in a folder for each mod, or in default without a mod."});
  }
  return notice;
}

ui::engine_settings::Notice mod_files_missing_notice(const std::string& mod, const ModStartGaps& gaps,
                                                     const std::filesystem::path& mod_folder) {
  ui::engine_settings::Notice notice;
  notice.title = "MOD FILES MISSING";
  notice.action_label = "OPEN MOD FOLDER";
  notice.paragraphs = {{(mod.empty() ? "This mod" : mod) + " is missing files."}};
  if (gaps.no_units) notice.paragraphs.push_back({"None of this mod's units were found."});
  for (const SideCommander& side : gaps.missing_commanders) {
    notice.paragraphs.push_back(
        {"The " + side.side + " commander (" + side.commander + ") isn't in this mod's units."});
  }
  for (const SideFileGap& gap : gaps.missing_side_files) {
    notice.paragraphs.push_back(
        {"The " + gap.side + " side's " + gap.file + " isn't in this mod's files; games show without it."});
  }
  // Both endings lead with a colon to the folder, which therefore has to be the next paragraph.
  notice.paragraphs.push_back({gaps.games_refused()
                                   ? "Its games can't start until the mod's files are added to its folder:"
                                   : "Its games still start. Add the missing files to its folder to show them:"});
  notice.paragraphs.push_back({path_to_utf8(plain_folder(mod_folder)), true});
  return notice;
}

ui::engine_settings::Notice found_notice(const std::string& text) {
  ui::engine_settings::Notice notice;
  notice.title = "GAME FOLDER FOUND";
  notice.action_label = "OPEN FOLDER";
  // Without a line break find gives npos, and substr then takes the whole text as the first
  // paragraph. A break at the very end adds no empty folder line.
  const auto line = text.find('\n');
  notice.paragraphs = {{text.substr(0, line)}};
  if (line != text.npos && line + 1 < text.size()) notice.paragraphs.push_back({text.substr(line + 1), true});
  notice.paragraphs.push_back(
      {"Zaqmire remembers it for later starts; start it with --choose-game-dir to choose another folder."});
  return notice;
}

}  // namespace zq::app
