// The end of a match: its title, what the campaign shows for it, the score, and what comes next.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "app/screens/campaign/end-presentation.h"
#include "app/screens/campaign/finished-match.h"
#include "app/screens/campaign/kept-battlefield.h"
#include "formats/pictures/gaf.h"
#include "formats/pictures/pcx.h"
#include "ui/campaign/score-screen.h"

namespace zq::app {

class Runtime;
struct RunState;
struct ScreenContext;
struct ScreenRegistry;

// A match with other machines may first say why it ended.
// The numbers are those by which the front end's states ask for a step.
enum class EndgameStep : u8 { begin, message, darken = 3, choose = 5, glamour, scores, panel };

inline constexpr u32 glamour_fade = 5;  // in thirtieths of a second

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
  u32 glamour_since = 0;
  bool narrated = false, clicked = false;
  bool reopen_panel = false;   // the screen is left for a briefing, from which the player may come back
  bool ends_campaign = false;  // after the player has seen it, where the end is shown in high resolution
  EndPresentation presentation;
  std::vector<std::string> missions;  // with a mark for each that was won or lost

  std::optional<u32> pinned_clock;  // instead of the time that passes
};

u32 endgame_now(const EndgameState*);
const formats::gaf::Archive& match_titles(Runtime&);  // "igvictory", "igdefeat", "igpaused"
// Takes the score of the match, which is left then, and opens the screen of its end.
void keep_finished_match(Runtime&);
void select_mission_ahead(Runtime&);                                 // the one after it, or a lost one again
bool end_screen_hides_cursor(const EndgameState*, const RunState&);  // until the scores stand
void release_endgame(Runtime&);                                      // when that screen is left for good
void set_endgame_state(Runtime&, i32 step);  // goes on with that step; nothing without a finished match
void run_pending_ending(Runtime&);           // once a frame

void register_campaign_screens(ScreenRegistry& registry);

// For the screen's description.
void draw_endgame(const ScreenContext& context, void* user);
const char* campaign_end_background(const ScreenContext& context, void* user);
void enter_campaign_end(const ScreenContext& context, void* user);
void leave_campaign_end(const ScreenContext& context, void* user);

}  // namespace zq::app
