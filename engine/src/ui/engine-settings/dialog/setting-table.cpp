#include "ui/engine-settings/dialog/setting-table.h"

namespace zq::ui::engine_settings {
namespace {

using S = EngineSettings;
using enum Control;

template <auto member>
Member own(S& settings) {
  return &(settings.*member);
}
template <auto member>
Member game(S& settings) {
  return &(settings.game_options.*member);
}
template <auto member>
Member of_mod(S& settings) {
  return &(settings.mod_options.*member);
}
template <auto levels, std::size_t index>
Member level_of_mod(S& settings) {
  return &(settings.mod_options.*levels)[index];
}

using G = GameOptions;
using M = ModOptions;
constexpr SettingRow rows[] = {
    {"Pathfinding cycles", slider, own<&S::path_search_nodes>, 1, {"More cycles find routes faster but use more CPU."}},
    {"Mouse wheel zoom", toggle, own<&S::wheel_zoom>, 1, {"Scroll to zoom the battlefield in and out."}},
    {"Escape opens the game menu",
     toggle,
     own<&S::escape_opens_menu>,
     2,
     {"The first press clears the selection,", "the second opens the menu."}},
    {"Select groups without Alt",
     toggle,
     own<&S::select_groups_without_alt>,
     1,
     {"A number key selects its group on its own."}},
    {"Unit limit", slider, own<&S::unit_limit>, 2, {"Units each player can have.", "Applies from the next game."}},
    {"Maximum frame rate", slider, own<&S::max_fps>, 1, {"Lower it to save power."}},
    {"Enhanced anti-aliasing", strip, own<&S::anti_aliasing>, 2},
    {"Screen size",
     slider,
     own<&S::screen_size>,
     2,
     {"Full screen at this size, or a window of it.", "Applies from the next start."}},
    {"Enable Developer Mode",
     toggle,
     own<&S::developer_mode>,
     1,
     {"Your changes to the profile's hacks apply while on."}},
    {"Show performance statistics", toggle, own<&S::frame_stats>, 1, {"Frame and tick times over the battlefield."}},
    {"Hardware acceleration", strip, own<&S::hardware_acceleration>, 2},
    {"Vertical sync", toggle, own<&S::vertical_sync>, 1, {"Each frame waits for the display: no tearing."}},
    {"Language",
     choice,
     own<&S::language>,
     2,
     {"The game's own text and unit names, where its", "data has them in the language."}},
    {"Use modern fonts for game text",
     toggle,
     own<&S::modern_fonts>,
     2,
     {"Modern fonts for in-game text,", "including internationalization."}},
    {"Font outline", toggle, own<&S::text_outline>, 1, {"A dark edge round each letter of modern text."}},
    {"Font shadow", toggle, own<&S::text_shadow>, 1, {"A dark shadow under modern text."}},
    {"Game text background", toggle, own<&S::text_background>, 1, {"A shaded box behind each line of game text."}},
    {"Text size", slider, own<&S::text_size>, 2, {"The size of game text in the modern fonts."}},
    {"One-finger drag", strip, own<&S::touch_drag>, 2},
    {"Hold delay", slider, own<&S::touch_hold_delay>, 1, {"How long a finger or button is held for a hold."}},
    {"QUEUE and ADD", strip, own<&S::touch_latches>, 2},
    {"Haptics", toggle, own<&S::touch_haptics>, 1, {"A short vibration as a touch control acts."}},
    {"Left-handed layout",
     toggle,
     own<&S::touch_left_handed>,
     2,
     {"The thumb controls on the right,", "the orders on the left."}},
    {"Control size",
     strip,
     own<&S::touch_control_size>,
     2,
     {"The size of the touch controls; the game's own", "screens keep theirs."}},
    {"Scheme", strip, own<&S::pad_scheme>, 2},
    {"Right trackpad", strip, own<&S::pad_right_trackpad>, 1},
    {"Pointer speed", slider, own<&S::pad_pointer_speed>, 1, {"How far the pointer moves for a slide."}},
    {"Pointer acceleration", strip, own<&S::pad_acceleration>, 1, {"A quick slide moves the pointer further."}},
    {"Trackpad glide", toggle, own<&S::pad_glide>, 1, {"The pointer keeps moving after a quick flick."}},
    {"Right stick", strip, own<&S::pad_right_stick>, 2},
    {"Magnetism (stick pointer)",
     toggle,
     own<&S::pad_magnetism>,
     1,
     {"The stick pointer settles on a lone unit near it."}},
    {"Gyro pointer", choice, own<&S::pad_gyro>, 1, {"Turning the controller fine-tunes the pointer."}},
    {"Gyro speed", slider, own<&S::pad_gyro_speed>, 1, {"How far the pointer moves as the controller turns."}},
    {"Haptics", strip, own<&S::pad_haptics>, 1, {"Small ticks and bumps felt through the controller."}},
    {"Button prompts", choice, own<&S::pad_prompts>, 1, {"The button pictures the controls and rings show."}},
    {"Left-handed",
     toggle,
     own<&S::pad_left_handed>,
     2,
     {"Mirrors the roles: the left pad points, the right", "pad moves the map, triggers and grips swap."}},
    {"Steam Input", text, nullptr, 4},
    {"Mod", toggle, nullptr, 2, {"A mod from a mods folder, or one picked.", "Applies from the next start."}},
    {"Snap override key", slider, of_mod<&M::snap_override_key>, 1, {"Held, a click is not snapped."}},
    {"Autoclick key", slider, of_mod<&M::autoclick_key>, 1, {"Held, a build click lays a line or a ring."}},
    {"Rotate build key", slider, of_mod<&M::rotate_build_key>, 1, {"Turns the building being placed."}},
    {"Hold position", slider, level_of_mod<&M::patrol_levels, 0>, 1, {"What patrolling builders do."}},
    {"Maneuver", slider, level_of_mod<&M::patrol_levels, 1>, 1, {"What patrolling builders do."}},
    {"Roam", slider, level_of_mod<&M::patrol_levels, 2>, 1, {"What patrolling builders do."}},
    {"Hold position", slider, level_of_mod<&M::guard_levels, 0>, 1, {"What guarding builders do."}},
    {"Maneuver", slider, level_of_mod<&M::guard_levels, 1>, 1, {"What guarding builders do."}},
    {"Roam", slider, level_of_mod<&M::guard_levels, 2>, 1, {"What guarding builders do."}},
    {"Mex snap radius", slider, of_mod<&M::mex_snap_radius>, 1, {"Cells a metal extractor snaps to metal."}},
    {"Wreck snap radius", slider, of_mod<&M::wreck_snap_radius>, 1, {"Cells a reclaim click snaps to a wreck."}},
    {"Optimize DT rows", toggle, of_mod<&M::optimize_dt_rows>, 1, {"Lines of 2x2 walls build as a double row."}},
    {"Full rings", toggle, of_mod<&M::full_rings>, 1, {"Rings include their corners."}},
    {"Accessible chat", toggle, of_mod<&M::accessible_chat>, 1, {"A dark backdrop under each chat line."}},
    {"Resource bar background", slider, of_mod<&M::resource_bar_background>, 1, {"Behind the resource bar's text."}},
    {"Installed", button, nullptr, 2},
    {"Include in device backups",
     toggle,
     own<&S::game_files_backed_up>,
     2,
     {"After restoring this {device} from a backup,", "add the game files again."}},
    {"Where the files are", text, nullptr, 2},
    {"Your files", folder_buttons, nullptr, 2, {"", "Saved games, screenshots, films and mods."}},
    {"Menu scaling", strip, own<&S::menu_scaling>, 2},
    {"Native pixel density",
     toggle,
     own<&S::native_density>,
     2,
     {"The display's own pixel density (Retina on a Mac).", "Applies from the next start."}},
    {"Sound mode", slider, game<&G::sound_mode>, 1, {"Spatial: sounds come from where they happen."}},
    {"Effects volume", slider, game<&G::effects_volume>, 1, {"Shots, explosions, units and buttons."}},
    {"Music volume", slider, game<&G::music_volume>, 1, {"That of the main menu's music, too."}},
    {"Unit speech frequency",
     slider,
     game<&G::unit_speech_frequency>,
     1,
     {"How much of what happens units tell aloud."}},
    {"Unit response text", slider, game<&G::unit_response_text>, 1, {"How much of it they also write on the screen."}},
    {"Music playback", slider, game<&G::music_playback>, 1, {"Situation follows the battle; Selected repeats."}},
    {"Music track", slider, game<&G::music_track>, 1, {"The one that plays, or that PLAY starts."}},
    {"Track category", slider, game<&G::track_category>, 1, {"When Situation plays this track."}},
    {"Game speed", slider, game<&G::game_speed>, 1, {"10 is normal. Plus and minus change it, too."}},
    {"Map scroll speed", slider, game<&G::scroll_speed>, 1, {"At the edges of the screen and with the arrow keys."}},
    {"Message lines", slider, game<&G::message_lines>, 1, {"How many messages show over the battlefield."}},
    {"Message duration", slider, game<&G::message_duration>, 1, {"How long a message stays."}},
    {"Brightness", slider, game<&G::brightness>, 1, {"12 shows the colours as they are."}},
    {"Order mouse button",
     slider,
     game<&G::order_mouse_button>,
     1,
     {"The button that tells selected units where to go."}},
    {"Music enabled", toggle, game<&G::music_enabled>, 1, {"In the menus and in battle."}},
    {"Unit speech enabled", toggle, game<&G::unit_speech_enabled>, 1, {"Units answer and report aloud."}},
    {"Order acknowledgement sounds",
     toggle,
     game<&G::acknowledgement_sounds>,
     1,
     {"Units answer aloud when they take an order."}},
    {"Construction sounds", toggle, game<&G::construction_sounds>, 1, {"Builders and factories tell of their work."}},
    {"Smooth unit edges", toggle, game<&G::smooth_unit_edges>, 1, {"Softens the outlines of units."}},
    {"World shadows", toggle, game<&G::world_shadows>, 1, {"Units, buildings and trees cast shadows."}},
    {"Surface shading", toggle, game<&G::surface_shading>, 1, {"What faces away from the light is darker."}},
    {"Test effects volume", button, nullptr, 1, {"Plays a sound at the effects volume."}},
    {"Previous music track", button, nullptr, 1, {"Plays the track before this one."}},
    {"Play selected track", button, nullptr, 1, {"Plays the track chosen above."}},
    {"Stop music", button, nullptr, 1, {"Until a track is played again."}},
    {"Next music track", button, nullptr, 1, {"Plays the track after this one."}},
};
static_assert(std::size(rows) == static_cast<std::size_t>(Setting::count));

}  // namespace

const SettingRow& setting_row(Setting setting) {
  static constexpr SettingRow none{};
  const auto index = static_cast<std::size_t>(setting);
  return index < std::size(rows) ? rows[index] : none;
}

Member member_of(EngineSettings& settings, Setting setting) {
  const SettingRow& row = setting_row(setting);
  return row.member ? row.member(settings) : Member{};
}

void copy_setting(EngineSettings& to, const EngineSettings& from, Setting setting) {
  if (setting == Setting::mod) {
    to.mod_directory = from.mod_directory;
    to.picked_mod_directory = from.picked_mod_directory;
    return;
  }
  // Members are looked up in records that may change; the source is only read.
  const Member source = member_of(const_cast<EngineSettings&>(from), setting);
  std::visit(
      [&source](auto target) {
        using Pointer = decltype(target);
        if constexpr (!std::is_same_v<Pointer, std::monostate>) *target = *std::get<Pointer>(source);
      },
      member_of(to, setting));
}

}  // namespace zq::ui::engine_settings
