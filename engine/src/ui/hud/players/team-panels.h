// Team panels: what the menu of a shared match offers, who is allied with whom, and what its host may decide.
#pragma once

#include <string>
#include <string_view>

#include "ui/hud/panel-hosts.h"

namespace zq::ui::hud {

enum class RemovalReason : u8 { rejected = 1, watcher = 9 };

// How the other machines hear of what was done here.
struct TeamPanelHost {
  void* user_data = nullptr;
  void (*send_alliance)(void*, u8 from, u8 to, u8 allied) = nullptr;
  void (*send_player_status)(void*) = nullptr;
  void (*remove_player)(void*, u8 player, RemovalReason reason) = nullptr;
  void (*republish)(void*) = nullptr;  // the game's settings
  void (*send_give)(void*, u8 from, u8 to, bool metal, f32 amount) = nullptr;
  void (*share_sight)(void*, u8 from, u8 to) = nullptr;
  bool (*tournament)(void*) = nullptr;
};

struct TeamPanelResult {
  enum class Action : u8 { stay, close, ask_removal } action = Action::stay;
  u8 player = no_player;  // to ask about
  std::string message;    // for the chat
};

using Translate = std::string (*)(const std::string& text);

std::string player_name(const Player& player);
bool hosts_multiplayer_game(const World& world);
bool control_offered(const World& world, const TeamPanelHost& host);
i32 team_member_count(const World& world, u8 team);

// What `a` declares of `b`. Computers agree to everything; players elsewhere are told.
void set_alliance(World& world, u8 a, u8 b, u8 allied, bool both_ways, const TeamPanelHost& host);

struct TabMenuOffer {
  bool multiplayer = false;
  bool control = false;
  bool allies = false;  // in matches that aren't shared, too
};
void open_tab_menu(const World& world, const TabMenuOffer& offer, const PanelControls& controls);

void open_allies_panel(const World& world, const PanelControls& controls);
void update_ally_indicators(const World& world, const PanelControls& controls);
TeamPanelResult allies_panel_click(World& world, std::string_view gadget, const PanelControls& controls,
                                   const HudEvents& events, const TeamPanelHost& host, Translate translate);

void open_control_panel(const World& world, const PanelControls& controls);
TeamPanelResult control_panel_click(World& world, std::string_view gadget, const PanelControls& controls,
                                    const HudEvents& events, const TeamPanelHost& host);

void open_removal_question(const World& world, u8 player, const PanelControls& controls, Translate translate);
TeamPanelResult removal_question_click(std::string_view gadget, u8 player, const TeamPanelHost& host);

}  // namespace zq::ui::hud
