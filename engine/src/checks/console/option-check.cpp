// The check of the commands that change the player's options: what they set, and when it is saved.
#include <SDL3/SDL.h>

#include "app/drawing/pacing/frame-pacing.h"
#include "app/drawing/pacing/frame-stats-panel.h"
#include "app/match/hud/side-column/build-pages.h"
#include "app/match/view/selection/selected-units.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/screens/settings/apply-settings.h"
#include "checks/console/console-checks.h"
#include "checks/console/console-driver.h"
#include "ui/engine-settings/settings.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

namespace visual = ui::frontend_state::initialization::visual;

// Types option commands into a running match and follows each value through the places that hold
// it: the match's own view, the preferences in memory, the saved file and the live settings.
// Commands without an argument must toggle and save, while an argument given to the toggles must
// set the value and leave the saved one alone. Each check notes or forces a starting state, since
// the expected values depend on what the command before it left. Settings are read through a
// function that first takes the live values, so that they are not stale.
const ui::engine_settings::EngineSettings& live_settings(Runtime& runtime) {
  take_live_settings(runtime);
  return engine_settings(runtime);
}

// Covers the options that are saved as numbers, and shows that a save triggered by one of them
// also writes the sound flags of the match.
void check_saved_numbers(const ConsoleDriver& check) {
  // A copy, so it keeps the values from the start while the commands change the preferences.
  const auto entry = check.preferences;
  check.require(check.view.interface_mode == entry.interface_type && check.view.display_flags == entry.visual_flags,
                "the match did not start from the saved scroll speed, interface and graphics options");
  // Serves as a plain save: it sets the scroll speed the player had and so writes the options
  // without changing that one.
  const auto save = [&] { check.enter("+scrollspeed ", +entry.scroll_speed); };
  check.enter("+scrollspeed 300");
  // 300 is over the limit and must be held at 255, both in memory and in the file.
  check.require(check.preferences.scroll_speed == 255 && check.saved("scrollspeed") == 255,
                "+scrollspeed 300 did not set and save the greatest scroll speed");
  save();
  check.require(check.saved("scrollspeed") == entry.scroll_speed, "+scrollspeed did not save the restored speed");

  constexpr u16 speech = ui::frontend_state::initialization::sound::speech;
  const bool speaks = entry.sound_flags & speech;
  check.require(check.view.sound_flags == entry.sound_flags, "the match did not start from the saved sound flags");
  // Flipped only in the match and not in the preferences, so the saved value can change only if
  // the save reads the match.
  check.view.sound_flags ^= speech;
  save();
  check.require(check.saved("speechfx") == !speaks, "a save did not take speechfx from the match");
  check.view.sound_flags ^= speech;
  save();
  check.require(check.saved("speechfx") == speaks && check.preferences.sound_flags == entry.sound_flags,
                "a save did not put speechfx back");

  const auto set_interface = [&](i32 mode) {
    check.enter("+iface ", mode);
    return check.view.interface_mode == mode && check.saved("Interface Type") == mode;
  };
  check.require(set_interface(1), "+iface 1 did not set and save the right-click interface");
  check.require(set_interface(entry.interface_type), "+iface did not restore the interface");
}

// With the option on, a digit alone picks a squad; with it off, the digit turns the build page and
// Alt with the digit picks the squad. The check toggles the option, presses the keys in both
// states, and restores the bit and the selection.
void check_switch_alt(const ConsoleDriver& check) {
  Runtime& runtime = check.runtime;
  const auto on = [&] { return (check.view.display_flags & visual::switch_alt) != 0; };
  const auto enter = [&](const char* line, bool wanted, i64 saved, const char* failure) {
    check.enter(line);
    check.require(on() == wanted && check.saved("SwitchAlt") == saved, line, failure);
    check.require(live_settings(runtime).select_groups_without_alt == wanted, line,
                  " left the Select groups without Alt setting");
  };
  const bool was_on = on();
  const std::vector<u16> selection = selected_local_ids(runtime);
  // The saved value is read before the line is entered, so this expects it to be unchanged. It
  // also forces the bit off, which the toggle after it counts on.
  enter("+switchalt 0", false, check.saved("SwitchAlt"), " saved or left the bit");
  enter("+switchalt", true, 1, " did not set and save the bit");

  const Unit* unit = check.first_unit_of(check.world.local_player);
  check.require(unit, "no local unit for the squad keys");
  // Clears the selection first, so the unit can be selected afterwards only if the key picked its
  // squad.
  const auto picks = [&](u16 modifiers) {
    check.select({});
    check.press(SDLK_1, modifiers);
    return (unit->state_flags & unit_state::selected) != 0;
  };
  check.select({&unit->index, 1});
  check.press(SDLK_1, SDL_KMOD_LCTRL);
  check.require(unit->squad == 1, "Ctrl+1 did not put the selected unit in squad 1");
  check.require(!picks(SDL_KMOD_LALT), "Alt+1 picked squad 1 with SwitchAlt on");
  check.require(picks(0), "1 did not pick squad 1 with SwitchAlt on");

  enter("+switchalt", false, 0, " did not clear and save the bit");
  // Page 1 is shown first, so that the return to page 0 by the next key is a visible change.
  check.press(SDLK_2);
  check.require(match_panel_page(runtime) == 1, "2 did not show build page 1 with SwitchAlt off");
  check.press(SDLK_1);
  check.require(match_panel_page(runtime) == 0, "1 did not show the order page with SwitchAlt off");
  check.require(!picks(0), "1 picked squad 1 with SwitchAlt off");
  check.require(picks(SDL_KMOD_LALT), "Alt+1 did not pick squad 1 with SwitchAlt off");

  // 3 sets the bit and 2 clears it, so a number other than 0 does not always mean on. The saved
  // value stays 0 from the toggle before.
  enter("+switchalt 3", true, 0, " saved or left the bit clear");
  enter("+switchalt 2", false, 0, " saved or left the bit set");
  // The bit is clear and 0 is saved at this point, so one toggle restores a player's setting that
  // was on.
  if (was_on) check.enter("+switchalt");
  check.select(selection);
}

void check_statistics(const ConsoleDriver& check) {
  Runtime& runtime = check.runtime;
  // Loads the file again on each call, so it sees what was really written and not a value kept in
  // memory.
  const auto saved = [&] {
    return platform::preferences::load(runtime.preferences.make().file)["zaqmire.frame-stats"];
  };
  const auto enter = [&](const char* line, bool shown, const std::string& stored, const char* failure) {
    check.enter(line);
    check.require(frame_clock(runtime).stats_shown == shown && saved() == stored, line, failure);
    check.require(!shown || live_settings(runtime).frame_stats, line, " left the Show performance statistics setting");
  };
  // Hides the panel without the console, to begin from a known state whatever the player had.
  show_frame_stats(runtime, false);
  enter("+stats 1", true, saved(), " saved or hid the panel");
  enter("+stats", false, "0", " did not hide and save");
  enter("+stats", true, "1", " did not show and save");
  // The argument hides the panel but leaves the stored 1, so the two now differ. The next toggle
  // must go by what is shown and turn it on, which the last one proves by hiding it and storing 0.
  enter("+stats 0", false, "1", " saved or showed the panel");
  check.enter("+stats");
  enter("+stats", false, "0", " did not hide and save again");
}

}  // namespace

void check_console_option_commands(Runtime& runtime) {
  const ConsoleDriver check{runtime, "console option check"};
  // Goes first, because it compares the match's options with the saved ones as they were at the
  // start.
  check_saved_numbers(check);
  check_switch_alt(check);
  check_statistics(check);
  check.tell(
      "+scrollspeed and +iface set and save their options, a save takes the match's sound flags, +switchalt toggles "
      "and saves (with an argument sets without saving) and the digit keys and the settings follow it, and +stats "
      "toggles and saves (with an argument sets without saving)");
}

}  // namespace zq::app
