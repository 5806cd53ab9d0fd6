// Entering the battle room: the options that it starts with, and the sliders by which the host changes three of them.
#include <algorithm>

#include "ui/multiplayer/room/messages.h"
#include "ui/multiplayer/room/room-screen.h"
#include "ui/multiplayer/room/teams.h"

namespace zq::ui::frontend_multiplayer {
namespace {

// The sliders run in single units, while the setup record holds metal and energy in hundreds: the
// default 1000 is stored as 10.
constexpr u32 default_resources = 1000, resource_range = 10001, resource_step = 100;
constexpr std::size_t longest_return_label = 11;

// A knob has fewer places than there are values: what is shown and sent is the record's value, not the knob's.
void show_slider(Panel& panel, const std::string& name, u32 knob_value, u32 shown, bool move_knob) {
  // The text is set even when the knob stays put or the slider is missing from the panel.
  if (Control* slider = panel_control(panel, name); slider && move_knob)
    scroll_set_value(slider->scroll_bar, knob_value);
  panel_set_text(panel, name + "TEXT", std::to_string(shown));
}

void show_sliders(Panel& panel, const PlayerSetupInfo& setup, bool move_knobs) {
  // The knob counts from the least unit limit, so its place 0 means that limit. A record below the
  // limit is held at 0 instead of wrapping to a huge unsigned value.
  show_slider(panel, "MAXUNITS", static_cast<u32>(std::max(setup.max_units - least_unit_limit, 0)), setup.max_units,
              move_knobs);
  show_slider(panel, "METAL", setup.metal * resource_step, setup.metal * resource_step, move_knobs);
  show_slider(panel, "ENERGY", setup.energy * resource_step, setup.energy * resource_step, move_knobs);
}

// Looks the control up without a null test. It is called from the change handlers, which
// lobby_bind_slider attaches only to a control that it found.
u32 slider_value(const Panel& panel, const char* name) { return scroll_value(panel_control(panel, name)->scroll_bar); }

void commit_sliders(Panel& panel, Lobby& lobby) {
  // The knob is left where the user dragged it. Moving it to the rounded value would pull it back
  // during the drag.
  show_sliders(panel, local_info(lobby), false);
  lobby_send_player_info(lobby);
  lobby_publish_session(lobby);
}

void lobby_on_max_units(Panel& panel, Lobby& lobby) {
  local_info(lobby).max_units = static_cast<u16>(slider_value(panel, "MAXUNITS") + least_unit_limit);
  commit_sliders(panel, lobby);
}

void lobby_on_metal(Panel& panel, Lobby& lobby) {
  // Rounds down to whole hundreds: a knob at 1234 stores 12, and 1200 is shown and sent.
  local_info(lobby).metal = static_cast<u16>(slider_value(panel, "METAL") / resource_step);
  commit_sliders(panel, lobby);
}

void lobby_on_energy(Panel& panel, Lobby& lobby) {
  local_info(lobby).energy = static_cast<u16>(slider_value(panel, "ENERGY") / resource_step);
  commit_sliders(panel, lobby);
}

// A panel without this slider is accepted and simply gets no handler.
void lobby_bind_slider(Panel& panel, const char* name, u32 range, void (*on_change)(Panel&, Lobby&)) {
  Control* slider = panel_control(panel, name);
  if (!slider) return;
  slider->scroll_bar.maximum = range;
  slider->on_change = on_change;
}

void take_launch_block(Lobby& lobby, const LaunchBlock& block) {
  using namespace setup_option;
  SessionRecord& session = lobby.session;
  PlayerSetupInfo& setup = local_info(lobby);
  // A word of 0 leaves the option as it was. Otherwise the option is switched on when the word
  // equals the given value and off for any other.
  const auto choose = [&](u32 word, u32 on, u16 bit) {
    if (word) set_option(setup, bit, word == on);
  };
  // Sets the player's own limit and the session's together, as the slider's range is later taken
  // from the session's.
  if (block.unit_limit) setup.max_units = session.unit_limit = static_cast<u16>(block.unit_limit);
  // Bit 0 is replaced by the block's lock setting and the other session options are kept.
  session.options = static_cast<u16>((session.options & ~1) | block.options_locked);
  // The block counts modes from 1, so 1 to 3 become 0 to 2. Values outside that range change
  // nothing.
  if (block.commander >= 1 && block.commander <= 3) {
    session.start.commander_mode = session.start.second_commander_mode = block.commander - 1;
    set_commander_mode(setup, block.commander - 1);
  }
  if (block.energy) setup.energy = static_cast<u16>(block.energy / resource_step);
  if (block.metal) setup.metal = static_cast<u16>(block.metal / resource_step);
  // Side 1 becomes 0 and any other nonzero value becomes 1.
  if (block.side) setup.side = block.side != 1;
  // Teams also count from 1 in the block: 1 becomes team 0. The change goes through
  // lobby_change_team instead of being written to the player directly.
  if (block.team >= 1 && block.team <= no_team)
    lobby_change_team(lobby, lobby.game->local_player, static_cast<u8>(block.team - 1));
  // Two options share one word: 1 gives line of sight with altitude, 2 gives it without, and 3
  // turns both off.
  if (block.line_of_sight) set_option(setup, line_of_sight, block.line_of_sight < 3);
  choose(block.line_of_sight, 1, altitude_sight);
  choose(block.cheats, 2, cheats);
  choose(block.fixed_locations, 1, fixed_starts);
  choose(block.mapping, 1, mapping);
  choose(block.watching, 2, watchers_allowed);
  if (local_seat_hosts(lobby) && !block.map_name.empty() && lobby.maps.select) lobby.maps.select(block.map_name);
}

// Restores what press_start stored when the last match began. Cheats, fixed starts and watchers
// are not in that record, so they are not restored here.
void take_last_options(Lobby& lobby) {
  const StartRecord& last = lobby.session.start;
  PlayerSetupInfo& setup = local_info(lobby);
  set_commander_mode(setup, last.commander_mode);
  set_option(setup, setup_option::mapping, last.mapping);
  set_option(setup, setup_option::line_of_sight, last.line_of_sight);
  set_option(setup, setup_option::altitude_sight, last.altitude_sight);
}

void choose_options(Lobby& lobby) {
  SessionRecord& session = lobby.session;
  PlayerSetupInfo& setup = local_info(lobby);
  // The host starts from the default each time. A guest keeps a limit that the session already has
  // and takes the default only when it is 0.
  if (local_seat_hosts(lobby) || !session.unit_limit) session.unit_limit = session.default_unit_limit;
  // Raised to the least limit before anything is shown, because the slider works with the
  // difference between the two.
  setup.max_units = session.unit_limit = std::max<u16>(session.unit_limit, least_unit_limit);
  setup.screen_width = static_cast<u16>(session.screen_width);
  setup.screen_height = static_cast<u16>(session.screen_height);
  setup.energy = setup.metal = default_resources / resource_step;
  // Comes after the defaults, so that the block overrides just the values it names. A launch block
  // takes precedence over the last match's options, which are used by a host without one.
  if (lobby_launch_block_active(lobby)) {
    take_launch_block(lobby, *lobby.launch_link.block);
  } else if (local_seat_hosts(lobby)) {
    take_last_options(lobby);
  }
}

void gray_what_is_not_ours(const Lobby& lobby, Panel& panel) {
  // Guests can't change the room's options, and neither can a host whose options are locked.
  const bool hosts = local_seat_hosts(lobby), fixed = !hosts || lobby_options_locked(lobby);
  for (const char* name : {"COMMANDER", "MAPPING", "LOSTYPE", "WATCHING", "CHEATING", "FIXEDLOC", "GAMEOPEN",
                           "MAXUNITS", "METAL", "ENERGY"}) {
    panel_set_grayed(panel, name, fixed);
  }
  // Under a launch the commander choice stays gray even for a host whose other options are open.
  if (lobby_launch_active(lobby)) panel_set_grayed(panel, "COMMANDER", true);
  panel_set_grayed(panel, "RESTRICTIONS", lobby_launch_locked(lobby));
  // The label matches what the press will do: with either condition true, the map button opens a
  // view, not a choice.
  if (!hosts || lobby_launch_locked(lobby)) panel_set_text(panel, "MAP", lobby_translate(lobby, "View Map"));
  for (const ModLobbyButton& button : kModLobbyButtons) {
    panel_set_active(panel, button.name, lobby.lobby_buttons & button.bit);
    panel_set_grayed(panel, button.name, !hosts);
  }
}

void name_the_way_back(const Lobby& lobby, Panel& panel) {
  // A room entered the ordinary way keeps the label that its panel came with.
  if (!lobby.session.from_launcher && !lobby_launch_active(lobby)) return;
  const std::string label = lobby.launch_link.block ? lobby.launch_link.block->return_label : "";
  // The button has room for 11 characters: "Main Menu" with 9 is used, while a longer or empty
  // label gives way to the standard text.
  panel_set_text(
      panel, "PREVMENU",
      label.empty() || label.size() > longest_return_label ? lobby_translate(lobby, "Previous Menu") : label);
}

}  // namespace

void lobby_follow_host_sliders(Lobby& lobby, Panel& panel) {
  const PlayerSetupInfo* host = host_info(lobby);
  // Until the host is known, the player's own values stay.
  if (!host) return;
  PlayerSetupInfo& own = local_info(lobby);
  own.max_units = host->max_units;
  own.metal = host->metal;
  own.energy = host->energy;
  // The knobs are moved here because the change came from the host and not from a drag on this
  // panel.
  show_sliders(panel, own, true);
}

void lobby_enter_battleroom(Lobby& lobby, Panel& panel) {
  // No real count is -1, so the first comparison with an actual player count finds a difference.
  lobby.published_player_count = -1;
  lobby.saved_control_count = 0;
  lobby.start_counter = 0;
  lobby.keepalive_timer = lobby.timeout_restart = lobby_now(lobby);
  // Must precede the slider setup below, which needs the unit limit settled here, and the first
  // send, which carries these options to the others.
  choose_options(lobby);
  unit_sync_create(lobby, local_seat_hosts(lobby));

  gray_what_is_not_ours(lobby, panel);
  name_the_way_back(lobby, panel);
  // Nobody can start yet at this point.
  panel_set_grayed(panel, "START", true);
  panel_set_active(panel, "SYNCHING", false);
  panel_set_active(panel, "battlestart", true);
  panel_set_value(panel, "MESSAGE", max_control_text);
  panel_set_focus(panel, "MESSAGE");
  // The range is the distance from the least limit to the session's, matching the offset that the
  // handler adds back.
  lobby_bind_slider(panel, "MAXUNITS", static_cast<u32>(lobby.session.unit_limit - least_unit_limit),
                    lobby_on_max_units);
  lobby_bind_slider(panel, "METAL", resource_range, lobby_on_metal);
  lobby_bind_slider(panel, "ENERGY", resource_range, lobby_on_energy);
  show_sliders(panel, local_info(lobby), true);

  // A missing map is reported but does not stop the entry; press_start checks for one again.
  if (!lobby_has_map(lobby)) lobby_message(lobby, "Could not find the multiplayer map!!");
  take_selected_map(lobby);
  lobby_send_player_info(lobby);
  lobby_publish_session(lobby);
  lobby_build_rows(lobby, panel);
  lobby_update_status(lobby, panel);
}

}  // namespace zq::ui::frontend_multiplayer
