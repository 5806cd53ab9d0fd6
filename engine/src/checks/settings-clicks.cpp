/*
 * Plays a user at the settings dialog, on two levels. Functions that take the Runtime click points
 * of the frame and press keys, so they turn the dialog's pixels into frame points through
 * settings_point. Functions that take a Dialog hand pointer and wheel events straight to it, in
 * its own pixels. Both levels look for their target again after each scroll, because rows move,
 * and both stop after a fixed number of tries. A page has to be open before its settings or mods
 * can be clicked.
 */
#include "checks/settings-clicks.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <stdexcept>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/program/frame.h"
#include "app/screens/settings/dialog-actions.h"
#include "app/screens/settings/match-host.h"
#include "app/screens/settings/menu-host.h"
#include "base/scoped-value.h"
#include "checks/synthetic-clicks.h"
#include "ui/engine-settings/dialog/dialog-input.h"
#include "ui/engine-settings/dialog/mods-page.h"
#include "ui/engine-settings/dialog/rows.h"
#include "ui/engine-settings/drawing/dialog-layout.h"

namespace zq::app {
namespace {

using ui::engine_settings::Dialog;
using ui::engine_settings::SourceRect;

// Asks for the dialog at each use instead of keeping a pointer, so a dialog that has closed
// meanwhile ends in an exception and not in a stale reference.
Dialog& open_dialog(Runtime& runtime) {
  Dialog* dialog = engine_settings_dialog(runtime);
  if (!dialog) throw std::runtime_error("Options did not open");
  return *dialog;
}

// Aims at the middle, with halves rounded down: a part at x 100 and 21 wide is clicked at 110. A
// part 1 wide is clicked at its own x, which click_setting relies on.
void click_part(Runtime& runtime, const SourceRect& part) {
  click_check_point(runtime, settings_point(runtime, part.x + part.width / 2, part.y + part.height / 2));
}

// Compares heights only. A control that the upper or lower edge cuts counts as unseen, so its
// middle can't lie outside the view when it is clicked.
bool seen_whole(const SourceRect& part) {
  const SourceRect& view = ui::engine_settings::geometry::view;
  return part.y >= view.y && part.y + part.height <= view.y + view.height;
}

// Reads the rows anew on each round, since a page key has moved them. A row that starts above the
// view asks for page up; one below it, or no such row at all, asks for page down. After 24 rounds
// the answer is empty.
std::optional<SourceRect> revealed_control(Runtime& runtime, ui::engine_settings::Setting setting) {
  constexpr int most_pages = 24;
  const SourceRect& view = ui::engine_settings::geometry::view;
  for (int page = 0; page < most_pages; ++page) {
    bool above = false;
    const auto rows = open_rows(open_dialog(runtime));
    for (const auto& row : rows.rows) {
      if (row.setting != setting) continue;
      if (seen_whole(row.control_rect)) return row.control_rect;
      above = row.control_rect.y < view.y;
    }
    press_check_key(runtime, above ? SDLK_PAGEUP : SDLK_PAGEDOWN);
    // A key press runs the program, which may have been told to quit by then; scrolling on would
    // be of no use.
    if (runtime.state.quit) throw std::runtime_error("Options scroll ended the fixture");
  }
  return std::nullopt;
}

// In the dialog's own pixels. Scrolls until it is seen; false when it never is.
bool click_control(Dialog& dialog, i32 control) {
  constexpr int most_turns = 256;
  const SourceRect& view = ui::engine_settings::geometry::view;
  for (int turn = 0; turn < most_turns; ++turn) {
    const auto parts = dialog_layout(dialog, nullptr);
    // A control missing from the layout is taken to be out of sight, and the wheel turns one step
    // further below. The limit of 256 turns ends the search for a control that isn't there at all.
    const auto part =
        std::find_if(parts.begin(), parts.end(), [control](const auto& one) { return one.control == control; });
    if (part != parts.end()) {
      const i32 x = part->rect.x + part->rect.width / 2, y = part->rect.y + part->rect.height / 2;
      dialog_pointer_move(dialog, x, y);
      dialog_pointer_down(dialog, x, y);
      dialog_pointer_up(dialog, x, y);
      return true;
    }
    dialog_wheel(dialog, view.x + view.width / 2, view.y + view.height / 2, -1);
  }
  return false;
}

// The place among the rows shown, which can differ from the mod's own number: a mod in the third
// row gives 2.
std::size_t row_of(const Dialog& dialog, i32 mod) {
  const auto rows = mod_rows(dialog);
  const auto row = std::find_if(rows.begin(), rows.end(), [mod](const auto& one) { return one.mod == mod; });
  if (row == rows.end()) throw std::runtime_error("the mod has no row");
  return static_cast<std::size_t>(row - rows.begin());
}

}  // namespace

MapPoint settings_point(const Runtime& runtime, i32 x, i32 y) {
  if (runtime.state.screen != Screen::match) return {menu_dialog_x + x, menu_dialog_y + y};
  // Over a match the dialog is scaled to this rectangle. The point taken is the centre of the
  // dialog's pixel, hence 2x + 1 over twice the width: at double size, pixel 10 lands 21 to the
  // right of the rectangle's edge, at half size 5.
  const auto place = engine_settings_match_rect(runtime);
  return {place.x + (2 * x + 1) * place.width / (2 * ui::engine_settings::dialog_width),
          place.y + (2 * y + 1) * place.height / (2 * ui::engine_settings::dialog_height)};
}

// The dialog has to be there as soon as the request returns, or turning the page throws.
void open_settings_page(Runtime& runtime, ui::engine_settings::Page page) {
  request_engine_settings(runtime);
  turn_settings_page(runtime, page);
}

void turn_settings_page(Runtime& runtime, ui::engine_settings::Page page) {
  click_part(runtime, dialog_list_item(open_dialog(runtime), page));
}

bool reveal_setting(Runtime& runtime, ui::engine_settings::Setting setting) {
  return revealed_control(runtime, setting).has_value();
}

void click_setting(Runtime& runtime, ui::engine_settings::Setting setting, ControlPart part) {
  auto control = revealed_control(runtime, setting);
  if (!control) throw std::runtime_error("Options control never became visible");
  // Uses the full width, so it must come before the next line cuts it to 1. A control at x 200 and
  // 80 wide is clicked at 200 for its left end, 279 for its right end and 240 for its middle.
  if (part == ControlPart::right_end) control->x += control->width - 1;
  if (part != ControlPart::middle) control->width = 1;
  click_part(runtime, *control);
}

// The number is the folder's index in the dialog's list, so it holds only as long as that list
// stays the same.
i32 offered_mod(const Dialog& dialog, const std::string& folder) {
  if (folder.empty()) return ui::engine_settings::question_without_mod;
  const auto& folders = dialog.mods.folders;
  const auto place = std::find(folders.begin(), folders.end(), folder);
  return place == folders.end() ? ui::engine_settings::no_question : static_cast<i32>(place - folders.begin());
}

// Row controls are numbered in sequence from first_row, so the mod in the third row is first_row +
// 2. Throws when the mod has no row.
bool click_mod(Dialog& dialog, i32 mod) {
  return click_control(dialog, ui::engine_settings::control::first_row + static_cast<i32>(row_of(dialog, mod)));
}

bool click_roll_back(Dialog& dialog, i32 mod) {
  return click_control(dialog, roll_back_control(open_rows(dialog), row_of(dialog, mod)));
}

void cancel_settings(Runtime& runtime) { click_part(runtime, ui::engine_settings::geometry::cancel_button); }

void idle_over_settings(Runtime& runtime) {
  constexpr u32 longer_than_a_tick = 40;                                  // milliseconds
  const base::ScopedValue real_time{runtime.options.fixed_clock, false};  // in a check, only ticks make time pass
  // Each wait lasts at least 40 ms of real time, so the three frames span 120 ms or more. The
  // fixed clock comes back when the scoped value goes.
  for (u32 frame = 0; frame < 3; ++frame) {
    SDL_Delay(longer_than_a_tick);
    idle_tick(runtime);
  }
}

}  // namespace zq::app
