// The checks of the sliders for brightness and volumes on the game's own pages of options.
#include <SDL3/SDL.h>

#include <algorithm>

#include "app/controls/input/dispatch.h"
#include "app/core/options/options.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/window/display-gamma.h"
#include "app/program/startup/intro-movies.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "audio/sound-registry.h"
#include "checks/console/console-checks.h"
#include "checks/console/console-driver.h"
#include "checks/front-end/check-scrolling.h"
#include "checks/front-end/screen-driver.h"
#include "checks/synthetic-clicks.h"

namespace zq::app {
namespace {

// Drives the brightness and volume sliders on the options pages as a player would, then compares
// the preferences in memory, the saved file and what the game shows or plays. OptionsDriver turns
// a setting into a place of the knob, and GammaCheck and VolumeCheck build on it. A change counts
// as kept only once the page is left by PREV, Escape or a quit; CANCEL must bring back the entry
// values. The volume check ends with kept in the file, and a run with fresh set reads it back.
struct OptionsDriver : ScreenDriver {
  using ScreenDriver::ScreenDriver;

  ui::frontend_state::initialization::Preferences& preferences = frontend_session(runtime).preferences;

  void go(const char* button, Screen screen, const char* failure) const {
    exercise_click(runtime, button);
    require_screen(screen, failure);
  }
  void open_pages(const char* failure) const {
    load(runtime, Screen::options);
    require_screen(Screen::options, failure);
  }
  // The first place of the knob that stands for the value.
  i32 knob_step(const char* slider, i32 value, i32 most) const {
    // Rounds up, so a value gets the lowest place that reaches it. With a range of 129 and most
    // 64, value 7 gives (128 * 7 + 63) / 64 = 14; value 0 gives 0 and most gives range - 1.
    return ((check_scroll_bar(runtime, slider).range - 1) * value + most - 1) / most;
  }
  void slide(const char* slider, i32 value, i32 most) const {
    drag_check_knob(runtime, slider, knob_step(slider, value, most) - check_scroll_bar(runtime, slider).knob_pos);
  }
};

struct GammaCheck : OptionsDriver {
  explicit GammaCheck(Runtime& program) : OptionsDriver(program, "options gamma check") {}

  static constexpr i32 top = 20;
  static constexpr f32 top_factor = 1.3333334f;

  bool set_to(i32 setting, f32 factor) const {
    return preferences.gamma == setting && output_layers(runtime).gamma.factor == factor;
  }
  // Applies the display's gamma to a copy of the frame and compares it with the same pixels worked
  // out here. Each channel is multiplied, held at 255 and truncated: at top_factor, 100 becomes
  // 133, and 200 would be 266 but becomes 255.
  bool shown_through(f32 factor) const {
    const Surface plain = frame();
    Surface shown = plain;
    apply_gamma_rgb(runtime, shown.pixels.data(), shown.pixels.size() / 3, 3);
    return std::ranges::equal(shown.pixels, plain.pixels, {}, {},
                              [factor](u8 channel) { return static_cast<u8>(std::min(f64{factor} * channel, 255.0)); });
  }
  void slide_to_top() const {
    open_pages("the source options screen did not load");
    go("VISUALS", Screen::visuals, "VISUALS did not open the visuals panel");
    require(widget(runtime, "GAMMA"), "the visuals panel has no GAMMA slider");
    slide("GAMMA", top, top);
  }
};

struct Volumes {
  i32 effects, music, speech;
  bool operator==(const Volumes&) const = default;
};
// What check_options_volumes leaves saved and a run with fresh set expects. The other triples in
// these checks differ from it in all three fields, so that a value left unchanged shows.
constexpr Volumes kept{7, 5, 5};

struct VolumeCheck : OptionsDriver {
  explicit VolumeCheck(Runtime& program) : OptionsDriver(program, "options volume check") {}

  static constexpr i32 loudest = 64;

  Volumes active() const { return {preferences.fx_volume, preferences.music_volume, preferences.unit_chat}; }

  void open() const {
    if (runtime.state.screen == Screen::main_menu) exercise_click(runtime, "SINGLE");
    // Music is let through because check_escape_and_quit sends the quit from that page and presses
    // no button afterwards, so the next set can begin there.
    if (runtime.state.screen != Screen::music)
      require_screen(Screen::single_player, "the single-player menu is not active");
    open_pages("Options did not open");
  }

  // Makes the choices without committing them: it ends on the Music page, and the caller settles
  // their fate by PREV, CANCEL, Escape or a quit.
  void set(const Volumes& wanted) const {
    open();
    go("SOUND", Screen::sound, "Sound did not open");
    slide("FXVOL", wanted.effects, loudest);
    // SPEECH steps through its choices, so it is pressed until the wanted one is active, three
    // times at most. If that one never comes up, the last check in set fails.
    for (i32 i = 0; i < 3 && active().speech != wanted.speech; ++i) exercise_click(runtime, "SPEECH");
    go("MUSIC", Screen::music, "Music did not open");
    slide("MUSICVOL", wanted.music, loudest);
    require(active() == wanted, "the controls did not apply their choices");
  }

  void verify(const Volumes& wanted) const {
    const auto saved = [this](const char* name) { return static_cast<i32>(saved_general_number(runtime, name)); };
    require(active() == wanted, "the active audio values disagree");
    require(Volumes{saved("fxvol"), saved("musicvol"), saved("unitchat")} == wanted,
            "the stored audio values disagree");
    constexpr u32 full = 65'535;
    // The gain follows the effects volume, not the music volume, and is 0 when the saved Sound
    // Mode is 0.
    const f32 gain = saved("Sound Mode") ? audio::game_audio::output_gain(full, static_cast<u32>(wanted.effects)) : 0;
    require(starting_movie_volume(runtime.options) == gain, "startup movies do not read the saved sound gain");
  }

  void reopen() const {
    const auto knob_shows = [this](const char* slider, i32 value) {
      const i32 knob = check_scroll_bar(runtime, slider).knob_pos;
      // A value may cover several places, so it accepts those from its own first place up to the
      // first of the next value: with a range of 129, value 7 covers 14 and 15.
      return knob >= knob_step(slider, value, loudest) && knob < knob_step(slider, value + 1, loudest);
    };
    open();
    go("SOUND", Screen::sound, "Sound did not open");
    require(active() == kept, "reopening Sound changed a saved value");
    require(knob_shows("FXVOL", kept.effects), "the effects knob does not show the saved value");
    go("MUSIC", Screen::music, "Music did not open");
    require(active() == kept, "reopening Music changed a saved value");
    require(knob_shows("MUSICVOL", kept.music), "the music knob does not show the saved value");
    exercise_click(runtime, "CANCEL");
    verify(kept);
  }

  void check_escape_and_quit() {
    constexpr Volumes escaped{11, 13, 0}, quit{9, 3, 10};
    set(escaped);
    key_down({SDLK_ESCAPE});
    require(running && runtime.state.screen == Screen::single_player, "Escape did not return to the menu");
    verify(escaped);
    tell("Escape commits through the normal exit action");

    set(quit);
    SDL_Event event{};
    event.type = SDL_EVENT_QUIT;
    dispatch_event(runtime, event, running);
    require(!running || runtime.state.quit, "the system quit did not end the run");
    verify(quit);
  }
};

}  // namespace

void check_options_gamma(Runtime& runtime) {
  const GammaCheck check{runtime};
  const i32 entry = check.preferences.gamma;
  const f32 entry_factor = gamma_factor_of_setting(entry);
  const auto saved = [&runtime] { return saved_general_number(runtime, "Gamma"); };
  const i64 saved_entry = saved();

  check.slide_to_top();
  check.require(check.set_to(check.top, check.top_factor),
                "the top of the GAMMA slider did not store 20 and show gamma 20 / 24 + 0.5");
  check.require(display_gamma_table(runtime) && check.shown_through(check.top_factor),
                "the screen was not shown through the new gamma");
  check.go("CANCEL", Screen::single_player, "CANCEL did not return to SINGLE.GUI");
  // The file may hold either its old number or the entry value, since the active preference need
  // not have matched the file at the start.
  check.require(check.set_to(entry, entry_factor) && (saved() == saved_entry || saved() == entry),
                "CANCEL did not restore and show the entry gamma, or saved the slider's");
  check.require(check.shown_through(entry_factor), "the screen was not shown through the entry gamma");

  check.slide_to_top();
  check.go("PREV", Screen::single_player, "Previous Menu did not return to SINGLE.GUI");
  check.require(check.set_to(check.top, check.top_factor) && saved() == check.top,
                "Previous Menu did not keep and save gamma 20");

  // PREV has just saved 20, so the preference must be set back before the save, or 20 would be
  // written again.
  check.preferences.gamma = entry;
  frontend_hosts(runtime).save_preferences();
  apply_saved_gamma(runtime);
  check.require(saved() == entry, "the entry gamma was not saved back");
  check.tell(joined("the GAMMA slider shows gamma ", check.top_factor, ", CANCEL shows ", entry_factor,
                    " again, Previous Menu saves 20"));
}

void check_options_volumes(Runtime& runtime, bool fresh) {
  VolumeCheck check{runtime};
  check.require(runtime.options.preferences_file.has_value(), "requires an isolated preferences file");
  if (fresh) {
    check.verify(kept);
    check.reopen();
    return check.tell("fresh process reads effects=7 music=5 speech=5; visible controls and startup movie gain agree");
  }
  // Fits two cases only: PREV with kept, which commits those values, or CANCEL with others, which
  // must fall back to them. PREV with other values would fail in verify.
  const auto leave = [&](const Volumes& chosen, const char* button) {
    check.set(chosen);
    exercise_click(runtime, button);
    check.verify(kept);
  };
  leave(kept, "PREV");
  check.reopen();
  check.tell("OK and reopening preserve all three values");
  leave({21, 23, 0}, "CANCEL");
  check.tell("Cancel restores all three values");
  check.check_escape_and_quit();
  // The quit left its own volumes saved, so kept has to be committed again for the fresh run.
  leave(kept, "PREV");
  check.tell("effects/music/speech persist through OK, reopen, Escape and quit; Cancel restores the entry values");
}

}  // namespace zq::app
