// Gifts to other players: metal, energy, units and what one has seen of the map.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace zq {
struct Player;
struct Unit;
struct World;
}  // namespace zq
namespace zq::data::defs {
struct CategoryMask;
}

namespace zq::ui::hud {

struct HudEvents;

struct SharePanel {
  struct Row {
    u8 player = 0;
    i32 id = 0;  // in the network, by which the player is found again
  };
  std::vector<Row> rows;
  i32 metal_available = 0, energy_available = 0;  // when the panel opened
};

// What the player has set on the panel.
struct ShareChoice {
  i32 row = -1;
  i32 metal = 0, energy = 0;
  bool units = false, map = false;
};

struct ShareHost {
  void* user_data = nullptr;
  void (*energy_moved)(void*, u8 from, u8 to, f32 amount) = nullptr;
  void (*metal_moved)(void*, u8 from, u8 to, f32 amount) = nullptr;
  void (*give_units)(void*, u8 from, u8 to) = nullptr;
  void (*share_map)(void*, u8 from, u8 to) = nullptr;
};

struct UnitTransfer {
  void* user_data = nullptr;
  void (*give)(void*, Unit& unit, const Player& receiver) = nullptr;
};

// The receiver has it with the next settlement; a computer player less of it, as with all its income. Without
// `take_from_sender` the gift comes from another machine, which has paid for it.
void transfer_energy(World& world, u8 from, u8 to, f32 amount, bool take_from_sender, const ShareHost& host);
void transfer_metal(World& world, u8 from, u8 to, f32 amount, bool take_from_sender, const ShareHost& host);

std::optional<SharePanel> open_share_panel(const World& world);  // none for who only watches
i32 slider_amount(i16 position, i16 steps, i32 maximum);
// True when the panel is done with.
bool share_panel_click(World& world, const SharePanel& panel, std::string_view gadget, const ShareChoice& choice,
                       const HudEvents& events, const ShareHost& host);

// Of the local player; not those of the kinds in `spared`, nor those that fly, carry or are carried.
void give_selected_units(World& world, u8 to, const data::defs::CategoryMask* spared, const UnitTransfer& transfer);

// In chat, ".take" asks for the units of a player who has left.
bool is_take_command(std::string_view text);
u8 commander_destroyed_elsewhere(const World& world, u8 player,
                                 const data::defs::CategoryMask* commanders);  // 10: none
std::string format_take_refusal(const Player& player);

}  // namespace zq::ui::hud
