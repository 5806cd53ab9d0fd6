// Schedule of searches: whose unit finds its route next, and for how long.
#include "base/unwritten.h"
#include "sim/match-runtime/simulation-state.h"
#include "sim/orders/ground-search.h"

namespace zq::sim::ground_orders {

// Holds the calls that begin, cancel and complete searches and that share them out among players.
// They hand their own names to unwritten, except scan_player_jobs, which returns.
bool SearchController::begin(const SearchRecord&) { unwritten("SearchController::begin"); }
void SearchController::cancel(const Navigation&) { unwritten("SearchController::cancel"); }
void SearchController::complete(const OccupancyRectangle&, u32) { unwritten("SearchController::complete"); }
void release_navigation(SearchController&, const Navigation&) { unwritten("release_navigation"); }
// Answers 0 whatever it is given and leaves the scheduler and the players as they were, so it can
// be called without reaching unwritten.
u32 scan_player_jobs(SearchScheduler&, std::span<simulation_state::Player>, u16, u16, u32, std::span<const u16>,
                     const SearchUnitAccess&) {
  return 0;
}
SearchCredit search_player_credit(i32, u16) { unwritten("search_player_credit"); }
i32 search_rescaled_heuristic(i32, u16, i32) { unwritten("search_rescaled_heuristic"); }
void release_job(SearchScheduler&, const SearchUnitAccess&) { unwritten("release_job"); }

}  // namespace zq::sim::ground_orders
