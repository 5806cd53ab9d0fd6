/*
 * Turns the seats' team numbers and alliance flags into steps to carry out and into start
 * positions. The rules work on a snapshot of the game's players, and what they decide goes back as
 * a list for the caller to apply, so the snapshot itself stays as it was. A step list takes 200
 * entries and silently drops more. Start positions come in stages: seats are grouped by team or
 * alliance, put in order, spread group by group, and at last a computer may change places with a
 * human.
 */
#include "netgame/team-rules.h"

#include <algorithm>
#include <numeric>
#include <utility>

namespace zq::ui::frontend_multiplayer::team_rules {
namespace {

using netgame::no_team;

constexpr i32 seat_count = player_count;
constexpr std::size_t longest_computer_name = 16;

std::size_t at(i32 seat) { return static_cast<std::size_t>(seat); }

TeamStep alliance(std::size_t from, std::size_t to, bool allied) {
  return {TeamStep::alliance, static_cast<u8>(from), static_cast<u8>(to), allied};
}

void pull_in_allies(const TeamSlots& slots, std::size_t seat, i32 group, SeatNumbers& groups) {
  // The seat is marked before its allies are visited, so two seats allied with each other don't
  // recurse for ever. Alliances chain: if 0 is allied with 1 and 1 with 2, all three get one
  // group.
  groups[seat] = group;
  for (std::size_t other = 0; other < player_count; ++other) {
    if (!groups[other] && counted(slots[other]) && slots[seat].allied[other])
      pull_in_allies(slots, other, group, groups);
  }
}

// From 1; 0 for those that don't play.
SeatNumbers groups_of(const TeamSlots& slots) {
  // One counted seat without a team is enough to make alliances decide the groups for everybody.
  const bool by_team = std::ranges::all_of(slots, [](const TeamSlot& s) { return !counted(s) || s.team < no_team; });
  SeatNumbers groups{};
  i32 last = 0;
  for (std::size_t seat = 0; seat < player_count; ++seat) {
    if (!counted(slots[seat]) || groups[seat]) continue;
    if (by_team) {
      // One is added because 0 means that the seat doesn't play.
      groups[seat] = slots[seat].team + 1;
    } else {
      pull_in_allies(slots, seat, ++last, groups);
    }
  }
  return groups;
}

// The members of a group take every `stride`-th position; who finds his taken gets what is left.
void place_groups(std::span<const i32> order, const SeatNumbers& groups, i32 stride, SeatNumbers& positions) {
  // Each group starts at its own index: with a stride of 2, the first group asks for 0, 2, 4 and
  // the second for 1, 3, 5.
  SeatNumbers next;
  std::iota(next.begin(), next.end(), 0);
  std::array<bool, player_count> taken{};
  for (const i32 seat : order) {
    i32& wanted = next[at(groups[at(seat)] - 1)];
    // A refused group keeps its wish, so its later members are refused too. A wish past the end is
    // stored as it is; like `seat_count`, it sends the seat to the second pass.
    if (wanted < seat_count && std::exchange(taken[at(wanted)], true)) {
      positions[at(seat)] = seat_count;
    } else {
      positions[at(seat)] = wanted;
      wanted += stride;
    }
  }
  for (const i32 seat : order) {
    if (positions[at(seat)] < seat_count) continue;
    const auto free = std::ranges::find(taken, false);  // there are no more players than positions
    *free = true;
    positions[at(seat)] = static_cast<i32>(free - taken.begin());
  }
}

void put_a_computer_last(const TeamSlots& slots, SeatNumbers& positions) {
  // Returns a pointer into `positions`, so that the swap below changes the seats' places directly;
  // null if nobody counted has that state.
  const auto last_of = [&](u8 state) {
    i32* last = nullptr;
    for (std::size_t seat = 0; seat < player_count; ++seat) {
      if (counted(slots[seat]) && slots[seat].state == state && (!last || positions[seat] > *last))
        last = &positions[seat];
    }
    return last;
  };
  i32* computer = last_of(controller::computer);
  i32* human = last_of(controller::human);
  if (computer && human && *computer < *human) std::swap(*computer, *human);
}

}  // namespace

TeamSlots team_slots(const Game& game) {
  TeamSlots slots;
  for (std::size_t seat = 0; seat < player_count; ++seat) {
    const Player& player = game.players[seat];
    // Setup indices count from 1. An index of 0 wraps round in the unsigned comparison and, like
    // one too large, takes the first setup.
    const PlayerSetupInfo& setup =
        game.setups[player.setup_index - 1 < std::size(game.setups) ? player.setup_index - 1 : 0];
    slots[seat] = {.in_use = player.active != 0,
                   .status = player.controller,
                   .watching = (setup.options & setup_option::watching) != 0,
                   .state = setup.state,
                   .team = player.team,
                   .name = std::string{netgame::text_of(player.name)}};
    std::copy_n(player.allies, player_count, slots[seat].allied.begin());
  }
  return slots;
}

ReceivedTeam receive_team_number(const TeamSlots& slots, u32 seat, u8 number, bool bit7_keeps_alliances) {
  // The mark is taken off before the range check; without `bit7_keeps_alliances` the number is
  // judged as it stands.
  const bool dealt = bit7_keeps_alliances && (number & netgame::team_dealt);
  const u8 team = dealt ? number & ~netgame::team_dealt : number;
  if (team > no_team || seat >= player_count) return {};
  ReceivedTeam received{.team = team};
  if (dealt) return received;  // whoever dealt it deals the alliances too
  for (std::size_t other = 0; other < player_count; ++other) {
    const TeamSlot& slot = slots[other];
    // Two seats without a team would compare as equal and become allied, hence the last condition.
    if (other == seat || !counted(slot) || !runs_here(slot) || (team == no_team && slot.team >= no_team)) continue;
    const bool same = slot.team == team;
    // Each direction is compared by itself, since one side may be allied without the other.
    if (slot.allied[seat] != same) received.steps.push(alliance(other, seat, same));
    if (slots[seat].allied[other] != same) received.steps.push(alliance(seat, other, same));
  }
  return received;
}

// Not called by the engine.
bool alliance_requested(const TeamSlot& slot, u32 flag) {
  return runs_here(slot) && flag == netgame::alliance_flag::requested;
}

TeamSteps resend_alliances(const TeamSlots& slots, u32 seat, AllianceResend how) {
  TeamSteps steps;
  if (seat >= player_count || !slots[seat].in_use) return steps;
  const TeamSlot& own = slots[seat];
  for (std::size_t other = 0; other < player_count; ++other) {
    if (other == seat || !slots[other].in_use) continue;
    // Where either side has no team, the stored flag is sent instead. Unlike a received team
    // number, this yields a step even if nothing has changed, and for watchers too.
    const bool by_team = how == AllianceResend::by_team && own.team != no_team && slots[other].team != no_team;
    steps.push(alliance(seat, other, by_team ? own.team == slots[other].team : own.allied[other] != 0));
  }
  return steps;
}

i32 dealt_team_count(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
  if (text.starts_with('+')) text.remove_prefix(1);
  i32 count = 0;
  // Stopping above 999 keeps the count from overflowing. Text without digits gives 0 and so 2
  // teams, as does "-3", while "12" ends at the upper limit.
  for (; !text.empty() && text[0] >= '0' && text[0] <= '9' && count <= 999; text.remove_prefix(1)) {
    count = count * 10 + (text[0] - '0');
  }
  return std::clamp<i32>(count, 2, no_team);
}

void shuffle_slots(SeatNumbers& order, const ShuffleRandom& random) {
  if (!random) return;
  // Place k swaps with one of 0 to k, itself included; a number out of bounds leaves it alone.
  for (u32 k = 1; k < player_count; ++k) {
    if (const u32 other = random(k + 1); other <= k) std::swap(order[k], order[other]);
  }
}

TeamSteps deal_teams(const TeamSlots& slots, const SeatNumbers& order, i32 teams) {
  TeamSteps steps;
  if (teams <= 0) return steps;
  // Old alliances end in both directions before teams are dealt, even if only one side had
  // declared them.
  for (std::size_t a = 0; a < player_count; ++a) {
    for (std::size_t b = a + 1; b < player_count; ++b) {
      if (!counted(slots[a]) || !counted(slots[b]) || !(slots[a].allied[b] || slots[b].allied[a])) continue;
      steps.push(alliance(a, b, false));
      steps.push(alliance(b, a, false));
    }
  }
  std::vector<std::size_t> dealt;  // by seat: the computers of one machine all bear the same name
  for (const i32 seat : order) {
    if (seat >= 0 && seat < seat_count && counted(slots[at(seat)])) dealt.push_back(at(seat));
  }
  const std::size_t count = at(teams);
  for (std::size_t p = 0; p < dealt.size(); ++p) {
    // Five players and two teams give 0, 1, 0, 1, 0 in the dealt order.
    steps.push({TeamStep::team, static_cast<u8>(dealt[p]), 0, static_cast<u8>(p % count)});
  }
  for (std::size_t p = 0; p < dealt.size(); ++p) {
    for (std::size_t q = 0; q < dealt.size(); ++q) {
      if (dealt[p] != dealt[q]) steps.push(alliance(dealt[p], dealt[q], p % count == q % count));
    }
  }
  return steps;
}

TeamSteps alliances_by_position(const SeatNumbers& positions, i32 teams) {
  TeamSteps steps;
  if (teams <= 0) return steps;
  for (std::size_t a = 0; a < player_count; ++a) {
    for (std::size_t b = 0; b < player_count; ++b) {
      // Places decide here, not team numbers: with two teams, positions 0, 2 and 4 are allied, and
      // so are 1 and 3.
      if (a == b || positions[a] < 0 || positions[b] < 0) continue;
      steps.push(alliance(a, b, positions[a] % teams == positions[b] % teams));
    }
  }
  return steps;
}

SeatNumbers team_start_positions(const TeamSlots& slots, bool shuffle, bool computers_last,
                                 const ShuffleRandom& random) {
  const SeatNumbers groups = groups_of(slots);
  SeatNumbers sizes{};
  for (const i32 group : groups) {
    if (group) ++sizes[at(group - 1)];
  }
  SeatNumbers all;
  std::iota(all.begin(), all.end(), 0);
  if (shuffle) shuffle_slots(all, random);
  std::vector<i32> order, lone_computers;
  for (const i32 seat : all) {
    if (!groups[at(seat)]) continue;
    // Only a computer that is alone in its group goes to the end; one with allies stays among
    // them.
    const bool last =
        computers_last && slots[at(seat)].status == controller::computer && sizes[at(groups[at(seat)] - 1)] == 1;
    (last ? lone_computers : order).push_back(seat);
  }
  order.insert(order.end(), lone_computers.begin(), lone_computers.end());

  SeatNumbers positions;
  positions.fill(-1);
  // Without a group of two there is nothing to spread, and the order itself gives the positions.
  if (std::ranges::max(sizes) < 2) {
    for (std::size_t i = 0; i < order.size(); ++i) positions[at(order[i])] = static_cast<i32>(i);
  } else {
    // The stride is the number of groups that have members. Groups of 2, 2 and a lone computer
    // make 3, lowered to 2: the pairs alternate on 0 to 3, the computer finds 2 taken and gets 4.
    i32 stride = seat_count - static_cast<i32>(std::ranges::count(sizes, 0));
    if (!lone_computers.empty() && stride > 2) --stride;
    place_groups(order, groups, stride, positions);
  }
  if (computers_last) put_a_computer_last(slots, positions);
  return positions;
}

std::string format_computer_name(std::string_view format, std::string_view name, i32 number) {
  std::string text;
  for (std::size_t i = 0; i < format.size(); ++i) {
    // A "%" at the very end stands for itself. Before any other letter it is dropped, so "%%"
    // gives "%" and "%x" gives "x".
    const bool escaped = format[i] == '%' && i + 1 < format.size();
    const char letter = format[i += escaped];
    if (escaped && letter == 'd') {
      text += std::to_string(number);
    } else if (escaped && letter == 's') {
      text += name;
    } else {
      text += letter;
    }
  }
  return text.substr(0, longest_computer_name);
}

}  // namespace zq::ui::frontend_multiplayer::team_rules
