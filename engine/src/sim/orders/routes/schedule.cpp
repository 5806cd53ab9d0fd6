// Schedule of searches: whose unit finds its route next, and for how long.
#include <utility>

#include "base/look-up.h"
#include "sim/match-runtime/simulation-state.h"
#include "sim/orders/routes/ground-search.h"

namespace zq::sim::ground_orders {

namespace {

// Shares each tick's search steps among the players and runs one search at a time for all of them.
// scan_player_jobs hands out credit, then either continues the running search or looks at the next
// unit of the player in turn, until the tick's sum is spent. SearchController holds the running
// job, and its unit pointer tells whether there is one. A search ends through deliver, which
// passes the route on before release_job frees the controller.
constexpr u32 retuning_ticks = 150;
// Starting costs a little more than a full slice of 100 steps, so a player with a share of 50 pays
// for it over several ticks.
constexpr u32 look_cost = 1, start_cost = 101;

void retune(SearchPlayerJobState& jobs, u16 unit_divisor) {
  // 149 calls only count; the 150th sets new scales from the picks of that span and starts
  // counting afresh.
  if (++jobs.tick_count < retuning_ticks) return;
  jobs.tick_count = 0;
  for (std::size_t p = 0; p < jobs.picks.size(); ++p) {
    jobs.heuristic_scale[p] = search_rescaled_heuristic(jobs.picks[p], unit_divisor, static_cast<i32>(jobs.base_scale));
  }
  jobs.picks.fill(0);
}

// Shares the tick's steps out and answers how many all players together may spend.
i64 hand_out_credit(SearchPlayerJobState& jobs, std::span<simulation_state::Player> players, u16 participants) {
  // A small budget still lets each of them search.
  const i32 share = std::max(search_player_credit(static_cast<i32>(jobs.budget), participants).quotient, 1);
  i64 sum = 0;
  for (std::size_t p = 0; p < std::min(players.size(), jobs.credit.size()); ++p) {
    // Credit left over or overdrawn from earlier ticks is part of the sum, so a debt lowers what
    // may be spent now.
    if (simulation_state::takes_part(players[p].legacy)) sum += jobs.credit[p] += share;
  }
  return sum;
}

struct Scan {
  SearchScheduler& scheduler;
  std::span<simulation_state::Player> players;
  u32 tick;
  std::span<const u16> mapped_words;
  const SearchUnitAccess& access;

  // Needs a running job, as its unit and navigation are read here. An empty route means that none
  // was found.
  void deliver(std::span<const Waypoint> route) {
    const SearchController& job = scheduler.controller;
    if (access.deliver) access.deliver(access.user, *job.unit, *job.navigation, route);
    release_job(scheduler, access);
  }

  u32 go_on() {
    SearchWorker& worker = scheduler.worker;
    // Costs nothing, yet the scan cannot get stuck on it: the job is released, and the next round
    // looks for a unit.
    if (worker.heap.drained()) {
      deliver({});
      return 0;
    }
    const bool has_route = worker.advance_slice() == 1;
    const auto cost = static_cast<u32>(worker.steps);
    if (has_route) deliver(worker.route);
    return cost;
  }

  // The player in turn, or none when nobody has steps left or the one in turn has no units.
  simulation_state::Player* choose_player() {
    SearchPlayerJobState& jobs = scheduler.jobs;
    for (u32 tried = 0; tried < player_count; ++tried) {
      // The turn passes on only when the player in it has no credit left, so one with credit keeps
      // it from round to round.
      if (tried > 0) jobs.current_player = static_cast<u8>((jobs.current_player + 1) % player_count);
      const u8 p = jobs.current_player;
      if (jobs.credit[p] <= 0) continue;
      ++jobs.picks[p];
      simulation_state::Player* const player = base::find_at(players, p);
      return player && jobs.unit_cursor[p] < player->units.size() ? player : nullptr;
    }
    return nullptr;
  }

  u32 look_at_next(simulation_state::Player& player) {
    SearchPlayerJobState& jobs = scheduler.jobs;
    const u8 p = jobs.current_player;
    u32& cursor = jobs.unit_cursor[p];
    // Moves on before looking, so each call sees another unit and wraps to the first after the
    // last. choose_player has made sure that there is one.
    cursor = cursor + 1 < player.units.size() ? cursor + 1 : 0;
    simulation_state::Unit& unit = player.units[cursor];
    if (unit.legacy.type_index == 0 || !unit.legacy.has_movement || !access.navigation_of) return look_cost;
    Navigation* const navigation = access.navigation_of(access.user, unit);
    // Asked last, because a yes uses up the unit's search pause.
    if (!navigation || !search_ready(*navigation, tick)) return look_cost;

    SearchBegin& begin = scheduler.begin;
    // The same record serves every search, so what the last unit left in it must go before prepare
    // fills it.
    begin.changes.clear();
    begin.footprint_stamp = nullptr;
    begin.mapped_width = begin.mapped_height = 0;
    MovementMap* map = nullptr;
    // The full price is due even if preparing fails, and the unit waits out its pause as after a
    // real search.
    if (!navigation->goal || !access.prepare || !access.prepare(access.user, unit, begin, map)) {
      return start_cost;
    }
    begin.tick = tick;
    begin.player = p;
    begin.heuristic_scale = jobs.heuristic_scale[p];
    jobs.job_scale = static_cast<u32>(begin.heuristic_scale);
    const SearchRecord record{&unit, navigation, navigation->goal, map};
    // The controller takes the job first, since deliver reads the unit from it. Any answer but 0
    // means the search is already over.
    if (scheduler.controller.begin(record) && scheduler.worker.begin(record, begin, mapped_words) != 0) deliver({});
    return start_cost;
  }
};

}  // namespace

bool SearchController::begin(const SearchRecord& record) {
  if (unit || !record.unit || !record.navigation || !record.goal || !record.map) return false;
  unit = record.unit;
  navigation = record.navigation;
  goal = record.goal;
  map = record.map;
  return true;
}

void SearchController::cancel(const Navigation& of) {
  // Compares addresses, so another unit's search goes on undisturbed.
  if (unit && navigation == &of) *this = {};
}

// The map is released before its pointer is cleared. With both pointers cleared, a second call
// releases nothing.
void SearchController::complete(const OccupancyRectangle& rectangle, u32 stamp) {
  if (map) map->release_unit(rectangle, stamp);
  unit = nullptr;
  map = nullptr;
}

void release_navigation(SearchController& controller, const Navigation& navigation) { controller.cancel(navigation); }

SearchCredit search_player_credit(i32 budget, u16 divisor) {
  return divisor == 0 ? SearchCredit{0, budget} : SearchCredit{budget / divisor, budget % divisor};
}

// With a divisor of 40, 30 picks give six times the base, 60 three times and 90 the base itself. A
// larger scale pulls the search harder towards the goal, at the price of a less exact way.
i32 search_rescaled_heuristic(i32 count, u16 divisor, i32 base) {
  if (divisor == 0) return base;
  const i32 rounds = count / divisor;
  return rounds < 1 ? base * 6 : rounds == 1 ? base * 3 : base;
}

void release_job(SearchScheduler& scheduler, const SearchUnitAccess& access) {
  OccupancyRectangle rectangle;
  u32 stamp = 0;
  // finish fills in the rectangle and stamp for the release, and needs the unit that complete
  // clears.
  if (access.finish && scheduler.controller.unit) {
    access.finish(access.user, *scheduler.controller.unit, rectangle, stamp);
  }
  scheduler.controller.complete(rectangle, stamp);
}

u32 scan_player_jobs(SearchScheduler& scheduler, std::span<simulation_state::Player> players, u16 participant_count,
                     u16 unit_divisor, u32 tick, std::span<const u16> mapped_words, const SearchUnitAccess& access) {
  if (participant_count == 0) return 0;
  SearchPlayerJobState& jobs = scheduler.jobs;
  retune(jobs, unit_divisor);
  Scan scan{scheduler, players, tick, mapped_words, access};
  u32 steps = 0;
  for (i64 left = hand_out_credit(jobs, players, participant_count); left > 0; left -= jobs.last_cost) {
    if (scheduler.controller.unit) {
      jobs.last_cost = scan.go_on();
    } else {
      jobs.last_cost = look_cost;
      simulation_state::Player* const player = scan.choose_player();
      // Ends the tick early without charging anyone; unspent credit stays for the next.
      if (!player) return steps;
      jobs.last_cost = scan.look_at_next(*player);
    }
    ++steps;
    // While a search runs the turn does not pass on, so its cost falls to the player who started
    // it. The credit may drop below zero.
    jobs.credit[jobs.current_player] -= static_cast<i32>(jobs.last_cost);
  }
  return steps;
}

}  // namespace zq::sim::ground_orders
