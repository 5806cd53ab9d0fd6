/*
 * Opens the dialog in its three kinds and keeps its state consistent when pages or rows come and
 * go. Opening builds a fresh Dialog and moves it in; later the set_ functions take news from the
 * program and answer whether anything changed. Controls are plain numbers whose meaning depends on
 * the page, so hover, press and focus have to be cleared or shifted together with the pages.
 */
#include "ui/engine-settings/dialog/dialog.h"

#include <algorithm>

namespace zq::ui::engine_settings {
namespace {

bool is_offered(const OfferedPages& offered, Page page) {
  return (page != Page::controller || offered.controller) && (page != Page::game_files || offered.game_files) &&
         (page != Page::touch || offered.touch);
}

// When a page goes, nothing may point at it or at its rows any more.
void remove_page(Dialog& dialog, Page page) {
  const bool shown = dialog.page == page;
  // A page entry is dropped wherever it is referred to, but row numbers only if the page was open,
  // as they otherwise belong to another page.
  for (i32* which : {&dialog.hovered, &dialog.pressed, &dialog.focused}) {
    if (*which == page_control(page) || (shown && *which >= control::first_row)) *which = control::none;
  }
  if (shown) show_page(dialog, Page::mods);
}

// Steam's own row comes above the others, or goes.
void shift_controller_rows(Dialog& dialog, bool steam_input) {
  // Keeps focus on the same setting as the rows move: 16 becomes 17 when the row comes and 15
  // again when it goes. Focus on the row that goes stays at 15, the new first row.
  if (dialog.focused >= control::first_row)
    dialog.focused = std::max(dialog.focused + (steam_input ? 1 : -1), control::first_row);
  if (dialog.hovered >= control::first_row) dialog.hovered = control::none;
  if (dialog.pressed >= control::first_row) dialog.pressed = control::none;
  close_choices(dialog);
  dialog.dragging = false;
}

}  // namespace

void open_dialog(Dialog& dialog, const DialogOpening& opening) {
  // The settings handed over may lie in the dialog that is replaced.
  Dialog fresh;
  fresh.initial = fresh.draft = opening.settings;
  fresh.defaults = opening.defaults;
  fresh.locks = opening.locks;
  fresh.acceleration = opening.acceleration;
  fresh.version = opening.version;
  fresh.offered = opening.offered;
  fresh.ceilings = opening.ceilings;
  fresh.system_language = opening.system_language;
  fresh.mods = opening.mods;
  fresh.page = is_offered(opening.offered, opening.page) ? opening.page : Page::mods;

  auto& states = fresh.developer.profile_states;
  states.assign(opening.hack_states.begin(), opening.hack_states.end());
  if (states.empty()) states = data::mod_profile::base_hack_states();
  fresh.developer.open_areas.resize(developer_areas().size());
  fresh.developer.open_hacks.resize(data::mod_profile::standard_hacks().size());
  // Fields that the opening doesn't carry, such as hooks, steam_input and player_folder, fall back
  // to their defaults, so they have to be set after opening.
  dialog = std::move(fresh);
}

void open_mod_options_dialog(Dialog& dialog, const DialogOpening& opening) {
  open_dialog(dialog, opening);
  dialog.kind = DialogKind::mod_options;
  if (dialog.page < Page::mod_keys) dialog.page = Page::mod_keys;
}

void open_language_text_dialog(Dialog& dialog, const DialogOpening& opening) {
  open_dialog(dialog, opening);
  dialog.kind = DialogKind::language_text;
  dialog.page = Page::language;
}

bool set_acceleration_status(Dialog& dialog, const AccelerationStatus& status) {
  if (dialog.acceleration == status) return false;
  dialog.acceleration = status;
  return true;
}

bool set_touch_controls(Dialog& dialog, bool on) {
  if (dialog.offered.touch == on) return false;
  dialog.offered.touch = on;
  // In other kinds the same control number can stand for a different page, and clearing it would
  // take away the wrong hover or focus.
  if (!on && dialog.kind == DialogKind::engine) remove_page(dialog, Page::touch);
  return true;
}

bool set_controller_section(Dialog& dialog, bool controller, bool steam_input) {
  if (dialog.offered.controller == controller && dialog.steam_input == steam_input) return false;
  const bool shown = dialog.kind == DialogKind::engine && dialog.page == Page::controller;
  // Shifts just when the page stays and its first row comes or goes. It compares with the old
  // values, so it runs before they are overwritten.
  if (shown && dialog.offered.controller && controller && dialog.steam_input != steam_input)
    shift_controller_rows(dialog, steam_input);
  dialog.steam_input = steam_input;
  const bool went = dialog.offered.controller && !controller;
  dialog.offered.controller = controller;
  if (went && dialog.kind == DialogKind::engine) remove_page(dialog, Page::controller);
  return true;
}

bool set_folder_notice(Dialog& dialog, std::string_view text) {
  if (dialog.folder_notice == text) return false;
  dialog.folder_notice = text;
  return true;
}

std::span<const Page> dialog_pages(const Dialog& dialog) { return dialog_pages(dialog.kind, dialog.offered); }

// Engine pages and mod pages both count from 0, so a number is unique only within one dialog. It
// must stay below control::restore, which is 11.
i32 page_control(Page page) {
  const i32 number = static_cast<i32>(page);
  return page < Page::mod_keys ? number : number - static_cast<i32>(Page::mod_keys);
}

std::span<const Setting> section_settings(const Dialog& dialog, Page page) {
  if (dialog.hooks && dialog.hooks->rows) return dialog.hooks->rows(dialog.hooks->user_data, page);
  return page == Page::controller && dialog.steam_input ? steam_input_controller_settings() : page_settings(page);
}
std::span<const Setting> section_settings(const Dialog& dialog) { return section_settings(dialog, dialog.page); }

// With hooked rows the page is handled as plain rows, even if it is the mods page.
bool mods_page(const Dialog& dialog) {
  return dialog.kind == DialogKind::engine && dialog.page == Page::mods && !(dialog.hooks && dialog.hooks->rows);
}
bool developer_page(const Dialog& dialog) {
  return dialog.kind == DialogKind::engine && dialog.page == Page::developer && !(dialog.hooks && dialog.hooks->rows);
}

void show_page(Dialog& dialog, Page page) {
  // The old page's list and drag end here, while page_scroll is left alone, so a page comes back
  // where it was.
  close_choices(dialog);
  dialog.page = page;
  dialog.folder_notice.clear();  // it belongs to what was clicked
  dialog.wheel_rest = 0;
  dialog.dragging = false;
}

void close_choices(Dialog& dialog) {
  dialog.open_choice_row = control::none;
  dialog.choice_pressed = -1;
}

}  // namespace zq::ui::engine_settings
