// Checks of the players' records: against the match's set-up, and against the figures of its end screen.
#include "app/drawing/output/captures/ppm.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/screen-packages.h"
#include "checks/campaign/end-screen-steps.h"
#include "checks/match-view/match-view-checks.h"
#include "checks/match-view/view-check.h"

namespace zq::app {
namespace {

using sim::simulation_state::takes_part;

// The defaults describe an empty seat, so places that are not filled in expect no controller.
struct Seat {
  u8 controller = controller::none;
  i32 side = 0;
};

// The human takes the side chosen in the preferences and the computer the other of the two: 1 - 0
// is 1, and 1 - 1 is 0. The remaining seats keep their defaults.
std::array<Seat, player_count> seats_as_set_up(Runtime& runtime) {
  const auto side = static_cast<i32>(frontend_session(runtime).preferences.side);
  return {{{controller::human, side}, {controller::computer, 1 - side}}};
}

}  // namespace

void check_player_records(Runtime& runtime) {
  const ViewCheck check{runtime, "player record check (campaign)"};
  const World& world = check.world();
  const auto seats = seats_as_set_up(runtime);
  u32 active = 0;
  // Empty seats are checked too: they must have no controller, not take part, and own as many
  // units as the table holds for them.
  for (u8 number = 0; number < player_count; ++number) {
    const Player& player = world.players[number];
    const Seat& seat = seats[number];
    const std::string who = joined("player ", u32{number});
    // A type index of 0 marks a free slot, so those are left out of the count.
    const auto units = std::ranges::count_if(std::span{world.units, world.unit_count}, [&](const Unit& unit) {
      return unit.type_index != 0 && unit.player_id == number;
    });
    check.require(player.controller == seat.controller, who, "has another controller than was set up");
    check.require(takes_part(player) == (seat.controller != controller::none), who, "is not active as set up");
    check.require(player.units_owned == units, who, joined("counts ", player.units_owned, " units and has ", units));
    // The number and the side are compared just for those who take part. An empty seat may have no
    // set-up to look up.
    if (!takes_part(player)) continue;
    ++active;
    check.require(player.player_id == number, who, "has another number");
    // setup_index counts from 1, so a player with index 1 has the entry at 0.
    check.require(world.setups[player.setup_index - 1].side == seat.side, who, "has another side than was set up");
  }
  check.require(seats[world.local_player].controller == controller::human, "the local player is no human");
  check.say(joined(active, " players agree with the set-up and the unit table"));
}

// Compares the scores that the end screen holds with the records it was given, then waits to see
// that the panel stays, and writes the last frame to the reports.
void check_endgame_screen(Runtime& runtime, const std::filesystem::path& reports, std::span<const Player> players) {
  constexpr i32 frames_at_rest = 60;
  const ScreenDriver check{runtime, "end screen check"};
  check.require(step_end_screen_to_panel(runtime), "the screen did not reach its panel");
  const EndgameState& end = runtime.endgame.make();
  std::size_t row = 0;
  for (const Player& player : players) {
    // Players who took no part or have no name get no row, so row moves on separately: if the
    // second of three is skipped, the third is compared with row 1.
    if (!takes_part(player) || !player.name[0]) continue;
    check.require(row < end.scores.size() && end.scores[row].name == player.name,
                  joined("lacks the row of ", player.name));
    // The order must match the columns of the bars, as they are compared by position. Totals are
    // cut and not rounded, so 99.9 is expected as 99.
    const i32 figures[] = {player.kills,
                           player.losses,
                           trunc_i32(player.energy_produced_total),
                           trunc_i32(player.metal_produced_total),
                           trunc_i32(player.energy_wasted_total),
                           trunc_i32(player.metal_wasted_total)};
    for (std::size_t column = 0; column < std::size(figures); ++column) {
      const i32 shown = end.scores[row].bars[column].shown;
      check.require(shown == figures[column],
                    joined("column ", column, " of ", player.name, " shows ", shown, ", not ", figures[column]));
    }
    ++row;
  }
  // The loop finds missing rows; this finds surplus ones, and also a match in which no player was
  // compared at all.
  check.require(row > 0 && row == end.scores.size(), "has other rows than the match had players");
  // Lets the screen run on without input, to show that the panel does not leave by itself.
  for (i32 frame = 0; frame < frames_at_rest; ++frame) tick_screen_packages(runtime);
  check.require(runtime.state.screen == Screen::campaign_end && end.step == EndgameStep::panel,
                "the panel did not stay");
  write_ppm(reports / "native-end-scores.ppm", check.frame());
  check.tell(joined("the panel shows the figures of ", row, " players"));
}

}  // namespace zq::app
