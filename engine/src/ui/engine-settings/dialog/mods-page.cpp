/*
 * Turns the mods a dialog offers into ordered rows, texts and rectangles, and words the question
 * that comes before a switch or a roll back. The order from mod_rows ties it together:
 * place_mod_rows numbers its controls by index in that order, and the ask functions build the
 * order again to turn an index back into a mod. Rows must therefore be placed from the same state
 * of the dialog that the ask functions see. Asking stores the mod and the kind of question in the
 * dialog, where the question functions read them.
 */
#include "ui/engine-settings/dialog/mods-page.h"

#include <algorithm>

#include "base/ascii.h"

namespace zq::ui::engine_settings {
namespace {

constexpr i32 question_width = 276;
constexpr std::size_t question_lines = 5;

// The shorter list decides, so an index below this count is valid in both folders and names.
std::size_t mod_count(const Dialog& dialog) { return std::min(dialog.mods.folders.size(), dialog.mods.names.size()); }

// The last one when several have the same folder.
i32 active_mod(const Dialog& dialog) {
  // An empty folder means the game without a mod. The search runs from the end: with folders a, b,
  // a and a active it answers 2.
  const std::string& active = dialog.mods.active_folder;
  if (active.empty()) return question_without_mod;
  for (std::size_t i = mod_count(dialog); i-- > 0;)
    if (dialog.mods.folders[i] == active) return static_cast<i32>(i);
  return question_without_mod;
}

// What a mod says of itself stays as it is.
std::string in_players_language(const std::string& text) {
  // Exact matches with these texts are translated; any other text is returned unchanged.
  constexpr std::string_view ours[] = {"N/A", "No zqmod.yaml present", "The folder cannot be read",
                                       "The zqmod.yaml cannot be read"};
  return std::ranges::find(ours, text) == std::end(ours) ? text : translated(text);
}

// Checks against the folders alone, so names and details, which may be shorter, still need their
// own check.
bool names_offered_mod(const Dialog& dialog, i32 mod) {
  return mod >= 0 && static_cast<std::size_t>(mod) < dialog.mods.folders.size();
}

// Opens the question by storing its subject in the dialog. Hover, press and drag are cleared so
// that none begun on the list is still recorded once the question stands.
void ask(Dialog& dialog, QuestionKind kind, i32 mod) {
  dialog.question_row = mod;
  dialog.question_kind = kind;
  dialog.question_no_focused = false;
  dialog.hovered = dialog.pressed = control::none;
  dialog.dragging = false;
}

// Works on UTF-8, where continuation bytes have the form 10xxxxxx: bytes go until one of another
// form has gone too. For é, stored as C3 A9, both are removed, so no half character is left.
void drop_last_character(std::string& text) {
  while (!text.empty()) {
    const auto byte = static_cast<u8>(text.back());
    text.pop_back();
    if ((byte & 0xC0) != 0x80) return;
  }
}

// As much of the text as fits with the dots behind it.
std::string with_dots(std::string text, i32 width, const TextWidth& measure) {
  while (!text.empty()) {
    if (std::string shortened = text + "..."; measure(shortened) <= width) return shortened;
    drop_last_character(text);
  }
  // Answered even when the dots alone are wider than the width, and for an empty text.
  return "...";
}

// The last of the lines that are kept tells that some are missing.
void limit_lines(std::vector<std::string>& lines, std::size_t most, const TextWidth& measure) {
  if (lines.size() <= most) return;
  lines.resize(most);
  // With a limit of 0 no line is left to carry the dots, and back() on an empty vector is
  // undefined.
  if (most) lines.back() = with_dots(lines.back(), question_width, measure);
}

}  // namespace

// Example: names Zeta, alpha, Beta with Beta active give the mods 2, none, 1, 0. Beta leads as the
// one played, the game without a mod follows, and alpha sorts before Zeta because case is ignored.
std::vector<ModRow> mod_rows(const Dialog& dialog) {
  const i32 active = active_mod(dialog);
  std::vector<ModRow> rows{{active, true}};
  if (active != question_without_mod) rows.push_back({question_without_mod, false});
  // 2 with an active mod, otherwise 1. The rows before it must stay out of the sort, since
  // question_without_mod is no index into names.
  const auto first_other = static_cast<std::ptrdiff_t>(rows.size());
  for (i32 mod = 0; mod < static_cast<i32>(mod_count(dialog)); ++mod)
    if (mod != active) rows.push_back({mod, false});
  const auto& names = dialog.mods.names;
  // Stable, so mods whose names differ in case alone keep the order of the offer.
  std::stable_sort(rows.begin() + first_other, rows.end(), [&names](const ModRow& a, const ModRow& b) {
    return base::lower(names[static_cast<std::size_t>(a.mod)]) < base::lower(names[static_cast<std::size_t>(b.mod)]);
  });
  return rows;
}

ModRowText mod_row_text(const Dialog& dialog, i32 mod) {
  if (!names_offered_mod(dialog, mod))
    return {translated("No Mod"), "3.1c", translated("The game's own rules, as 3.1c plays them."), true, nullptr};
  const auto index = static_cast<std::size_t>(mod);
  ModRowText text;
  if (index < dialog.mods.names.size()) text.name = dialog.mods.names[index];
  if (index < dialog.mods.details.size()) {
    // Points into the dialog's own vector, so the result must not be used after the dialog is gone
    // or its details change.
    text.details = &dialog.mods.details[index];
    text.has_profile = text.details->has_profile;
    text.version = in_players_language(text.details->version);
    text.description = in_players_language(text.details->description);
  }
  // Fills just what is empty; a version or description that the details do give is kept.
  if (!text.has_profile) {
    if (text.version.empty()) text.version = translated("N/A");
    if (text.description.empty()) text.description = translated("No zqmod.yaml present");
  }
  return text;
}

bool offers_roll_back(const Dialog& dialog, i32 mod) {
  const auto& details = dialog.mods.details;
  return mod >= 0 && static_cast<std::size_t>(mod) < details.size() &&
         !details[static_cast<std::size_t>(mod)].roll_back_from.empty();
}

void place_mod_rows(const Dialog& dialog, ScrolledRows& placed) {
  const Lock lock = dialog.locks.mod_lock;
  const bool locked = lock != Lock::none;
  constexpr i32 spacing = 31, lock_height = 26;
  ScrollArea& area = placed.area;
  area = {{158, 54, 309, 181}, {470, 54, 7, 181}, {467, 54, 12, 181}, 150};
  // The lock text takes 26 pixels at the top, so the view goes from 181 to 155 high and a page
  // step from 150 to 124.
  if (locked) {
    for (SourceRect* rect : {&area.view, &area.bar, &area.bar_hit}) {
      rect->y += lock_height;
      rect->height -= lock_height;
    }
    area.page_step -= lock_height;
  }

  i32 top = area.view.y;
  const std::size_t count = mod_rows(dialog).size();
  for (std::size_t i = 0; i < count; ++i, top += spacing) {
    Row row;
    row.setting = Setting::mod;
    // The index in mod_rows is the offset from first_row; ask_to_switch relies on this to find the
    // mod again.
    row.control = control::first_row + static_cast<i32>(i);
    row.lock = lock;
    row.top = top;
    row.height = spacing;
    row.label_rect = {186, top + 1, 277, 16};
    row.value_rect = {186, top + 3, 277, 12};
    row.hint_rects[0] = {186, top + 15, 277, 12};
    row.hint_lines = 1;
    row.control_rect = {158, top, 309, 28};
    placed.rows.push_back(row);
  }
  // Boxes are 28 high in steps of 31, so the gap of 3 behind the last one is taken off. Two
  // unlocked rows start at 54 and 85, which gives 116 - 3 = 113.
  placed.bottom = top - 3;
}

// Measured from the lower right corner of the row's box, so it scrolls with it: a box at x 158,
// 309 wide, puts the button at 403 to 463, 4 pixels from the edge.
SourceRect roll_back_button(const Row& row) {
  const SourceRect& box = row.control_rect;
  return {box.x + box.width - 64, box.y + box.height - 15, 60, 12};
}

// Numbers run on behind the rows: with 3 rows the folder is first_row + 3 and the roll back
// buttons are first_row + 4 to first_row + 6.
i32 mods_folder_control(const ScrolledRows& rows) { return control::first_row + static_cast<i32>(rows.rows.size()); }
i32 roll_back_control(const ScrolledRows& rows, std::size_t row) {
  return mods_folder_control(rows) + 1 + static_cast<i32>(row);
}
std::optional<std::size_t> roll_back_row(const ScrolledRows& rows, i32 control) {
  // Subtracted in 64 bits so that no control number can overflow; what lies outside the buttons
  // answers nothing.
  const i64 row = i64{control} - roll_back_control(rows, 0);
  if (row < 0 || row >= static_cast<i64>(rows.rows.size())) return {};
  return static_cast<std::size_t>(row);
}

std::vector<std::string> mods_lock_lines(const Dialog& dialog, const TextWidth& measure) {
  if (dialog.locks.mod_lock == Lock::none) return {};
  const std::string_view text = dialog.locks.mod_lock == Lock::set_on_command_line
                                    ? "The command line chose this run's mod."
                                    : "Locked during a game. Choose the mod from the main menu.";
  std::vector<std::string> lines = wrap_text(translated(text), geometry::mods_lock_text.width, measure);
  if (lines.size() > 2) lines.resize(2);
  return lines;
}

// Changes the dialog only when it answers true. The row is checked against both the placed rows
// and the current order before either is indexed.
bool ask_to_roll_back(Dialog& dialog, const ScrolledRows& rows, std::size_t row) {
  const std::vector<ModRow> mods = mod_rows(dialog);
  if (row >= rows.rows.size() || rows.rows[row].lock != Lock::none || row >= mods.size() ||
      !offers_roll_back(dialog, mods[row].mod))
    return false;
  ask(dialog, QuestionKind::roll_back, mods[row].mod);
  return true;
}

bool ask_to_switch(Dialog& dialog, const ScrolledRows& rows, i32 control) {
  const Row* row = row_of(rows, control);
  if (!row || row->lock != Lock::none) return false;
  const std::vector<ModRow> mods = mod_rows(dialog);
  const auto index = static_cast<std::size_t>(control - control::first_row);
  // The row being played is refused, as there is nothing to switch to.
  if (index >= mods.size() || mods[index].playing) return false;
  ask(dialog, QuestionKind::switch_mod, mods[index].mod);
  return true;
}

// Both kinds end at x 378 with 5 pixels between the buttons. The wider yes button of a roll back,
// 64 instead of 52, moves this one 12 to the left.
SourceRect question_no_rect(const Dialog& dialog) {
  return {dialog.question_kind == QuestionKind::roll_back ? 257 : 269, 209, 52, 17};
}
SourceRect question_yes_rect(const Dialog& dialog) {
  return dialog.question_kind == QuestionKind::roll_back ? SourceRect{314, 209, 64, 17} : SourceRect{326, 209, 52, 17};
}

std::string question_version_text(const Dialog& dialog, const ModRowText& row) {
  if (dialog.question_kind != QuestionKind::roll_back || !row.details) return row.version;
  const Filling fillings[] = {{"from", row.details->roll_back_from}, {"to", row.details->roll_back_to}};
  return filled("{from} to {to}", fillings);
}

// Gives at most question_lines lines. For a switch to a folder without a profile the warning gets
// its room first: if it wraps to 2 lines, the question keeps 3 and warnings is 2.
QuestionLines question_text_lines(const Dialog& dialog, const TextWidth& measure) {
  const ModRowText row = mod_row_text(dialog, dialog.question_row);
  if (dialog.question_kind == QuestionKind::roll_back && row.details) {
    const Filling fillings[] = {
        {"title", row.name}, {"from", row.details->roll_back_from}, {"to", row.details->roll_back_to}};
    std::string text =
        filled("Roll back {title} to {to}? {from} is kept in its place, and ROLL BACK again brings it back.", fillings);
    const std::string& active = dialog.mods.active_folder;
    // Indexing is valid here because details are set just for a mod within the folders. The reload
    // is mentioned when the mod rolled back is the one being played.
    if (!active.empty() && active == dialog.mods.folders[static_cast<std::size_t>(dialog.question_row)])
      text += " " + translated("The game reloads its data for the mod and returns to the main menu.");
    QuestionLines result{wrap_text(text, question_width, measure), 0};
    limit_lines(result.lines, question_lines, measure);
    return result;
  }

  const Filling title[] = {{"title", row.name}};
  const std::string question = filled(
      "Switch to {title} now? The game reloads its data for the new mod and returns to the main menu. "
      "Your other settings are kept.",
      title);
  QuestionLines result{wrap_text(question, question_width, measure), 0};
  if (row.has_profile) return result;
  std::vector<std::string> warning =
      wrap_text(translated("This folder has no zqmod.yaml, so the game's own rules apply."), question_width, measure);
  // Leaves at least one line for the question itself.
  warning.resize(std::min(warning.size(), question_lines - 1));
  limit_lines(result.lines, question_lines - warning.size(), measure);
  result.warnings = warning.size();
  std::move(warning.begin(), warning.end(), std::back_inserter(result.lines));
  return result;
}

std::string cut_text(std::string_view text, i32 width, const TextWidth& measure) {
  return measure(text) <= width ? std::string{text} : with_dots(std::string{text}, width, measure);
}

// Fills lines greedily, breaking at spaces; runs of spaces count as one. At 10 pixels a character
// and a width of 70, "one two three" becomes "one two" and "three".
std::vector<std::string> wrap_text(std::string_view text, i32 width, const TextWidth& measure) {
  std::vector<std::string> lines;
  std::string line;
  while (!text.empty()) {
    const std::size_t end = std::min(text.find(' '), text.size());
    const std::string_view word = text.substr(0, end);
    // The last word has no space behind it, so the removal is limited to what is left.
    text.remove_prefix(std::min(end + 1, text.size()));
    if (word.empty()) continue;
    std::string longer = line.empty() ? std::string{word} : line + " " + std::string{word};
    if (measure(longer) <= width) {
      line = std::move(longer);
      continue;
    }
    if (!line.empty()) lines.push_back(std::move(line));
    line = cut_text(word, width, measure);
  }
  if (!line.empty()) lines.push_back(std::move(line));
  return lines;
}

// Values are appended to the result and not searched again, so braces within a mod's name stay as
// they are. "{from} to {to}" with 1.2 and 1.1 gives "1.2 to 1.1".
std::string filled(std::string_view text, std::span<const Filling> fillings) {
  const std::string pattern = translated(text);
  std::string result;
  std::size_t at = 0;
  while (at < pattern.size()) {
    const std::size_t open = pattern.find('{', at), close = pattern.find('}', open);
    if (open == pattern.npos || close == pattern.npos) break;
    result.append(pattern, at, open - at);
    const std::string_view name = std::string_view{pattern}.substr(open + 1, close - open - 1);
    const auto found =
        std::find_if(fillings.begin(), fillings.end(), [name](const Filling& filling) { return filling.name == name; });
    // An unknown name stays visible with its braces.
    if (found == fillings.end()) {
      result.append(pattern, open, close + 1 - open);
    } else {
      result += found->value;
    }
    at = close + 1;
  }
  // Adds the rest behind the last placeholder, including an opening brace that is never closed.
  return result.append(pattern, std::min(at, pattern.size()));
}

}  // namespace zq::ui::engine_settings
