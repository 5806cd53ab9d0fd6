// The end of a match: its title, what the campaign shows for it, the score, and what comes next.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "app/screens/campaign/end-presentation.h"
#include "app/screens/campaign/kept-battlefield.h"
#include "data/campaigns/campaign.h"
#include "formats/pictures/gaf.h"
#include "formats/pictures/pcx.h"
#include "ui/campaign/score-screen.h"

namespace zq {
struct World;
}

namespace zq::sim::match_runtime {
class Match;
}

namespace zq::app {

class Runtime;
struct CampaignState;
struct RunState;
struct ScreenContext;
struct ScreenRegistry;

// A match with other machines may first say why it ended.
// The numbers are those by which the front end's states ask for a step.
enum class EndgameStep : u8 { begin, message, darken = 3, choose = 5, glamour, scores, panel };

// What is left of a match when it is over.
struct FinishedMatch {
  data::campaign::SessionKind kind = data::campaign::SessionKind::none;
  i32 outcome = 0;  // 1 victory, 2 defeat, 4 who only watched
  u32 tick = 0;
  u8 local_player = 0;
  u8 side = 0;              // that he played
  bool undecided = false;   // for a player who only watched, or whose connection ended it
  bool drawn = false;       // nobody is left
  std::string_view reason;  // why he won or lost; may be empty
  std::string winners;      // their names, unless several sides are left
  u8 leave_reason = 0;      // why the player left it, of a match with other machines
  std::array<u8, 256> interface_colours{};
  i32 mission = 0;  // of a campaign
};

struct EndgameState {
  // Over the battlefield.
  i32 outcome = 0;       // of the match that is over: 1 victory, 2 defeat, 4 for who only watched
  u32 victory_told = 0;  // the tick at which it was last announced
  formats::gaf::Archive titles;

  // The screen that follows.
  EndgameStep step = EndgameStep::begin;
  std::optional<FinishedMatch> match;
  KeptBattlefield battlefield;
  i32 shades_made = 0;
  u32 shaded_at = 0;  // in thirtieths of a second, as all times here
  bool can_continue = false;
  ui::campaign::ScoreLayout scores;
  std::size_t next_column = 0;
  u32 continue_at = 0;
  Image glamour;
  u32 shown_since = 0;  // the glamour picture, then the scores
  u32 pressed_at = 0;   // any key or button
  bool narrated = false, clicked = false;
  bool reopen_panel = false;   // the screen is left for a briefing, from which the player may come back
  bool ends_campaign = false;  // after the player has seen it, where the end is shown in high resolution
  EndPresentation presentation;
  std::vector<std::string> missions;  // with a mark for each that was won or lost

  std::optional<u32> pinned_clock;  // instead of the time that passes
};

bool lost_connection(const World&);  // of the player here, which is no defeat
// The names of all who are left, when they are allies. Whoever has won a match between machines may have gone since.
std::string winners_of(const sim::match_runtime::Match&);
bool match_drawn(const sim::match_runtime::Match&, const CampaignState&);  // nobody has won; the rules call it a defeat
u32 endgame_now(const EndgameState*);
const formats::gaf::Archive& match_titles(Runtime&);  // "igvictory", "igdefeat", "igpaused"
// Takes the score of the match, which is left then, and opens the screen of its end.
void keep_finished_match(Runtime&);
bool end_screen_hides_cursor(const EndgameState*, const RunState&);  // until there is something to click
void release_endgame(Runtime&);                                      // when that screen is left for good
void set_endgame_state(Runtime&, i32 step);  // goes on with that step; nothing without a finished match
void run_pending_ending(Runtime&);           // once a frame

void register_campaign_screens(ScreenRegistry& registry);

// For the screen's description.
const char* campaign_end_background(const ScreenContext& context, void* user);
void enter_campaign_end(const ScreenContext& context, void* user);
void leave_campaign_end(const ScreenContext& context, void* user);

}  // namespace zq::app
