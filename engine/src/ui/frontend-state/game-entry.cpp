/*
 * Turns the buttons of the single player menu into signals and checks whether a skirmish may
 * start. Both paths leave their signal in state.pending_signal, while sounds, messages, maps and
 * screens are the host's work. start_selected_skirmish counts the players, asks reason_against for
 * an objection, and has the players applied and the preferences saved once there is none.
 */
#include "ui/frontend-state/game-entry.h"

#include <algorithm>
#include <optional>
#include <span>
#include <stdexcept>

namespace zq::ui::frontend_state::game_entry {
namespace {

std::span<const SkirmishSlot> slots_in_use(const SkirmishSettings& settings) {
  if (settings.slot_count > settings.slots.size()) {
    throw std::invalid_argument("skirmish slot count is outside the settings storage");
  }
  return std::span{settings.slots}.first(settings.slot_count);
}

u32 count_controlled(const SkirmishSettings& settings, i32 controller) {
  return static_cast<u32>(std::ranges::count(slots_in_use(settings), controller, &SkirmishSlot::controller));
}

// Answers with the first objection found. select_map goes first, so that a map is chosen before
// its capacity is asked for.
std::optional<Message> reason_against(const State& state, const SkirmishSettings& settings, SkirmishHost& host) {
  if (!host.select_map(settings.map_name)) return Message::no_terrain;
  // Either a human and a computer are needed, or several computers alone; two humans without a
  // computer are refused.
  const bool opponents = human_count(settings) && computer_count(settings);
  if (!opponents && !spectator_skirmish(settings)) return Message::no_opponents;
  if (host.map_player_capacity() < state.player_count) return Message::too_many_players;
  if (all_enabled_players_allied(settings)) return Message::all_allied;
  return std::nullopt;
}

}  // namespace

void handle_single_player_event(State& state, const main_menu::Event& event, SinglePlayerHost& host) {
  if (event.code == main_menu::menu_left) return;
  const auto pressed = [&](Button button) { return host.button_result(event.menu, button); };
  // For buttons that leave the menu. Load game and options don't use it: they set no signal and
  // clear the event's selection.
  const auto leave = [&](Sound sound, u8 signal) {
    host.play_sound(sound, 0);
    state.pending_signal = signal;
    host.select_cursor_animation(cursor::hourglass);
  };
  if (pressed(Button::new_campaign)) {
    leave(Sound::big_button, signal::new_campaign);
  } else if (pressed(Button::skirmish)) {
    leave(Sound::skirmish, signal::skirmish);
  } else if (pressed(Button::load_game)) {
    host.play_sound(Sound::big_button, 0);
    host.select_cursor_animation(cursor::hourglass);
    host.open_load_game();
    host.clear_event_selection(event.menu);
  } else if (pressed(Button::options)) {
    host.play_sound(Sound::options, 0);
    host.clear_event_selection(event.menu);
    host.select_cursor_animation(cursor::hourglass);
    host.open_options();
  } else if (pressed(Button::previous_menu)) {
    leave(Sound::previous, signal::back);
  } else if (pressed(Button::any_mission)) {
    leave(Sound::any_mission, signal::any_mission);
  } else {
    host.clear_event_selection(event.menu);
  }
}

u32 computer_count(const SkirmishSettings& settings) { return count_controlled(settings, controller::computer); }
u32 human_count(const SkirmishSettings& settings) { return count_controlled(settings, controller::human); }

bool spectator_skirmish(const SkirmishSettings& settings) {
  return human_count(settings) == 0 && computer_count(settings) > 1;
}

bool all_enabled_players_allied(const SkirmishSettings& settings) {
  const auto slots = slots_in_use(settings);
  // The first slot in an alliance sets the group that the others must share: 2, 2 and a closed
  // slot give true, while 2, 2 and 5 give false, since 5 is no alliance. With nobody allied the
  // answer is false too.
  const auto first = std::ranges::find_if(
      slots, [](const SkirmishSlot& slot) { return slot.enabled() && slot.ally_group != no_alliance; });
  return first != slots.end() && std::ranges::all_of(slots, [&](const SkirmishSlot& slot) {
           return !slot.enabled() || slot.ally_group == first->ally_group;
         });
}

bool start_selected_skirmish(State& state, const SkirmishSettings& settings, MenuHandle menu, SkirmishHost& host) {
  // A slot count that is too large throws here, before any sound or change of state.
  const u32 players = human_count(settings) + computer_count(settings);
  host.play_sound(Sound::big_button, 0);
  // reason_against compares this count with the map's capacity, so it has to be set first. It
  // stays set after a refusal.
  state.player_count = static_cast<u16>(players);
  if (const auto reason = reason_against(state, settings, host)) {
    host.show_frontend_message(host.translate(*reason), 480, 1, 1);
    host.clear_event_selection(menu);
    return false;
  }
  host.apply_skirmish_players();
  reset_mission_results(state);
  host.save_preferences();
  state.pending_signal = signal::launch;
  host.select_cursor_animation(cursor::hourglass);
  return true;
}

void reset_mission_results(State& state) {
  state.mission_results.fill('U');
  state.mission_results_flag = 0;
}

}  // namespace zq::ui::frontend_state::game_entry
