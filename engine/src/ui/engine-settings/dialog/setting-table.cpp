/*
 * Ties each setting of the dialog to its label, its kind of control, its hints and the place in
 * the settings record that it edits. That place is kept as a function which, given a record,
 * returns a typed pointer into it, so one constant table serves whichever record the caller
 * passes. A lookup takes the number of the Setting value as the index of the row, which holds only
 * while table and enum have the same order. Finding a member builds on finding the row, and
 * copying one setting builds on finding the member in both records. The mod is the exception,
 * since it lives in two fields.
 */
#include "ui/engine-settings/dialog/setting-table.h"

#include "base/enum-rows.h"
#include "ui/engine-settings/settings.h"

namespace zq::ui::engine_settings {
namespace {

using S = EngineSettings;
using enum Control;

// The field is a template argument, so own<&S::wheel_zoom> is a plain function without state, and
// its address fits the function pointer in SettingRow. The field's type picks the alternative of
// Member: a bool field gives bool*. A field whose pointer type is not in the variant does not
// compile, so a new kind of field needs an alternative there first.
template <auto member>
Member own(S& settings) {
  return &(settings.*member);
}
// As own, for the fields of the nested game_options. The pointer still leads into the record that
// was passed in, so editing through it changes that record and no other.
template <auto member>
Member game(S& settings) {
  return &(settings.game_options.*member);
}
// As own, for the fields of the nested mod_options.
template <auto member>
Member of_mod(S& settings) {
  return &(settings.mod_options.*member);
}
// For one element of an array among the mod options. The index is fixed at compile time but not
// checked against the array here, so the array must be long enough: the rows below use 0, 1 and 2.
template <auto levels, std::size_t index>
Member level_of_mod(S& settings) {
  // The index binds before the address is taken, so this is the address of one element and not of
  // the whole array.
  return &(settings.mod_options.*levels)[index];
}

using G = GameOptions;
using M = ModOptions;
// Repeats the setting beside its row only so that the compiler can compare the order with the
// enum; setting_row hands out the row alone.
struct PlacedRow {
  Setting setting;
  SettingRow row;
};
// The values stand in the order of SettingRow's fields: label, control, member function, number of
// hint lines, hints. Fields left out take the defaults there, so the game option rows get one hint
// line with no text, and the buttons at the end get no member. The number of hint lines is
// independent of the texts: "Steam Input" has 4 although hints holds two, so it is no bound for
// indexing hints. A part in braces such as {device} stands here as plain text. A new setting needs
// a row here and a value in the enum at the same place.
constexpr PlacedRow rows[] = {
    {Setting::pathfinding_cycles,
     {"Pathfinding cycles",
      slider,
      own<&S::path_search_nodes>,
      1,
      {"More cycles find routes faster but use more CPU."}}},
    {Setting::wheel_zoom,
     {"Mouse wheel zoom", toggle, own<&S::wheel_zoom>, 1, {"Scroll to zoom the battlefield in and out."}}},
    {Setting::escape_opens_menu,
     {"Escape opens the game menu",
      toggle,
      own<&S::escape_opens_menu>,
      2,
      {"The first press clears the selection,", "the second opens the menu."}}},
    {Setting::groups_without_alt,
     {"Select groups without Alt",
      toggle,
      own<&S::select_groups_without_alt>,
      1,
      {"A number key selects its group on its own."}}},
    {Setting::unit_limit,
     {"Unit limit", slider, own<&S::unit_limit>, 2, {"Units each player can have.", "Applies from the next game."}}},
    {Setting::max_frame_rate, {"Maximum frame rate", slider, own<&S::max_fps>, 1, {"Lower it to save power."}}},
    {Setting::anti_aliasing, {"Enhanced anti-aliasing", strip, own<&S::anti_aliasing>, 2}},
    {Setting::screen_size,
     {"Screen size",
      slider,
      own<&S::screen_size>,
      2,
      {"Full screen at this size, or a window of it.", "Applies from the next start."}}},
    {Setting::developer_mode,
     {"Enable Developer Mode",
      toggle,
      own<&S::developer_mode>,
      1,
      {"Your changes to the profile's hacks apply while on."}}},
    {Setting::frame_stats,
     {"Show performance statistics", toggle, own<&S::frame_stats>, 1, {"Frame and tick times over the battlefield."}}},
    {Setting::hardware_acceleration, {"Hardware acceleration", strip, own<&S::hardware_acceleration>, 2}},
    {Setting::vertical_sync,
     {"Vertical sync", toggle, own<&S::vertical_sync>, 1, {"Each frame waits for the display: no tearing."}}},
    {Setting::language,
     {"Language",
      choice,
      own<&S::language>,
      2,
      {"The game's own text and unit names, where its", "data has them in the language."}}},
    {Setting::modern_fonts,
     {"Use modern fonts for game text",
      toggle,
      own<&S::modern_fonts>,
      2,
      {"Modern fonts for in-game text,", "including internationalization."}}},
    {Setting::font_outline,
     {"Font outline", toggle, own<&S::text_outline>, 1, {"A dark edge round each letter of modern text."}}},
    {Setting::font_shadow, {"Font shadow", toggle, own<&S::text_shadow>, 1, {"A dark shadow under modern text."}}},
    {Setting::text_background,
     {"Game text background", toggle, own<&S::text_background>, 1, {"A shaded box behind each line of game text."}}},
    {Setting::text_size, {"Text size", slider, own<&S::text_size>, 2, {"The size of game text in the modern fonts."}}},
    {Setting::touch_drag, {"One-finger drag", strip, own<&S::touch_drag>, 2}},
    {Setting::hold_delay,
     {"Hold delay", slider, own<&S::touch_hold_delay>, 1, {"How long a finger or button is held for a hold."}}},
    {Setting::touch_latches, {"QUEUE and ADD", strip, own<&S::touch_latches>, 2}},
    {Setting::touch_haptics,
     {"Haptics", toggle, own<&S::touch_haptics>, 1, {"A short vibration as a touch control acts."}}},
    {Setting::left_handed_layout,
     {"Left-handed layout",
      toggle,
      own<&S::touch_left_handed>,
      2,
      {"The minimap and the thumb controls on the", "right, the orders on the left."}}},
    {Setting::control_size,
     {"Control size",
      strip,
      own<&S::touch_control_size>,
      2,
      {"The size of the touch controls; the game's own", "screens keep theirs."}}},
    {Setting::pad_scheme, {"Scheme", strip, own<&S::pad_scheme>, 2}},
    {Setting::right_trackpad, {"Right trackpad", strip, own<&S::pad_right_trackpad>, 1}},
    {Setting::pointer_speed,
     {"Pointer speed", slider, own<&S::pad_pointer_speed>, 1, {"How far the pointer moves for a slide."}}},
    {Setting::pointer_acceleration,
     {"Pointer acceleration", strip, own<&S::pad_acceleration>, 1, {"A quick slide moves the pointer further."}}},
    {Setting::trackpad_glide,
     {"Trackpad glide", toggle, own<&S::pad_glide>, 1, {"The pointer keeps moving after a quick flick."}}},
    {Setting::right_stick, {"Right stick", strip, own<&S::pad_right_stick>, 2}},
    {Setting::stick_magnetism,
     {"Magnetism (stick pointer)",
      toggle,
      own<&S::pad_magnetism>,
      1,
      {"The stick pointer settles on a lone unit near it."}}},
    {Setting::gyro_pointer,
     {"Gyro pointer", choice, own<&S::pad_gyro>, 1, {"Turning the controller fine-tunes the pointer."}}},
    {Setting::gyro_speed,
     {"Gyro speed", slider, own<&S::pad_gyro_speed>, 1, {"How far the pointer moves as the controller turns."}}},
    {Setting::pad_haptics,
     {"Haptics", strip, own<&S::pad_haptics>, 1, {"Small ticks and bumps felt through the controller."}}},
    {Setting::button_prompts,
     {"Button prompts", choice, own<&S::pad_prompts>, 1, {"The button pictures the controls and rings show."}}},
    {Setting::pad_left_handed,
     {"Left-handed",
      toggle,
      own<&S::pad_left_handed>,
      2,
      {"Mirrors the roles: the left pad points, the right", "pad moves the map, triggers and grips swap."}}},
    {Setting::steam_input, {"Steam Input", text, nullptr, 4}},
    {Setting::mod,
     {"Mod", toggle, nullptr, 2, {"A mod from a mods folder, or one picked.", "Applies from the next start."}}},
    {Setting::snap_override_key,
     {"Snap override key", slider, of_mod<&M::snap_override_key>, 1, {"Held, a click is not snapped."}}},
    {Setting::autoclick_key,
     {"Autoclick key", slider, of_mod<&M::autoclick_key>, 1, {"Held, a build click lays a line or a ring."}}},
    {Setting::rotate_build_key,
     {"Rotate build key", slider, of_mod<&M::rotate_build_key>, 1, {"Turns the building being placed."}}},
    {Setting::patrol_hold_position,
     {"Hold position", slider, level_of_mod<&M::patrol_levels, 0>, 1, {"What patrolling builders do."}}},
    {Setting::patrol_maneuver,
     {"Maneuver", slider, level_of_mod<&M::patrol_levels, 1>, 1, {"What patrolling builders do."}}},
    {Setting::patrol_roam, {"Roam", slider, level_of_mod<&M::patrol_levels, 2>, 1, {"What patrolling builders do."}}},
    {Setting::guard_hold_position,
     {"Hold position", slider, level_of_mod<&M::guard_levels, 0>, 1, {"What guarding builders do."}}},
    {Setting::guard_maneuver,
     {"Maneuver", slider, level_of_mod<&M::guard_levels, 1>, 1, {"What guarding builders do."}}},
    {Setting::guard_roam, {"Roam", slider, level_of_mod<&M::guard_levels, 2>, 1, {"What guarding builders do."}}},
    {Setting::mex_snap_radius,
     {"Mex snap radius", slider, of_mod<&M::mex_snap_radius>, 1, {"Cells a metal extractor snaps to metal."}}},
    {Setting::wreck_snap_radius,
     {"Wreck snap radius", slider, of_mod<&M::wreck_snap_radius>, 1, {"Cells a reclaim click snaps to a wreck."}}},
    {Setting::optimize_dt_rows,
     {"Optimize DT rows",
      toggle,
      of_mod<&M::optimize_dt_rows>,
      1,
      {"Builds rows of 2x2 walls or towers out of order."}}},
    {Setting::full_rings, {"Full rings", toggle, of_mod<&M::full_rings>, 1, {"Rings include their corners."}}},
    {Setting::accessible_chat,
     {"Accessible chat", toggle, of_mod<&M::accessible_chat>, 1, {"A dark backdrop under each chat line."}}},
    {Setting::resource_bar_background,
     {"Resource bar background", slider, of_mod<&M::resource_bar_background>, 1, {"Behind the resource bar's text."}}},
    {Setting::game_files_installed, {"Installed", button, nullptr, 2}},
    {Setting::game_files_backed_up,
     {"Include in device backups",
      toggle,
      own<&S::game_files_backed_up>,
      2,
      {"After restoring this {device} from a backup,", "add the game files again."}}},
    {Setting::game_files_place, {"Where the files are", text, nullptr, 2}},
    {Setting::your_files,
     {"Your files", folder_buttons, nullptr, 2, {"", "Saved games, screenshots, films and mods."}}},
    {Setting::menu_scaling, {"Menu scaling", strip, own<&S::menu_scaling>, 2}},
    {Setting::native_density,
     {"Native pixel density",
      toggle,
      own<&S::native_density>,
      2,
      {"The display's own pixel density (Retina on a Mac).", "Applies from the next start."}}},
    {Setting::sound_mode, {"Sound mode", slider, game<&G::sound_mode>}},
    {Setting::effects_volume, {"Effects volume", slider, game<&G::effects_volume>}},
    {Setting::music_volume, {"Music volume", slider, game<&G::music_volume>}},
    {Setting::unit_speech_frequency, {"Unit speech frequency", slider, game<&G::unit_speech_frequency>}},
    {Setting::unit_response_text, {"Unit response text", slider, game<&G::unit_response_text>}},
    {Setting::music_playback, {"Music playback", slider, game<&G::music_playback>}},
    {Setting::music_track, {"Music track", slider, game<&G::music_track>}},
    {Setting::track_category, {"Track category", slider, game<&G::track_category>}},
    {Setting::game_speed, {"Game speed", slider, game<&G::game_speed>}},
    {Setting::map_scroll_speed, {"Map scroll speed", slider, game<&G::scroll_speed>}},
    {Setting::message_lines, {"Message lines", slider, game<&G::message_lines>}},
    {Setting::message_duration, {"Message duration", slider, game<&G::message_duration>}},
    {Setting::brightness, {"Brightness", slider, game<&G::brightness>}},
    {Setting::order_mouse_button, {"Order mouse button", slider, game<&G::order_mouse_button>}},
    {Setting::music_enabled, {"Music enabled", toggle, game<&G::music_enabled>}},
    {Setting::unit_speech_enabled, {"Unit speech enabled", toggle, game<&G::unit_speech_enabled>}},
    {Setting::order_acknowledgements, {"Order acknowledgement sounds", toggle, game<&G::acknowledgement_sounds>}},
    {Setting::construction_sounds, {"Construction sounds", toggle, game<&G::construction_sounds>}},
    {Setting::smooth_unit_edges, {"Smooth unit edges", toggle, game<&G::smooth_unit_edges>}},
    {Setting::world_shadows, {"World shadows", toggle, game<&G::world_shadows>}},
    {Setting::surface_shading, {"Surface shading", toggle, game<&G::surface_shading>}},
    {Setting::test_effects_volume, {"Test effects volume", button}},
    {Setting::previous_track, {"Previous music track", button}},
    {Setting::play_track, {"Play selected track", button}},
    {Setting::stop_music, {"Stop music", button}},
    {Setting::next_track, {"Next music track", button}},
};
// The array takes its length from the rows written, so a forgotten row would only make it shorter;
// this turns that into a compile error. It works because count stands last in the enum and so
// equals the number of settings.
static_assert(std::size(rows) == static_cast<std::size_t>(Setting::count));
// The right number of rows is not enough: two swapped rows would pass the check above, and each
// setting would then show the other's label and edit the other's field.
static_assert(base::rows_in_order(rows, &PlacedRow::setting));

}  // namespace

// The returned row lives as long as the program, so callers may keep the reference.
// Setting::wheel_zoom has the value 1, for example, and gives rows[1].
const SettingRow& setting_row(Setting setting) {
  // Static because a reference to it is returned. Its label is empty and its member is null, but
  // its control is the default, toggle, so the control does not tell it from a real row.
  static constexpr SettingRow none{};
  const auto index = static_cast<std::size_t>(setting);
  // Setting::count is itself one past the last row and so gets the empty row, as does a larger
  // number cast to Setting.
  return index < std::size(rows) ? rows[index].row : none;
}

// The pointer leads into the record passed in and must not be used after that record is gone.
// Writing through it changes the record at once.
Member member_of(EngineSettings& settings, Setting setting) {
  const SettingRow& row = setting_row(setting);
  // Rows without a function, such as buttons, texts and the mod, give the first alternative of the
  // variant, std::monostate. Callers must handle it before they follow the pointer.
  return row.member ? row.member(settings) : Member{};
}

// Copies the value of one setting and leaves the rest of the target as it was. For a setting
// without a value, such as a button, it does nothing.
void copy_setting(EngineSettings& to, const EngineSettings& from, Setting setting) {
  // The mod's row has no member function, so without this branch the general way below would find
  // nothing to copy and leave the target's mod unchanged.
  if (setting == Setting::mod) {
    // Both fields are copied together, because a directory from one record beside a picked
    // directory from the other would be a mix that neither record held.
    to.mod_directory = from.mod_directory;
    to.picked_mod_directory = from.picked_mod_directory;
    return;
  }
  // Members are looked up in records that may change; the source is only read.
  const Member source = member_of(const_cast<EngineSettings&>(from), setting);
  // Both pointers come from the same row, so they hold the same alternative and std::get cannot
  // throw. The values are assigned, not the pointers: a changed language string is copied, and the
  // records share nothing afterwards.
  std::visit(
      [&source](auto target) {
        using Pointer = decltype(target);
        // Decided at compile time for each alternative, because std::monostate cannot be
        // dereferenced and the assignment would not compile for it.
        if constexpr (!std::is_same_v<Pointer, std::monostate>) *target = *std::get<Pointer>(source);
      },
      member_of(to, setting));
}

}  // namespace zq::ui::engine_settings
