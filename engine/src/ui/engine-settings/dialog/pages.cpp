/*
 * Holds fixed tables that say which settings stand on a page, how the page is called, and which
 * pages a kind of dialog shows. A page is looked up in one table for its texts and settings. The
 * engine's dialog has its page lists built at compile time, one for each combination of the three
 * optional pages, and dialog_pages picks one by index. The spans handed out point into static
 * data, so they stay valid and nothing is allocated.
 */
#include "ui/engine-settings/dialog/pages.h"

#include <array>

#include "base/enum-rows.h"

namespace zq::ui::engine_settings {
namespace {

using enum Setting;

// The order within these arrays is the order in which page_settings hands the settings out. A
// setting may stand in several of them: control_size, hold_delay and touch_latches are in both the
// touch and the controller rows.
constexpr Setting mods_rows[] = {mod};
constexpr Setting controls_rows[] = {wheel_zoom, groups_without_alt, order_mouse_button};
constexpr Setting common_tweaks_rows[] = {your_files, unit_limit, pathfinding_cycles};
constexpr Setting language_rows[] = {language, modern_fonts, text_size, font_outline, font_shadow, text_background};
constexpr Setting graphics_rows[] = {max_frame_rate,    anti_aliasing, screen_size,    hardware_acceleration,
                                     vertical_sync,     menu_scaling,  native_density, brightness,
                                     smooth_unit_edges, world_shadows, surface_shading};
constexpr Setting audio_rows[] = {sound_mode,
                                  effects_volume,
                                  unit_speech_enabled,
                                  unit_speech_frequency,
                                  order_acknowledgements,
                                  construction_sounds,
                                  test_effects_volume,
                                  music_enabled,
                                  music_volume,
                                  music_playback,
                                  music_track,
                                  track_category,
                                  previous_track,
                                  play_track,
                                  stop_music,
                                  next_track,
                                  unit_response_text};
constexpr Setting gameplay_rows[] = {game_speed, map_scroll_speed, message_lines, message_duration};
constexpr Setting touch_rows[] = {touch_drag,    hold_delay,         touch_latches,
                                  touch_haptics, left_handed_layout, control_size};
// steam_input must stay first, because the controller page leaves out the first entry by position,
// not by name.
constexpr Setting steam_input_controller_rows[] = {
    steam_input,     pad_scheme,      right_trackpad, pointer_speed, pointer_acceleration, trackpad_glide,
    right_stick,     stick_magnetism, gyro_pointer,   gyro_speed,    pad_haptics,          button_prompts,
    pad_left_handed, control_size,    hold_delay,     touch_latches};
constexpr Setting developer_rows[] = {developer_mode, frame_stats};
constexpr Setting game_files_rows[] = {game_files_installed, game_files_backed_up, game_files_place};
constexpr Setting mod_keys_rows[] = {snap_override_key, autoclick_key, rotate_build_key};
constexpr Setting patrolling_rows[] = {patrol_hold_position, patrol_maneuver, patrol_roam};
constexpr Setting guarding_rows[] = {guard_hold_position, guard_maneuver, guard_roam};
constexpr Setting build_tools_rows[] = {optimize_dt_rows, full_rings, mex_snap_radius};
constexpr Setting snap_and_chat_rows[] = {wreck_snap_radius, accessible_chat, resource_bar_background};

// The texts are kept in English and returned untranslated. The span does not own its settings, so
// it has to refer to arrays of static lifetime like those above.
struct PageText {
  std::string_view name, heading;
  std::span<const Setting> settings;
};
// Rows follow the order of the enum Page, which is not the order of the tabs: developer comes
// before game_files here but after it in the engine's dialog.
constexpr base::EnumRow<Page, PageText> pages[] = {
    {Page::mods, {"Mods", "MODS", mods_rows}},
    {Page::controls, {"Controls", "CONTROLS", controls_rows}},
    {Page::common_tweaks, {"Common Tweaks", "COMMON TWEAKS", common_tweaks_rows}},
    {Page::language, {"Language", "LANGUAGE", language_rows}},
    {Page::graphics, {"Graphics", "GRAPHICS", graphics_rows}},
    {Page::audio, {"Audio", "AUDIO", audio_rows}},
    {Page::gameplay, {"Gameplay", "GAMEPLAY", gameplay_rows}},
    {Page::touch, {"Touch", "TOUCH", touch_rows}},
    {Page::controller, {"Controller", "CONTROLLER", std::span{steam_input_controller_rows}.subspan(1)}},
    {Page::developer, {"Developer", "DEVELOPER", developer_rows}},
    {Page::game_files, {"Game files", "GAME FILES", game_files_rows}},
    {Page::mod_keys, {"Keys", "MOD KEYS", mod_keys_rows}},
    {Page::patrolling, {"Patrolling", "PATROLLING BUILDERS", patrolling_rows}},
    {Page::guarding, {"Guarding", "GUARDING BUILDERS", guarding_rows}},
    {Page::build_tools, {"Build tools", "BUILD TOOLS", build_tools_rows}},
    {Page::snap_and_chat, {"Snap & chat", "SNAP & CHAT", snap_and_chat_rows}}};
// Stops the build when a page is added without its row. A new page needs an entry in the enum, a
// row above at the same position and a higher page_count.
static_assert(std::size(pages) == page_count && base::rows_in_order(pages));

const PageText& text_of(Page page) { return base::said_of(pages, page); }

// For each set of offered pages, those of the engine's dialog in order.
struct EnginePages {
  // Room for the largest case: 7 fixed pages, 3 optional ones and the developer page make 11.
  // Entries from count on keep the value Page::mods and must not be shown. Within this struct the
  // name hides the table of page texts.
  std::array<Page, 11> pages{};
  std::size_t count = 0;

  // Runs at compile time, so writing past the array, say after adding a page without enlarging it,
  // is a build error and not a fault at run time.
  constexpr explicit EnginePages(const OfferedPages& offered) {
    for (const Page page :
         {Page::mods, Page::controls, Page::common_tweaks, Page::language, Page::graphics, Page::audio, Page::gameplay})
      pages[count++] = page;
    if (offered.touch) pages[count++] = Page::touch;
    if (offered.controller) pages[count++] = Page::controller;
    if (offered.game_files) pages[count++] = Page::game_files;
    // Added after the optional pages so that it is last in each combination.
    pages[count++] = Page::developer;
  }
};
// The position is a number made of three bits: touch counts 1, controller 2 and game_files 4. The
// entries must keep this order, since dialog_pages computes the index from the same weights.
constexpr std::array<EnginePages, 8> engine_pages{EnginePages{{false, false, false}}, EnginePages{{true, false, false}},
                                                  EnginePages{{false, true, false}},  EnginePages{{true, true, false}},
                                                  EnginePages{{false, false, true}},  EnginePages{{true, false, true}},
                                                  EnginePages{{false, true, true}},   EnginePages{{true, true, true}}};

}  // namespace

std::string_view page_name(Page page) { return text_of(page).name; }
std::string_view page_heading(Page page) { return text_of(page).heading; }
std::span<const Setting> page_settings(Page page) { return text_of(page).settings; }
// The whole array with steam_input in front, while page_settings for Page::controller starts at
// pad_scheme.
std::span<const Setting> steam_input_controller_settings() { return steam_input_controller_rows; }

// What is offered matters for the engine's dialog alone; the other two kinds have a fixed list.
std::span<const Page> dialog_pages(DialogKind kind, const OfferedPages& offered) {
  static constexpr Page of_mod[] = {Page::mod_keys, Page::patrolling, Page::guarding, Page::build_tools,
                                    Page::snap_and_chat};
  static constexpr Page of_language[] = {Page::language};
  if (kind == DialogKind::mod_options) return of_mod;
  if (kind == DialogKind::language_text) return of_language;
  // Touch and game files without a controller give 1 + 0 + 4 = 5, the entry {true, false, true}.
  // Three flags cannot exceed 7, so the index stays within the 8 entries.
  const EnginePages& list = engine_pages[offered.touch + 2u * offered.controller + 4u * offered.game_files];
  // Cut to count, as the array behind it is longer when an optional page is absent.
  return std::span{list.pages}.first(list.count);
}

}  // namespace zq::ui::engine_settings
