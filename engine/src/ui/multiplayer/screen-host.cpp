/*
 * Keeps one main screen open with at most one side panel over it, and moves between them. A press
 * or a frame's tick goes to the handler of the open panel, whose answer is an action; the two
 * follow functions turn that action into the next screen, a side panel or a way out. Screens
 * change through show_screen and show_side_panel, which close the old side panel first. The start
 * of a match is only marked in match_due, and multiplayer_tick hands the lobby over at its end.
 */
#include "ui/multiplayer/screen-host.h"

#include <algorithm>

#include "assets/store/asset-store.h"
#include "data/asset-files.h"
#include "data/definitions/sides.h"
#include "data/match-rules.h"
#include "ui/multiplayer/host-services.h"
#include "ui/multiplayer/panels/loading.h"
#include "ui/multiplayer/room/room-screen.h"
#include "ui/multiplayer/room/teams.h"
#include "ui/multiplayer/screen-input.h"

namespace zq::ui::frontend_multiplayer {
namespace {

// Counted in bytes: a banner of 60 is cut to its first 47, a shorter one is kept whole.
constexpr std::size_t longest_banner = 47;
constexpr u16 plain_unit_limit = 250;

// The stored indices belong to the panel that was open. Kept over a change of panel, they would
// name unrelated controls in the new one, and a release or a second click could land there.
void forget_pointer(ScreenHost& host) {
  host.hold = {};
  host.held_control = host.last_pressed = -1;
}

// May be called with no panel open; then it only clears the panel slot and the pointer state. The
// closing work depends on host.side, so that is cleared after it. host.over is emptied here, so a
// handler must be done with its panel before this runs.
void close_side_panel(ScreenHost& host) {
  if (host.side == SidePanel::restrictions) restrict_close(host.lobby, host.restrictions);
  // A map that was only looked at does not stay selected.
  if (host.side == SidePanel::map_choice) host.lobby.maps.select(local_info(host.lobby).map_name);
  host.side = SidePanel::none;
  host.over = {};
  forget_pointer(host);
}

// The returned panel lives in host.main and is overwritten by the next call. host.screen is set
// before the caller fills the panel in.
Panel& show_screen(ScreenHost& host, MultiplayerScreen screen, const char* layout, const char* picture = nullptr) {
  close_side_panel(host);
  host.main = load_panel(*host.assets, layout, picture, nullptr);
  host.screen = screen;
  return host.main.panel;
}

// The main screen stays loaded beneath and is handed to load_panel. The earlier side panel gets
// its own closing first, so opening one over another undoes a map that was only looked at.
Panel& show_side_panel(ScreenHost& host, SidePanel side, const char* layout, const char* picture = nullptr) {
  close_side_panel(host);
  host.over = load_panel(*host.assets, layout, picture, &host.main);
  host.side = side;
  return host.over.panel;
}

// The session is closed before the hook runs, so the hook finds no multiplayer screen showing.
void return_to_main_menu(ScreenHost& host) {
  multiplayer_close(host);
  if (host.hooks.main_menu) host.hooks.main_menu();
}

// A launch link that has its own way out takes over completely, and nothing is closed here.
// with_reason reaches only that link; without it both values do the same.
void leave_program(ScreenHost& host, bool with_reason) {
  if (const auto& leave = host.lobby.launch_link.leave_launched_game) return leave(with_reason);
  multiplayer_close(host);
  if (host.hooks.quit) host.hooks.quit();
}

// Declared ahead because opening a screen can lead straight on to another action, which opens the
// next.
void follow(ScreenHost& host, ConnectAction action);

void open_providers(ScreenHost& host) {
  providers_open(host.lobby, host.connect, show_screen(host, MultiplayerScreen::providers, "selprov", "selconnect2"));
  connect_show_error_text(host.lobby, host.connect);
  // A launch may have settled the provider already; then the choice is skipped. This comes last
  // because it can replace the screen just filled in.
  if (providers_take_launch(host.lobby, host.connect)) follow(host, ConnectAction::provider_chosen);
}

// chosen_provider must be a valid index into providers, as it is used unchecked.
void open_provider(ScreenHost& host) {
  ConnectState& connect = host.connect;
  switch (provider_kind(connect.providers[static_cast<std::size_t>(connect.chosen_provider)].guid)) {
    case ProviderKind::tcpip:
      tcp_open(host.lobby, connect, show_side_panel(host, SidePanel::address, "tcp"));
      // The address panel is opened even when the launch gave an address, since accepting the
      // address works on that panel.
      if (connect.launch_address) follow(host, tcp_accept_launch_address(host.lobby, connect, host.over.panel));
      return;
    case ProviderKind::modem:
    case ProviderKind::serial:
      return lobby_message(host.lobby, "Modem and serial connections are not available in this build.");
    default:
      // The other services open without an address panel. Success leads to the game list; failure
      // reopens the providers, which show the error text.
      return follow(
          host, connect_open_service(host.lobby, connect, "") ? ConnectAction::game_list : ConnectAction::providers);
  }
}

void open_game_list(ScreenHost& host) {
  // The screen is loaded before game_list_open can refuse, so a refusal has to replace it with the
  // providers.
  if (!game_list_open(host.lobby, host.connect, show_screen(host, MultiplayerScreen::game_list, "selgame")))
    return open_providers(host);
  connect_show_error_text(host.lobby, host.connect);
}

// Units, launch lock and unit limit are put in place before the lobby enters the room. The units
// are loaded only when the list is empty, which is how other functions here ask for a fresh load.
void open_battle_room(ScreenHost& host) {
  if (host.lobby.units.empty()) host.lobby.units = load_units(*host.assets, true);
  host.lobby.launch_locked = lobby_launch_block_active(host.lobby) && host.lobby.launch_link.block->launch_locked;
  // A limit of zero leaves the session's own default as it is.
  if (host.game->units_per_player) host.lobby.session.default_unit_limit = host.game->units_per_player;
  // With no earlier pass on record, the first tick in the room always runs.
  host.room_pass.reset();
  lobby_enter_battleroom(host.lobby, show_screen(host, MultiplayerScreen::battle_room, "lounge2"));
}

// The lobby leaves first and the network after it. A launched game then ends the program instead
// of returning to the game list.
void leave_battle_room(ScreenHost& host) {
  close_side_panel(host);
  lobby_leave_battleroom(host.lobby);
  if (const LobbyNet& net = host.lobby.net; net.leave) net.leave(net.context);
  if (lobby_launch_active(host.lobby)) return leave_program(host, true);
  open_game_list(host);
}

// May replace the open panel or call itself again, so a caller must not go on using the old
// controls afterwards.
void follow(ScreenHost& host, ConnectAction action) {
  switch (action) {
    case ConnectAction::none:
      return;
    case ConnectAction::leave:
      return return_to_main_menu(host);
    case ConnectAction::host_not_found:
      return leave_program(host, true);
    case ConnectAction::settings:
      return host.hooks.options ? host.hooks.options() : void();
    case ConnectAction::provider_chosen:
      return open_provider(host);
    case ConnectAction::providers:
      return open_providers(host);
    case ConnectAction::game_list:
      return open_game_list(host);
    case ConnectAction::new_game:
      new_game_open(host.lobby, host.connect, show_screen(host, MultiplayerScreen::new_game, "newmulti"));
      // With host_now set, the form is opened and hosting follows at once, without a press.
      return follow(host, host.connect.host_now ? ConnectAction::host : ConnectAction::none);
    case ConnectAction::host:
      return connect_host(host.lobby, host.connect) ? open_battle_room(host)
                                                    : lobby_message(host.lobby, "The game could not be created.");
    case ConnectAction::join:
    case ConnectAction::watch:
      // A failed join opens nothing here, and the game list stays on the screen.
      if (connect_join(host.lobby, host.connect, action == ConnectAction::watch)) open_battle_room(host);
  }
}

void follow(ScreenHost& host, LobbyAction action) {
  Lobby& lobby = host.lobby;
  switch (action) {
    case LobbyAction::none:
      return;
    case LobbyAction::leave:
      return leave_battle_room(host);
    case LobbyAction::start:
      // Only marked, because this can run in the middle of a press. Until multiplayer_tick takes
      // the mark, further presses and room passes are refused.
      host.match_due = true;
      return;
    case LobbyAction::choose_map:
      // The panel must be loaded for mapselect_open to fill; if that fails, it is closed again.
      if (!mapselect_open(lobby, host.map_choice,
                          show_side_panel(host, SidePanel::map_choice, "selmap", "dselectmap2")))
        close_side_panel(host);
      return;
    case LobbyAction::view_map:
      return viewmap_open(lobby, show_side_panel(host, SidePanel::map_view, "viewmap"));
    case LobbyAction::restrictions:
      return restrict_open(lobby, host.restrictions, show_side_panel(host, SidePanel::restrictions, "restrict2"));
    case LobbyAction::confirm_removal:
      return confirm_open(lobby, show_side_panel(host, SidePanel::rejection, "yesorno"), lobby.confirm_seat);
  }
}

// True when the panel is to be closed.
bool handle_side_press(ScreenHost& host) {
  Lobby& lobby = host.lobby;
  Panel& panel = host.over.panel;
  switch (host.side) {
    case SidePanel::rejection:
      return confirm_handle_event(lobby, panel);
    case SidePanel::timeout:
      return timeout_handle_event(lobby, panel, host.silent_player);
    case SidePanel::map_view:
      return viewmap_handle_event(lobby, panel);
    case SidePanel::map_choice:
      return mapselect_handle_event(lobby, host.map_choice, panel);
    case SidePanel::restrictions: {
      const RestrictAction action = restrict_handle_event(lobby, host.restrictions, panel);
      if (action == RestrictAction::load || action == RestrictAction::save)
        lobby_message(lobby, "Restriction lists are loaded and saved by the options package.");
      return action == RestrictAction::close;
    }
    case SidePanel::exit: {
      const ExitChoice choice = exit_confirm_handle_event(lobby, panel);
      // Leaving may have closed the panel already. Closing it a second time does no harm, and it
      // is needed when a launch link took over and closed nothing.
      if (choice == ExitChoice::leave) leave_program(host, false);
      return choice != ExitChoice::none;
    }
    default:
      // Only the address panel gets here, as the caller has ruled out none. Its action opens
      // whatever comes next, so the caller is not asked to close anything.
      follow(host, tcp_handle_event(lobby, host.connect, panel));
      return false;
  }
}

void tick_side_panel(ScreenHost& host) {
  Lobby& lobby = host.lobby;
  // A timeout waits while another side panel is open. The player is copied, so the panel keeps to
  // the same one if the lobby's value changes.
  if (host.side == SidePanel::none && lobby.timed_out_player) {
    host.silent_player = lobby.timed_out_player;
    timeout_open(lobby, show_side_panel(host, SidePanel::timeout, "timeout"), host.silent_player);
  }
  if (host.side == SidePanel::timeout && timeout_tick(lobby, host.over.panel, host.silent_player))
    close_side_panel(host);
  if (host.side == SidePanel::rejection && lobby.confirm_seat == no_player)
    close_side_panel(host);  // he has gone by himself
  if (host.side == SidePanel::restrictions) restrict_tick(lobby, host.restrictions, host.over.panel);
}

void tick_battle_room(ScreenHost& host) {
  const u32 now = lobby_now(host.lobby);
  // One pass for each value of lobby_now: if three frames in a row read 120, only the first does
  // the work.
  if (host.match_due || std::exchange(host.room_pass, now) == now) return;
  // Tells the lobby what lies over the room, as lobby_tick is given both panels.
  const LobbyFront front = host.side == SidePanel::none       ? LobbyFront::room
                           : host.side == SidePanel::map_view ? LobbyFront::map_view
                                                              : LobbyFront::other;
  const LobbyAction action = lobby_tick(host.lobby, host.main.panel, front, &host.over.panel);
  // An action may have changed the screen or panel, so the side panel is ticked only when there
  // was none.
  action == LobbyAction::none ? tick_side_panel(host) : follow(host, action);
}

void hand_over_to_match(ScreenHost& host) {
  if (!host.start_match) {
    lobby_message(host.lobby, "The match could not be started: there is no network.");
    return leave_battle_room(host);
  }
  // Neither leave nor close is called on the network, since the match goes on using it. The screen
  // is cleared before start_match, and the ally matrix is brought up to date so that the match
  // receives the current one.
  close_side_panel(host);
  host.screen = MultiplayerScreen::none;
  lobby_update_ally_matrix(host.lobby);
  host.start_match(host.lobby);
}

}  // namespace

// The game is made first because multiplayer_reset dereferences it. The services and the loopback
// network are bound before that reset.
ScreenHost::ScreenHost() : game(std::make_unique<Game>()) {
  game->units_per_player = plain_unit_limit;
  lobby.session.screen_width = screen_width;
  lobby.session.screen_height = screen_height;
  lobby.session.start = {1, 1, 1, 1, 1};
  bind_host_services(*this);
  lobby.net = loopback_lobby_net(loopback);
  multiplayer_reset(*this);
}

ScreenHost::~ScreenHost() = default;

// Built on the first call and kept until the program ends.
ScreenHost& multiplayer_host() {
  static ScreenHost host;
  return host;
}

void multiplayer_bind_net(const LobbyNet& net, ScreenHost& host) {
  // A missing context is what marks a network as empty.
  host.lobby.net = net.context ? net : loopback_lobby_net(host.loopback);
}

// Drops everything read from the earlier assets before anything new is read. With null it stops
// there, and the host is left without maps, units or sides.
void multiplayer_bind_assets(const AssetStore* assets, ScreenHost& host) {
  host.assets = assets;
  host.map_files = assets ? data::campaign::campaign_asset_files(*assets) : data::campaign::CampaignFiles{};
  host.maps = {};
  host.map_hashes.clear();
  host.panel_files.clear();
  host.map.reset();
  host.lobby.units.clear();
  // The name is taken before it is cleared, so the same map can be selected again from the new
  // assets; if it isn't there, the default map is chosen.
  const std::string last_map = std::exchange(host.map_name, {});
  if (!assets) return;
  const auto sides = std::make_unique<data::defs::SideTable>();
  load_side_data(data::defs::asset_files(*assets), *sides, nullptr);
  host.game->side_count = sides->count;
  // Copied because the table is freed on return.
  std::ranges::copy(sides->sides, host.game->sides);
  if (!host.lobby.maps.select(last_map)) select_default_map(host);
}

// Only the pointer is kept, so the rules must outlive their use by this host.
void multiplayer_bind_rules(const data::match_rules::MatchRules* rules, u32 digest, ScreenHost& host) {
  host.lobby.rules = rules;
  host.lobby.rules_digest = digest;
}

void multiplayer_bind_wire_rules(const netgame::WireRules& rules, std::string_view banner, ScreenHost& host) {
  host.lobby.wire_rules = rules;
  host.lobby.banner = banner.substr(0, longest_banner);
}

void multiplayer_bind_lobby_buttons(u8 bits, ScreenHost& host) { host.lobby.lobby_buttons = bits; }

void multiplayer_bind_player_timeout(i32 seconds, ScreenHost& host) {
  // Zero and negative values mean the default, not an endless wait.
  host.lobby.session.player_timeout = seconds > 0 ? seconds : default_player_timeout;
}

void multiplayer_bind_launch_link(const LaunchLink& link, ScreenHost& host) { host.lobby.launch_link = link; }

// Only the loopback network is reset; a bound one is not closed here, which is the work of
// multiplayer_close.
void multiplayer_reset(ScreenHost& host) {
  close_side_panel(host);
  host.screen = MultiplayerScreen::none;
  host.main = {};
  host.match_due = host.connect.waiting = host.connect.exiting = false;
  host.message.clear();
  loopback_reset(host.loopback);
  lobby_reset(host.lobby, *host.game);
  unit_sync_destroy(host.lobby);
  // Set after lobby_reset, so that these values stand whatever the reset leaves.
  host.lobby.extra_spawn = true;
  host.lobby.neutral_seat_offered = false;
}

void multiplayer_open(ScreenHost& host) {
  multiplayer_reset(host);
  open_providers(host);
}

// The main panel and the message are left alone until the next reset or screen.
void multiplayer_close(ScreenHost& host) {
  const LobbyNet& net = host.lobby.net;
  if (net.close) net.close(net.context);
  // The complement is an int, hence the cast back to the flag's width.
  host.game->tick_flags &= static_cast<u8>(~game_flag::network);
  close_side_panel(host);
  host.screen = MultiplayerScreen::none;
}

// Each step looks at the screen afresh: a join finished by the game list's tick gets its first
// room pass in the same frame. The handover is last, so a start from that pass is also met at
// once.
void multiplayer_tick(ScreenHost& host) {
  if (!multiplayer_showing(host)) return;
  tick_held_slider(host);
  if (host.screen == MultiplayerScreen::game_list)
    follow(host, game_list_tick(host.lobby, host.connect, host.main.panel));
  if (host.screen == MultiplayerScreen::battle_room) tick_battle_room(host);
  if (std::exchange(host.match_due, false)) hand_over_to_match(host);
}

void multiplayer_handle_press(ScreenHost& host) {
  Lobby& lobby = host.lobby;
  Panel& panel = host.main.panel;
  if (host.match_due) return;
  // An open side panel takes the press alone, and is closed only after its handler has returned.
  if (host.side != SidePanel::none) return handle_side_press(host) ? close_side_panel(host) : void();
  switch (host.screen) {
    case MultiplayerScreen::providers:
      return follow(host, providers_handle_event(lobby, host.connect, panel));
    case MultiplayerScreen::game_list:
      return follow(host, game_list_handle_event(lobby, host.connect, panel));
    case MultiplayerScreen::new_game:
      return follow(host, new_game_handle_event(lobby, host.connect, panel));
    case MultiplayerScreen::battle_room:
      return follow(host, lobby_handle_event(lobby, panel));
    case MultiplayerScreen::none:
      return;
  }
}

bool multiplayer_request_exit_confirm(ScreenHost& host) {
  if (!multiplayer_showing(host)) return false;
  exit_confirm_open(host.lobby, show_side_panel(host, SidePanel::exit, "yesorno"));
  return true;
}

void multiplayer_reload_unit_headers(ScreenHost& host) {
  // An empty list makes open_battle_room load it again. While the room is open the list is left as
  // it is.
  if (host.screen != MultiplayerScreen::battle_room) host.lobby.units.clear();
}

}  // namespace zq::ui::frontend_multiplayer
