// The settings reach the running match and the next one, and the file that keeps them.
#include <cmath>
#include <fstream>

#include "app/core/options/options.h"
#include "app/core/services/offline-services.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/pacing/frame-pacing.h"
#include "app/match/battle-panels/unit-info.h"
#include "app/match/console/chat-line.h"
#include "app/match/match-clock.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/setup/seats/seating.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/match-entry.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/selection/selected-units.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/main-menu-screen.h"
#include "app/screens/settings/menu-host.h"
#include "app/screens/settings/next-game.h"
#include "checks/engine-settings/settings-check.h"
#include "checks/engine-settings/settings-driver.h"
#include "checks/match-dialogs/panel-clicks.h"
#include "sim/match-runtime/land/routes.h"
#include "sim/match-runtime/match.h"
#include "view/messages.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

using settings::DialogAction;
using settings::EngineSettings;
using ui::frontend_state::initialization::Preferences;

// Of the game's own preferences, those that the dialog has rows for.
auto shared_part(const Preferences& p) {
  // The tuple holds copies, so a result kept from before a change can be compared with the
  // preferences after it.
  return std::tuple{p.fx_volume,      p.music_volume,   p.sound_flags,  p.visual_flags, p.gamma,      p.unit_chat,
                    p.unit_chat_text, p.interface_type, p.scroll_speed, p.text_lines,   p.text_scroll};
}

// Checks the settings against one running match, with a method for each subject. The methods share
// that match and its preferences and run one after another, so each has to leave behind what the
// next expects: no dialog or menu open, and the clock running.
class GameCheck {
 public:
  explicit GameCheck(SettingsDriver& driver) : driver_(driver) {}

  void switch_alt();
  void shared_options();
  void saved_options();
  void wheel_zoom_switch();
  void wheel_zoom_at_pointer();
  void escape();
  void failed_save();
  void next_game();

 private:
  // Looked up at each call because next_game replaces the match, and a kept reference would then
  // point into the old one.
  World& world() const { return runtime_.match->world; }
  WorldView& view() const { return *runtime_.view; }
  // The credit the match is using now, as against base_credit, its own fixed limit. The two differ
  // only while the Pathfinding setting is in force.
  u32 path_credit() const { return runtime_.match->routes->search_jobs.jobs.budget; }
  u32 base_credit() const { return static_cast<u32>(runtime_.match->inputs.limits.path_search_nodes); }
  // Both halves are needed, since in a shared game the menu shows while the clock goes on.
  bool held() const { return match_menu_shown(runtime_) && !match_clock_steps(runtime_); }
  void press_escape() { driver_.tap({SDLK_ESCAPE}); }
  u16 local_unit(const char* otherwise) const;
  i32 scrolled_in_ten_ticks();  // map pixels
  void apply_and_save(const EngineSettings& next, const char* otherwise = "the settings were not saved");
  void cancel_dialog(const char* otherwise);
  void escape_with_command(OrderCommand command, u16 unit, const char* not_held, const char* not_resumed);
  void start_next_skirmish(const char* otherwise);

  SettingsDriver& driver_;
  // The order of these fields matters: runtime_ is initialised from driver_, and the two below
  // from runtime_.
  Runtime& runtime_ = driver_.runtime;
  Preferences& preferences_ = frontend_session(runtime_).preferences;
  PreferenceStore& store_ = runtime_.preferences.make();
};

// Answers the first unit of the local player. Numbers start at 1, and slots with a zero type are
// passed over. Nothing follows the call to fail, so that call must not return.
u16 GameCheck::local_unit(const char* otherwise) const {
  for (u16 number = 1; number < world().unit_count; ++number) {
    const Unit& unit = world().units[number];
    if (unit.type_index && unit.player_id == world().local_player) return number;
  }
  driver_.fail(otherwise);
}

i32 GameCheck::scrolled_in_ten_ticks() {
  // Thirty frames of this length are 333'333'330 nanoseconds, ten ticks at thirty a second.
  constexpr u64 third_of_a_tick = 11'111'111;  // nanoseconds
  MatchCamera& camera = match_camera(runtime_);
  // The scroll starts at the map's origin to have room to the right. Both values are put back when
  // the function ends.
  const base::ScopedValue place{camera.position, MapPoint{}};
  const base::ScopedValue to_the_right{camera.scripted_scroll, 1};
  // One pan comes before the start is noted, so that time passed since the last frame is not
  // counted in the distance.
  pan_match_camera(runtime_);
  const i32 start = camera.position.x;
  for (i32 i = 0; i < 30; ++i) {
    frame_clock(runtime_).frame_time += third_of_a_tick;
    pan_match_camera(runtime_);
  }
  return camera.position.x - start;
}

void GameCheck::apply_and_save(const EngineSettings& next, const char* otherwise) {
  // Has to be read before the new settings are applied, because saving compares the old with the
  // new.
  const EngineSettings before = driver_.live();
  apply_engine_settings(runtime_, next);
  driver_.require(!save_engine_settings(runtime_, before, next), otherwise);
}

// The dialog holds the match while it is open, so the pause is lifted here as well.
void GameCheck::cancel_dialog(const char* otherwise) {
  driver_.require(take_engine_settings_action(runtime_, DialogAction::cancel) && !driver_.is_open(), otherwise);
  resume_match_pause(runtime_);
}

void GameCheck::switch_alt() {
  constexpr u16 bit = ui::frontend_state::initialization::visual::switch_alt;
  // The flag lives twice, in the view of the running match and in the preferences, and the two
  // have to agree.
  const auto follows = [&](bool on) {
    return ((view().display_flags & bit) != 0) == on && ((preferences_.visual_flags & bit) != 0) == on;
  };
  EngineSettings next = driver_.live();
  next.select_groups_without_alt = true;
  apply_and_save(next);
  driver_.require(follows(true), "SwitchAlt did not follow the setting");
  driver_.require(driver_.saved_switch_alt() == 1u, "SwitchAlt was not saved");
  // Clearing is tried as well as setting, since a flag that is only ever added would pass the
  // first half.
  next.select_groups_without_alt = false;
  apply_and_save(next);
  driver_.require(follows(false) && driver_.saved_switch_alt() == 0u, "SwitchAlt was not cleared and saved");
}

void GameCheck::shared_options() {
  // Preferences, file, stored values and speed are all noted before the dialog opens. Cancel is
  // measured against these four below.
  const auto before = shared_part(preferences_);
  const auto file = driver_.saved(), values = store_.values;
  const auto speed = world().speed_setting;
  show_match_pause_menu(runtime_);
  press_panel_gadget(runtime_, "PREFS");
  driver_.require(driver_.is_open() && held(), "Options did not open the shared dialog and hold the game");
  // The draft takes effect while the dialog is still open. The values are therefore looked for in
  // the match before OK or Cancel is chosen.
  driver_.change_draft([](EngineSettings& draft) {
    settings::GameOptions& options = draft.game_options;
    options.sound_mode = 2, options.effects_volume = 11, options.music_volume = 19;
    options.unit_speech_frequency = 1, options.unit_response_text = 2, options.music_playback = 2;
    options.game_speed = 21, options.scroll_speed = 45, options.brightness = 8, options.order_mouse_button = 1;
    options.message_lines = 7, options.message_duration = 14;
    options.music_enabled = options.unit_speech_enabled = options.acknowledgement_sounds = false;
    options.construction_sounds = options.smooth_unit_edges = options.world_shadows = options.surface_shading = false;
  });
  // A second request must leave the open dialog alone. A new dialog would start from the changed
  // settings, and its initial speed would no longer be the one noted above.
  request_engine_settings(runtime_);
  driver_.require(driver_.dialog().initial.game_options.game_speed == speed, "Settings opened a second options dialog");
  // Some values change on the way: a speech frequency of 1 becomes unit_chat 5, response text 2
  // becomes 10, and a speed of 21 runs as 20. A scroll speed of 45 has to move the camera 450 map
  // pixels in ten ticks, give or take the one lost to rounding.
  driver_.require(preferences_.fx_volume == 11 && preferences_.music_volume == 19 && preferences_.unit_chat == 5 &&
                      preferences_.unit_chat_text == 10 && frontend_session(runtime_).placed_sounds &&
                      !match_services(runtime_).offline.gates.unit_speech &&
                      std::abs(scrolled_in_ten_ticks() - 10 * 45) <= 1 &&
                      output_layers(runtime_).gamma.factor == gamma_factor_of_setting(8) &&
                      view().interface_mode == 1 && world().speed_setting == 20,
                  "the shared options did not reach audio, controls, display and game speed");
  // A refresh in this state must not spoil the values that Cancel goes back to, which the speed
  // test below would show.
  refresh_engine_settings_dialog(runtime_);  // the match runs slower than the slider says, by its own limit
  cancel_dialog("Cancel did not close the shared options");
  // Two things at once: the running values are back, and neither the file nor the stored values
  // were touched on the way.
  driver_.require(shared_part(preferences_) == before && world().speed_setting == speed && store_.values == values &&
                      driver_.saved() == file,
                  "Cancel failed to restore the game options or wrote preferences");
}

// Saves a set of options, reads them back as a new start of the program would, and then saves the
// old ones again.
void GameCheck::saved_options() {
  const EngineSettings before = driver_.live();
  EngineSettings next = before;
  settings::GameOptions& options = next.game_options;
  options.effects_volume = 13, options.music_volume = 23, options.unit_speech_frequency = 1;
  options.unit_response_text = 2, options.scroll_speed = 39, options.message_lines = 6, options.message_duration = 12;
  options.brightness = 9, options.order_mouse_button = 1;
  apply_and_save(next, "shared options did not save");
  {
    const auto chosen = shared_part(preferences_);
    // With the preferences emptied and the store filled from the file, the loader can find the
    // chosen values only in what was written. Both are put back at the end of the block.
    const base::ScopedValue forgotten{preferences_, {}};
    const base::ScopedValue from_file{store_.values, driver_.saved()};
    load_frontend_preferences(runtime_);
    // The two single values guard against a comparison of equal but wrong sets: brightness 9 has
    // to arrive as gamma 9, and 6 message lines as text_lines 6.
    driver_.require(shared_part(preferences_) == chosen && preferences_.gamma == 9 && preferences_.text_lines == 6,
                    "the existing restart loader did not read the combined options");
  }
  // Goes through the same save, so the file holds the original options again for the checks that
  // follow.
  apply_and_save(before, "the original options were not restored");
}

void GameCheck::wheel_zoom_switch() {
  MatchCamera& camera = match_camera(runtime_);
  const MapSize view = battlefield_size(runtime_.layout);
  const MapPoint corner = battlefield_corner(runtime_.layout), centre{view.width / 2, view.height / 2};
  // Zoom and target are set alike, so no easing is under way when the switch is turned.
  camera.zoom = camera.target_zoom = 2;
  // Cleared so that an active anchor below can only come from turning the setting off.
  camera.anchor.active = false;
  open_engine_settings_dialog(runtime_, settings::DialogKind::engine);  // without its host, which would take the wheel
  driver_.change_draft([](EngineSettings& draft) { draft.wheel_zoom = false; });
  // Only the target has to be 1 at this point, as the zoom itself gets there over later frames.
  driver_.require(camera.target_zoom == 1 && camera.anchor.active && camera.anchor.screen == centre,
                  "turning the wheel zoom off did not ease to 1x about the centre");
  // The driver wants a place in the window, so the battlefield's corner is added to the point
  // inside it.
  driver_.turn_wheel({corner.x + centre.x, corner.y + centre.y}, 1);
  driver_.require(camera.target_zoom == 1, "the wheel zoomed with the setting off");
  cancel_dialog("Cancel did not close the dialog");
  // Cancel has to bring back two things, the setting and the target of 2 that the switch had
  // replaced.
  driver_.require(driver_.live().wheel_zoom && camera.target_zoom == 2,
                  "Cancel did not bring the wheel zoom and the zoom back");
}

// Follows the map point under an off-centre pointer through a whole zoom, then tries the four
// combinations of wheel direction and the reverse option.
void GameCheck::wheel_zoom_at_pointer() {
  const MatchCamera& camera = match_camera(runtime_);
  const MapSize view = battlefield_size(runtime_.layout);
  // Three quarters across and a third down: a zoom about the centre would move this point and be
  // noticed.
  const MapPoint corner = battlefield_corner(runtime_.layout), offset{view.width * 3 / 4, view.height / 3};
  // The map point under the pointer is the camera's corner, its fraction and the offset divided by
  // the zoom. At a zoom of 2, an offset of 600 is 300 map pixels from the corner.
  const auto ground = [&] {
    const MapPoint at = view_camera(runtime_);
    const FinePoint part = view_offset(runtime_);
    return FinePoint{at.x + part.x + offset.x / f64{camera.zoom}, at.y + part.y + offset.y / f64{camera.zoom}};
  };
  // Measures the target, which answers the wheel at once, so no frames have to pass between two
  // turns.
  const auto zoomed = [&](bool flipped) {  // by how much
    const f32 before = camera.target_zoom;
    driver_.turn_wheel({corner.x + offset.x, corner.y + offset.y}, 1, flipped);
    return camera.target_zoom - before;
  };
  // The camera follows a unit first, so that the wheel has something to break off. Left on,
  // following would move the ground under the pointer.
  begin_match_tracking(runtime_, local_unit("no local unit was available for the cursor-zoom check"));
  const FinePoint before = ground();
  driver_.require(zoomed(false) > 0, "the wheel did not zoom with the setting on");
  driver_.require(!camera.tracking, "the wheel left camera follow active instead of zooming at the cursor");
  // 240 frames of a sixtieth of a second are four seconds for the zoom to settle.
  for (i32 frame = 0; frame < 240; ++frame) {
    frame_clock(runtime_).frame_time += 16'666'667;
    step_match_zoom(runtime_);
  }
  const FinePoint after = ground();
  // The drift is in map pixels and is multiplied by the zoom, so the limit of 5 is in pixels of
  // the window.
  driver_.require(std::max(std::abs(after.x - before.x), std::abs(after.y - before.y)) * camera.zoom <= 5,
                  "the zoom did not stay on the off-centre cursor in the battlefield content");
  driver_.require(zoomed(true) < 0, "a flipped wheel direction did not reverse battlefield zoom");
  driver_.require(zoomed(false) > 0, "a normal wheel direction did not zoom back in");
  // A flipped event and the reverse option each turn the direction round, so together they cancel
  // out and the wheel zooms in again.
  const base::ScopedValue reversed{runtime_.options.reverse_wheel_zoom, true};
  driver_.require(zoomed(false) < 0, "reversed wheel zoom did not zoom out");
  driver_.require(zoomed(true) > 0, "reversed wheel zoom did not preserve the flipped-event convention");
}

// Takes one armed order through a full round: Escape pauses and drops the order, a repeat of the
// held key does nothing, and a new press resumes. The selection has to last through all of it.
void GameCheck::escape_with_command(OrderCommand armed, u16 unit, const char* not_held, const char* not_resumed) {
  const auto selected = [&] { return selected_local_ids(runtime_) == std::vector{unit}; };
  CommandState& command = command_state(runtime_);
  arm_command(runtime_, armed);
  // A pending build also carries a type, and any nonzero one will do, since the test is that
  // Escape sets it back to zero.
  if (armed == OrderCommand::build_site) command.build_type = world().units[unit].type_index;
  driver_.hold({SDLK_ESCAPE});
  driver_.require(!match_clock_steps(runtime_) && selected() && !command_armed(runtime_) && !command.build_type,
                  not_held);
  driver_.require(match_menu_shown(runtime_), "Escape did not show the pause menu");
  // The repeat comes while the menu is already showing. If it counted as a press, holding the key
  // would open and close the menu in turn.
  driver_.tap({SDLK_ESCAPE, 0, true});
  driver_.require(held(), "a held Escape's repeat closed the menu");
  press_escape();
  driver_.require(!match_menu_shown(runtime_) && selected(), not_resumed);
}

// Walks through what Escape does first: the chat line and the unit info panel close without the
// menu, while an armed order is dropped and the menu opens with the same press.
void GameCheck::escape() {
  const u16 unit = local_unit("no local unit to select");
  // Used after a press that closed something else: the menu stayed away and the unit is still
  // selected.
  const auto plays_on = [&] {
    return !match_menu_shown(runtime_) && selected_local_ids(runtime_) == std::vector{unit};
  };
  clear_local_selection(runtime_);
  press_escape();
  driver_.require(held(), "Escape did not hold the game with an old menu preference off");
  press_escape();
  driver_.require(!match_menu_shown(runtime_), "Escape did not resume the game");

  driver_.set(&EngineSettings::escape_opens_menu, true);
  // The flag is set in the world directly, so the view's selection has to be brought in line by
  // the next call.
  world().units[unit].state_flags |= unit_state::selected;
  adopt_selected_units(runtime_);
  escape_with_command(OrderCommand::move, unit, "Escape did not pause with the armed order and preserve selection",
                      "Escape did not resume with selection retained");
  open_chat_line(runtime_);
  press_escape();
  driver_.require(!chat_open(runtime_) && plays_on(), "Escape did not close the chat line first");
  {
    // The info panel opens for the unit under the pointer, so one is put there just for the call.
    const base::ScopedValue hovered{view().hover_unit, unit};
    driver_.require(open_unit_info(runtime_), "F1 did not open the unit info panel");
  }
  press_escape();
  driver_.require(!unit_info_open(runtime_) && plays_on(), "Escape did not close the unit info panel first");
  escape_with_command(OrderCommand::build_site, unit, "Escape did not pause the pending build and retain selection",
                      "Escape did not resume after a pending build");
  {
    // In a shared game the menu may open but the clock must run on, so held() would be the wrong
    // test here.
    const SharedSession shared{runtime_};
    press_escape();
    driver_.require(match_menu_shown(runtime_), "Escape with nothing to clear did not open the menu in a shared game");
    driver_.require(match_clock_steps(runtime_), "the menu Escape opened stopped a shared game");
    press_escape();
    driver_.require(!match_menu_shown(runtime_), "Escape did not close the menu in a shared game");
  }
  // The preference is turned off again before the later checks.
  driver_.set(&EngineSettings::escape_opens_menu, false);
}

// Makes a save fail and expects the dialog to close all the same, with a line in the message log.
void GameCheck::failed_save() {
  const EngineSettings before = driver_.live();
  // A plain file stands where the path needs a folder, so the preferences beneath it cannot be
  // written.
  const std::filesystem::path no_folder = "engine-settings-not-a-folder";
  std::ofstream{no_folder} << "not a folder\n";
  // Emptied first, so that the line found below comes from this save.
  sim::messages::clear_messages(view());
  {
    const base::ScopedValue unwritable{store_.file, no_folder / "preferences.conf"};
    open_engine_settings_dialog(runtime_, settings::DialogKind::engine);
    // Turned over so that there is a change to save.
    driver_.dialog().draft.select_groups_without_alt = !before.select_groups_without_alt;
    take_engine_settings_action(runtime_, DialogAction::ok);
  }
  std::filesystem::remove(no_folder);
  driver_.require(!driver_.is_open(), "a failed save left the dialog open");
  bool told = false;
  // A slot without a line gives null, which is tested before the text is compared.
  for (i32 line = 0; line < sim::messages::line_capacity(view()); ++line) {
    const char* text = sim::messages::message_line(view(), static_cast<u32>(line));
    told |= text && text == std::string_view{"Settings were not saved."};
  }
  driver_.require(told, "a failed save was not reported in the message log");
  // The change was made although its saving failed. By now the store has its own file again, so
  // this both undoes the change and writes to it.
  apply_and_save(before);
  driver_.require(driver_.saved_switch_alt() == u32{before.select_groups_without_alt}, "SwitchAlt was not saved back");
}

// Replaces the running match, after which nothing taken from the old one may be used.
void GameCheck::start_next_skirmish(const char* otherwise) {
  apply_skirmish_players(runtime_);
  driver_.require(runtime_.match != nullptr, otherwise);
  enter_match_view(runtime_);
}

// Some settings count only from the next match. They are set during one game, must leave it alone,
// and are looked for in the one started after it.
void GameCheck::next_game() {
  const EngineSettings before = driver_.live();
  driver_.set(&EngineSettings::path_search_nodes, 2 * settings::standard_path_search_nodes);
  driver_.set(&EngineSettings::unit_limit, 500);
  // Twice the standard is set, yet the running match still uses its base credit.
  driver_.require(path_credit() == base_credit(), "Pathfinding cycles changed the running game");
  driver_.require(next_game_unit_limit(runtime_) == 500, "the unit limit did not set the next game's");
  start_next_skirmish("the next skirmish did not start");
  driver_.require(path_credit() == 2 * base_credit(), "a game played alone did not take the Pathfinding cycles");
  driver_.require(world().units_per_player == 500 && restart_unit_limit(runtime_) == 500,
                  "the next skirmish did not take the unit limit");
  {
    // The second argument makes the session a replay. There the credit falls back to the base,
    // whatever the player has set.
    const SharedSession replay{runtime_, true};
    hold_path_credit(runtime_);
    driver_.require(path_credit() == base_credit(), "a replay did not play at the base path credit");
  }
  // The session has ended with the block above, and asking again must not bring the doubled credit
  // back.
  hold_path_credit(runtime_);
  driver_.require(path_credit() == base_credit(), "a replay left the base path credit");
  // Here the credit is started anew and told that the game is shared, which has to win over the
  // setting.
  start_path_credit(runtime_, true);
  driver_.require(path_credit() == base_credit(), "a shared game did not play at the base path credit");
  // The old settings reach a match only when it starts, so another skirmish is needed to show them
  // and to leave the program with them.
  apply_engine_settings(runtime_, before);
  start_next_skirmish("the last skirmish did not start");
  driver_.require(path_credit() == base_credit() && world().units_per_player == before.unit_limit,
                  "the skirmish did not go back to the settings");
}

}  // namespace

void settings_check::game_obeys(SettingsDriver& driver) {
  const base::ScopedValue keys{driver.keys, std::string{"an event"}};
  // The match may still be paused by whatever came before, and the checks of Escape and the menu
  // expect a running clock.
  resume_match_pause(driver.runtime);
  GameCheck check{driver};
  // The order counts: next_game comes last because it replaces the match the others work on.
  check.switch_alt();
  check.shared_options();
  check.saved_options();
  check.wheel_zoom_switch();
  check.wheel_zoom_at_pointer();
  check.escape();
  check.failed_save();
  check.next_game();
  // A failed requirement ends the run earlier, so this is told only when all eight have passed.
  driver.tell(
      "the maximum frame rate (and --max-fps over it), enhanced anti-aliasing, Vertical sync, the acceleration flags' "
      "lock, Hardware acceleration and its retries, the performance statistics, SwitchAlt, the wheel zoom with Cancel, "
      "Escape's order, a failed save, and the path credit and unit limit of the next game take effect");
}

}  // namespace zq::app
