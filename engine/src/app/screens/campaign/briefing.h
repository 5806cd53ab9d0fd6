// The briefing before a mission: its text in pages, its planet, and a voice that reads.
#pragma once

#include <optional>
#include <string>

#include "formats/fnt.h"
#include "ui/campaign/briefing-text.h"
#include "ui/screens/screen.h"

namespace zq::app {

class Runtime;
struct ScreenContext;
struct Sounds;

struct BriefingState {
  Screen return_screen = Screen::new_campaign;
  ui::campaign::BriefingPager pager;
  std::optional<formats::fnt::Font> text_font, more_font;  // else the fonts of all screens
  bool narration_on = false;
  u32 next_look = 0;      // at the narration, in milliseconds
  u64 touched = 0;        // when the text was last clicked: coloured words blink from then on
  bool in_match = false;  // read again while the mission is held
};

bool briefing_words_blink(const BriefingState& briefing);

void show_mission_briefing(Runtime&);  // of the chosen mission; the status text says why there is none
// From the menu of the match, which stays held, and back to that menu.
void show_in_game_briefing(Runtime&);
void leave_in_game_briefing(Runtime&);
// Is the briefing of high resolution shown, if the player has one?
bool briefing_as_configured(Runtime&);
void tick_mission_briefing(Runtime&);
void click_briefing_gadget(Runtime&, const std::string& gadget);
bool press_briefing_default(Runtime&, bool back);  // false when that button isn't there
void draw_briefing_text(Runtime&);

// For the screen's description.
const char* briefing_background(const ScreenContext& context, void* user);
void enter_briefing(const ScreenContext& context, void* user);

// `delay`: silence before it, in frames of a thirtieth of a second.
void play_briefing_narration(Runtime&, const std::string& file, u32 delay);
void stop_briefing_audio(Sounds&);

}  // namespace zq::app
