/*
 * Plays campaign missions tick by tick and prints how they went. A mission is started, then each
 * pass of the loop counts a tick, restarts the mission if that tick was asked for, steps the
 * simulation, reports now and then, and looks for an outcome. The tick count runs on over all
 * missions, while the record of the mission being played is replaced whenever the next one begins.
 * A tick that throws is tallied and the run goes on, so failures show in the exit status at the
 * end.
 */
#include "checks/campaign/campaign-run.h"

#include <algorithm>
#include <cstdio>
#include <stdexcept>
#include <string>
#include <vector>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/match/match-clock.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-loading.h"
#include "checks/campaign/headless-campaign.h"
#include "checks/campaign/mission-orders.h"
#include "checks/campaign/mission-restart.h"
#include "checks/headless/headless-match.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

using sim::scenario::Outcome;

// Counted in ticks of the mission, so reports fall on its ticks 300, 600 and so on; the one for
// tick 0 comes from begin_mission.
constexpr std::size_t ticks_between_reports = 300;

const char* outcome_word(Outcome outcome) {
  return outcome == Outcome::victory ? "victory" : outcome == Outcome::defeat ? "defeat" : "ongoing";
}

struct UnitCounts {
  std::size_t total = 0, player = 0, computer = 0;
  bool operator==(const UnitCounts&) const = default;
};

// Entries with type index 0 are no units and are passed over. Units of players other than 0 and 1
// count only in the total, so it can exceed the sum of the two: 10 units with 6 and 3 leave one to
// somebody else.
UnitCounts count_units(const Runtime& runtime) {
  UnitCounts counts;
  for (const Unit& unit : runtime.match->state.units) {
    if (!unit.type_index) continue;
    ++counts.total;
    counts.player += unit.player_id == 0;
    counts.computer += unit.player_id == 1;
  }
  return counts;
}

// Failed ticks with the same message share one entry; first_tick is counted over the whole run,
// not within a mission.
struct TickErrorTally {
  std::string text;
  std::size_t first_tick = 0, ticks = 0;
};

struct PlayedMission {
  std::size_t index = 0;
  std::string name;
  UnitCounts start;
  std::size_t base = 0;  // the tick of the run that is its tick 0
  Outcome outcome = Outcome::none;
  std::size_t outcome_tick = 0;
};

class CampaignRun {
 public:
  explicit CampaignRun(Runtime& runtime) : runtime_(runtime), options_(runtime.options) {}

  // With 0 ticks the mission is still started and the result printed, but nothing is stepped.
  int play(u64 ticks) {
    begin_mission(start_headless_campaign_mission(runtime_));
    while (tick_ < ticks) {
      ++tick_;
      // The tick is already counted but not yet stepped here, so the restarted mission plays it as
      // its first.
      if (options_.restart_at == tick_) restart();
      step();
      if (mission_tick() % ticks_between_reports == 0) look_in();
      // go_on is asked only on the tick that decides the mission. If it lets the same mission play
      // on, notice_outcome stays false from then on.
      if (notice_outcome() && !go_on()) break;
    }
    write_last_picture();
    print_result();
    return failed_ticks_ ? 1 : 0;
  }

 private:
  // Never wraps below zero, because base is set from tick_ or one less. A mission begun after run
  // tick 900 has base 900, and run tick 901 is its tick 1.
  std::size_t mission_tick() const { return tick_ - mission_.base; }

  void begin_mission(const std::string& name) {
    // Replaces the whole record, which also sets the outcome back to none. The match must be
    // loaded already, since its units are counted here.
    mission_ = {campaign_state(runtime_).selected_mission, name, count_units(runtime_), tick_};
    print_population();
    if (options_.give_orders) give_mission_orders(runtime_);
  }

  void restart() {
    restart_headless_mission(runtime_);
    const UnitCounts units = count_units(runtime_);
    // The same mission must create the same units again. This throw is outside the handler in
    // step, so it ends the run instead of counting as a failed tick.
    if (units != mission_.start) {
      throw std::runtime_error("campaign restart created " + std::to_string(units.total) +
                               " units; the start created " + std::to_string(mission_.start.total));
    }
    std::printf("campaign restart: at tick %zu the mission started over with %zu units (player %zu, computer %zu)\n",
                tick_, units.total, units.player, units.computer);
    std::fflush(stdout);
    // One less than the current tick, since that tick is still to be stepped: a restart at tick
    // 500 gives base 499, and the step that follows is mission tick 1.
    mission_.base = tick_ - 1;
  }

  void step() {
    try {
      step_match_simulation(runtime_);
    } catch (const std::exception& error) {
      const std::string text = error.what();
      report_match_tick_error(runtime_, text);
      auto tally = std::ranges::find(errors_, text, &TickErrorTally::text);
      // Inserting at the end keeps the order of first ticks, and the iterator that comes back is
      // valid even if the vector moved. The new entry starts at 0 ticks and is raised to 1 below.
      if (tally == errors_.end()) tally = errors_.insert(tally, {text, tick_});
      ++tally->ticks;
      ++failed_ticks_;
    }
  }

  void look_in() {
    if (options_.give_orders) give_mission_orders(runtime_);
    rebuild_surface(runtime_);
    print_population();
  }

  // True once for each mission.
  bool notice_outcome() {
    const auto outcome = static_cast<Outcome>(runtime_.match->contest->outcome);
    // Other outcome values count as undecided, and once a mission has its outcome later ones are
    // ignored.
    if (mission_.outcome != Outcome::none || (outcome != Outcome::victory && outcome != Outcome::defeat)) return false;
    mission_.outcome = outcome;
    mission_.outcome_tick = mission_tick();
    std::printf("campaign outcome: %s at tick %zu\n", outcome_word(outcome), mission_tick());
    return true;
  }

  // After an outcome. False when the run ends with it.
  bool go_on() {
    // Comes before the orders: with past_outcome set the run stays in the decided mission and
    // never advances to the next.
    if (options_.past_outcome) return true;
    if (!options_.give_orders) return false;
    const std::string next = advance_headless_campaign(runtime_, tick_);
    std::fflush(stdout);
    if (next.empty()) return false;
    begin_mission(next);
    return true;
  }

  void print_population() const {
    const UnitCounts units = count_units(runtime_);
    // The projectile count is held at 0 or above, because a negative number would turn into a huge
    // one in the unsigned cast.
    std::printf("campaign tick %5zu: units %zu (player %zu, computer %zu) projectiles %zu\n", mission_tick(),
                units.total, units.player, units.computer,
                static_cast<std::size_t>(std::max(runtime_.match->world.projectile_count, 0)));
    std::fflush(stdout);
  }

  void write_last_picture() const {
    // A run can end on a screen outside the match, after the mission was left; then the frontend's
    // picture is written instead.
    if (runtime_.match) return write_match_snapshot(runtime_);
    if (options_.snapshot.empty()) return;
    rebuild_surface(runtime_);
    write_ppm(options_.snapshot, frontend_view(runtime_).frame);
  }

  void print_result() const {
    for (const TickErrorTally& error : errors_) {
      std::printf("campaign error: first tick %zu, %zu ticks: %s\n", error.first_tick, error.ticks, error.text.c_str());
    }
    // The mission and outcome are those of the last mission begun, the tick and error counts those
    // of the whole run. An undecided mission reads "ongoing at tick 0".
    std::printf(
        "campaign result: %s mission %zu (%s): %zu ticks, %zu failed ticks, %zu distinct errors, outcome %s at tick "
        "%zu\n",
        options_.campaign.c_str(), mission_.index, mission_.name.c_str(), tick_, failed_ticks_, errors_.size(),
        outcome_word(mission_.outcome), mission_.outcome_tick);
    std::fflush(stdout);
  }

  Runtime& runtime_;
  const Options& options_;
  PlayedMission mission_;
  std::size_t tick_ = 0, failed_ticks_ = 0;  // over all missions
  std::vector<TickErrorTally> errors_;       // in the order of their first ticks
};

}  // namespace

int run_headless_campaign(Runtime& runtime, u64 ticks) { return CampaignRun{runtime}.play(ticks); }

}  // namespace zq::app
