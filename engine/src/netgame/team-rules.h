// Team rules: how team numbers become alliances and start positions, in the battle room and in the match.
#pragma once

#include <array>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "netgame/lobby-records.h"

namespace zq::ui::frontend_multiplayer::team_rules {

struct TeamSlot {
  bool in_use = false;
  u8 status = controller::none;
  bool watching = false;
  u8 state = controller::none;  // what its own machine calls it
  u8 team = netgame::no_team;
  std::array<u8, player_count> allied{};
  std::string name;
};
using TeamSlots = std::array<TeamSlot, player_count>;
using SeatNumbers = std::array<i32, player_count>;

TeamSlots team_slots(const Game& game);
inline bool counted(const TeamSlot& slot) { return slot.in_use && !slot.watching; }
inline bool runs_here(const TeamSlot& slot) {
  return slot.status == controller::human || slot.status == controller::computer;
}

struct TeamStep {
  enum Kind : u8 { alliance, team };
  Kind kind = alliance;
  u8 seat = 0, other = 0;
  u8 value = 0;  // allied or not, or the team
  bool operator==(const TeamStep&) const = default;
};

struct TeamSteps {
  static constexpr std::size_t most = 200;
  std::vector<TeamStep> steps;
  void push(TeamStep step) {
    if (steps.size() < most) steps.push_back(step);
  }
};

using ShuffleRandom = std::function<u32(u32 bound)>;  // a number below the bound; empty for no shuffling

struct ReceivedTeam {
  std::optional<u8> team{};  // to be stored
  TeamSteps steps{};
};
ReceivedTeam receive_team_number(const TeamSlots& slots, u32 seat, u8 number, bool bit7_keeps_alliances);
bool alliance_requested(const TeamSlot& slot, u32 flag);

enum class AllianceResend : u8 { as_flagged, by_team };
TeamSteps resend_alliances(const TeamSlots& slots, u32 seat, AllianceResend how);

i32 dealt_team_count(std::string_view text);  // 2 to 5
void shuffle_slots(SeatNumbers& order, const ShuffleRandom& random);
TeamSteps deal_teams(const TeamSlots& slots, const SeatNumbers& order, i32 teams);
TeamSteps alliances_by_position(const SeatNumbers& positions, i32 teams);
// For each seat; -1 for those that don't play.
SeatNumbers team_start_positions(const TeamSlots& slots, bool shuffle, bool computers_last,
                                 const ShuffleRandom& random);

// "%s" stands for the name and "%d" for the number. At most 16 characters.
std::string format_computer_name(std::string_view format, std::string_view name, i32 number);

}  // namespace zq::ui::frontend_multiplayer::team_rules
