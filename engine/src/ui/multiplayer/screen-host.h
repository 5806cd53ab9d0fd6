// The host of the multiplayer screens: which of them is open, and where their answers lead.
#pragma once

#include <memory>

#include "data/campaigns/campaign.h"
#include "data/campaigns/map-list.h"
#include "netgame/loopback-net.h"
#include "netgame/unit-checksums.h"
#include "ui/frontend-renderer/screen-resources.h"
#include "ui/multiplayer/connection-screens.h"
#include "ui/multiplayer/panels/restrictions.h"
#include "ui/multiplayer/panels/side-panels.h"

namespace zq::ui::frontend_multiplayer {

enum class MultiplayerScreen : u8 { none, providers, game_list, new_game, battle_room };
enum class SidePanel : u8 { none, address, rejection, exit, timeout, map_view, map_choice, restrictions };

// A panel with the pictures and fonts that it is drawn in.
struct LoadedPanel {
  Panel panel;
  frontend_renderer::ScreenResources resources;
  bool own_scroll_art = false;
  i32 x = 0, y = 0;  // on the screen
};

// What the screens ask of the program. Each may be missing.
struct ScreenHostHooks {
  std::function<void(const char* name)> play_sound;
  std::function<std::string(const std::string& text)> translate;
  std::function<std::vector<DisplayMode>()> display_modes;
  std::function<std::string()> read_address;
  std::function<void(const std::string& address)> write_address;
  std::function<void()> main_menu, options, quit;
};

struct ScreenHost {
  ScreenHost();
  ~ScreenHost();

  std::unique_ptr<Game> game;
  Lobby lobby;
  ConnectState connect;
  LoopbackNet loopback;  // the network while no other is bound
  ScreenHostHooks hooks;
  // The room is over, and its connection belongs to the match. On the host this is to send the slot table and the
  // launch record; elsewhere that record is `Lobby::launch_record`. Called from `multiplayer_tick` only.
  std::function<void(Lobby&)> start_match;
  std::function<u32()> clock;  // milliseconds, in place of the real ones
  u64 started_ms = 0;

  const AssetStore* assets = nullptr;
  data::campaign::CampaignFiles map_files;
  data::campaign::MapList maps;
  std::unique_ptr<data::campaign::CampaignFile> map;  // the selected one
  std::string map_name, map_description;
  netgame::sync::MapHashCache map_hashes;
  std::vector<std::string> panel_files;
  std::vector<Image> pictures;  // by handle, from 1

  MultiplayerScreen screen = MultiplayerScreen::none;
  SidePanel side = SidePanel::none;
  LoadedPanel main, over;
  MapSelect map_choice;
  RestrictPanel restrictions;
  u32 silent_player = 0;  // whom the timeout panel is about
  bool match_due = false;
  std::optional<u32> room_pass;  // the tick of the last one
  std::string message;           // lies over everything until it is answered

  gui_input::ScrollHold hold;
  i32 held_control = -1, last_pressed = -1;
  u32 last_press_ms = 0;
  bool typing = false;        // the program has asked the system for text
  bool swallow_text = false;  // the letter of a quick key is not typed into the screen that it opens
};

// The program's own. A check that plays two machines makes a second one, and names it in every call.
ScreenHost& multiplayer_host();

// --- What is bound from outside, and outlasts a reset ---

void multiplayer_bind_net(const LobbyNet& net, ScreenHost& host = multiplayer_host());  // an empty one: the loopback
void multiplayer_bind_assets(const AssetStore* assets, ScreenHost& host = multiplayer_host());
void multiplayer_bind_rules(const data::match_rules::MatchRules* rules, u32 digest,
                            ScreenHost& host = multiplayer_host());
void multiplayer_bind_wire_rules(const netgame::WireRules& rules, std::string_view banner,
                                 ScreenHost& host = multiplayer_host());
void multiplayer_bind_lobby_buttons(u8 bits, ScreenHost& host = multiplayer_host());
void multiplayer_bind_player_timeout(i32 seconds, ScreenHost& host = multiplayer_host());
void multiplayer_bind_launch_link(const LaunchLink& link, ScreenHost& host = multiplayer_host());

// --- The screens ---

void multiplayer_reset(ScreenHost& host = multiplayer_host());  // no screen, nobody seated
void multiplayer_open(ScreenHost& host = multiplayer_host());   // at the first screen; needs the assets
void multiplayer_close(ScreenHost& host = multiplayer_host());  // leaves the session, too
void multiplayer_tick(ScreenHost& host = multiplayer_host());   // every frame
// Presses the control of that name in the topmost panel, as a click does. False when it takes no press.
bool multiplayer_click(std::string_view control, u8 press_value = left_button, ScreenHost& host = multiplayer_host());
// Lays the question over the screens; false when they don't show.
bool multiplayer_request_exit_confirm(ScreenHost& host = multiplayer_host());
// The catalogue of units is read again before the next battle room.
void multiplayer_reload_unit_headers(ScreenHost& host = multiplayer_host());

inline bool multiplayer_showing(const ScreenHost& host = multiplayer_host()) {
  return host.screen != MultiplayerScreen::none;
}
inline Game& multiplayer_game(ScreenHost& host = multiplayer_host()) { return *host.game; }
inline Lobby& multiplayer_lobby(ScreenHost& host = multiplayer_host()) { return host.lobby; }
inline ConnectState& multiplayer_connect(ScreenHost& host = multiplayer_host()) { return host.connect; }
inline LoopbackNet& multiplayer_loopback(ScreenHost& host = multiplayer_host()) { return host.loopback; }
inline const std::string& multiplayer_message(const ScreenHost& host = multiplayer_host()) { return host.message; }
inline Panel& multiplayer_top_panel(ScreenHost& host = multiplayer_host()) {
  return (host.side == SidePanel::none ? host.main : host.over).panel;
}

// Gives the topmost panel's pending press to its screen.
void multiplayer_handle_press(ScreenHost& host);
// The message tells of a wait, and can't be answered.
inline bool multiplayer_waits(const ScreenHost& host) { return host.connect.waiting || host.connect.exiting; }

}  // namespace zq::ui::frontend_multiplayer
