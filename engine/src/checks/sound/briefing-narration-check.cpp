/*
 * Walks the real menus into a mission's briefing and, at its stops, compares the caption drawn on
 * the SHUTUP button with whether the sound player has a stream running. The steps share one
 * Runtime and do not reset it, so each depends on the screen that the one before leaves: the first
 * opens the campaign screen, the next three return to it, and the last goes on into a match.
 * Caption and player are read separately, so a button that changes without touching the sound
 * fails, and so does the reverse. A failed requirement stops the walk where it stands.
 */
#include "checks/sound/briefing-narration-check.h"

#include <SDL3/SDL.h>

#include <cstdio>
#include <string>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/screens/campaign/briefing.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "app/sound/sounds.h"
#include "checks/reports.h"
#include "checks/skirmish-view.h"
#include "checks/synthetic-clicks.h"
#include "ui/gadgets/gadget-kinds.h"

namespace zq::app {
namespace {

constexpr char narration_on[] = "Narration", narration_off[] = "No Narration";

constexpr Requirement require_narration{"briefing narration check: "};

void tell(const std::string& text) { std::printf("briefing narration check: %s\n", text.c_str()); }

struct NarrationCheck {
  Runtime& runtime;

  // Answers for whatever stream the player has, not for the narration by name. Other streamed
  // sound in the briefing or at the start of the mission would count as narration here.
  bool plays() { return sounds(runtime).player.stream_busy(); }
  bool on(Screen screen) const { return runtime.state.screen == screen; }
  void click(const char* name) { exercise_click(runtime, name); }

  // Gives the text as the renderer would draw it: the button's text holds the captions of its
  // stages, and the stage picks one. A gadget without an entry in stages_of counts as stage 0.
  std::string shutup_caption() {
    const auto* gadget = widget(runtime, "SHUTUP");
    const auto* button = gadget ? std::get_if<ui::gui_layout::ButtonFields>(&gadget->fields) : nullptr;
    require_narration(button && gadget->common.id == ui::gui_layout::kinds::button,
                      "the briefing has no SHUTUP button");
    const auto& stages = frontend_view(runtime).stages_of;
    const auto stage = stages.find("SHUTUP");
    return std::string{
        ui::frontend_renderer::staged_caption(button->text, stage == stages.end() ? u8{0} : stage->second)};
  }

  // The screen is required first, because the SHUTUP gadget is looked up in whatever layout is
  // loaded and would give a misleading failure on another screen.
  void expect_narration(const std::string& caption, const std::string& moment) {
    require_narration(on(Screen::briefing), "the briefing is not open " + moment);
    const std::string shown = shutup_caption();
    require_narration(shown == caption, "SHUTUP shows '" + shown + "' " + moment);
    // The caption also decides what is expected of the player: "Narration" demands a running
    // stream, and the other caption demands silence.
    const bool wanted = caption == narration_on;
    require_narration(plays() == wanted, (wanted ? "no narration plays " : "the narration plays ") + moment);
    tell(moment + ", SHUTUP '" + caption + "', narration " + (wanted ? "playing" : "silent"));
  }

  void expect_silent_mission(const std::string& how) {
    require_narration(on(Screen::match) && runtime.match, how + " did not start the mission");
    require_narration(!plays(), "the narration plays on into the mission after " + how);
    tell(how + ", narration silent in the mission");
  }

  void expect_campaigns(const std::string& how) {
    require_narration(on(Screen::new_campaign), how + " did not go back to NEWGAME.GUI");
    require_narration(!plays(), "the narration plays on after " + how);
    tell(how + ", narration silent");
  }

  // Has to start at the main menu, where SINGLE is found, and ends on the campaign screen that the
  // steps below click Start on.
  void open_campaigns() {
    click("SINGLE");
    require_narration(on(Screen::single_player), "did not reach SINGLE.GUI");
    click("NewCamp");
    require_narration(on(Screen::new_campaign), "New Campaign did not open NEWGAME.GUI");
  }

  void snapshot(const char* label) {
    const auto& wanted = runtime.options.snapshot;
    if (wanted.empty()) return;
    // The label goes between stem and extension: with the option set to shots/run.ppm, "open"
    // writes shots/run-open.ppm. The extension is .ppm whatever the option had, and an empty
    // option writes nothing.
    const auto name = wanted.stem().string() + "-" + label + ".ppm";
    write_ppm(wanted.parent_path() / name, frame_without_cursor(runtime));
  }

  void button_switches_it() {
    click("Start");
    expect_narration(narration_on, "as the briefing opens");
    snapshot("open");
    click("SHUTUP");
    expect_narration(narration_off, "after SHUTUP is turned off");
    snapshot("off");
    click("SHUTUP");
    expect_narration(narration_on, "after SHUTUP is turned on again");
    snapshot("on");
    click("PrevMenu");
    expect_campaigns("PrevMenu");
  }

  // A briefing that was left in silence speaks when it opens again.
  void silence_is_not_kept() {
    click("Start");
    expect_narration(narration_on, "as the briefing opens again");
    click("SHUTUP");
    expect_narration(narration_off, "after SHUTUP is turned off again");
    click("PrevMenu");
    click("Start");
    expect_narration(narration_on, "as the briefing opens after it was left silent");
  }

  void end_is_seen() {
    // A tick while the stream still runs must change nothing. Without this, a tick that always
    // switched the button off would pass the check below.
    tick_mission_briefing(runtime);
    expect_narration(narration_on, "while the narration plays");
    // Stopping the stream stands in for a narration that has run out. The button is not clicked,
    // so only the next tick can notice the silence and change the caption.
    sounds(runtime).player.stop_stream();
    SDL_Delay(50);
    tick_mission_briefing(runtime);
    expect_narration(narration_off, "once the narration is over");
    snapshot("over");
    press_check_key(runtime, SDLK_ESCAPE);
    expect_campaigns("Escape");
  }

  void missions_begin_in_silence() {
    click("Start");
    expect_narration(narration_on, "as the briefing opens for Start");
    // The same name is clicked twice on different screens: the first Start opened the briefing
    // from the campaign screen, this one is the briefing's own and begins the mission.
    click("Start");
    expect_silent_mission("Start");
    snapshot("mission");
    // The mission has replaced the menus, so the way through them is walked again before Enter can
    // be tried on a fresh briefing.
    leave_for_main_menu(runtime);
    open_campaigns();
    click("Start");
    expect_narration(narration_on, "as the briefing opens for Enter");
    press_check_key(runtime, SDLK_RETURN);
    expect_silent_mission("Enter");
  }
};

}  // namespace

void check_briefing_narration(Runtime& runtime) {
  // Muted, the first expectation of a running stream would fail and blame the briefing, so the
  // option is refused before anything is clicked.
  require_narration(!runtime.options.mute, "--mute plays no narration to check");
  NarrationCheck check{runtime};
  check.open_campaigns();
  check.button_switches_it();
  check.silence_is_not_kept();
  check.end_is_seen();
  check.missions_begin_in_silence();
  tell("the narration stops whenever the briefing silences it or is left");
}

}  // namespace zq::app
