// Profile texts check: where a mod has words of its own for a match, they are the ones that show.
#include <memory>

#include "app/core/options/options.h"
#include "app/drawing/scene/match-scene.h"
#include "app/match/hud/match-messages.h"
#include "app/match/hud/unit-panel.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/match-pictures.h"
#include "app/screens/settings/settings-state.h"
#include "checks/match-dialogs/panel-clicks.h"
#include "checks/match-view/match-view-checks.h"
#include "checks/match-view/view-check.h"
#include "data/mods/mod-profile.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/orders/orders.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

using data::mod_profile::ModProfile;

// The panel is kept as raw pixels, since its status text is drawn and not readable as a string.
// Equality over all three members is what later proves that the usual texts are back.
struct Texts {
  std::vector<u8> unit_panel;  // as drawn
  std::string exit_question, kill_lead;
  bool operator==(const Texts&) const = default;
};

// Collects the three texts by driving the real panel, pause menu and message list. It undoes what
// would disturb the next call, as the check calls it three times and compares the results.
Texts shown_texts(const ViewCheck& check, u16 paralyzed) {
  constexpr i32 kills = 3;
  Runtime& runtime = check.runtime;
  Texts texts;
  render_match_surface(runtime);
  // The unit panel is drawn for the unit under the pointer, so the paralyzed one is put there
  // without moving the mouse.
  const base::ScopedValue pointed{check.view().hover_unit, paralyzed};
  std::vector<u8>& hud = match_pictures(runtime).hud.pixels;
  // Cleared so that the copy holds just what draw_unit_panel paints. Leftovers of an earlier frame
  // could make two equal panels differ.
  std::ranges::fill(hud, u8{0});
  match_pictures(runtime).paint_on_battlefield = false;
  draw_unit_panel(runtime);
  texts.unit_panel = hud;

  show_match_pause_menu(runtime);
  // The buttons are pressed in this order because the second belongs to what the first one opens.
  // The question has to be read before the match resumes.
  for (const char* button : {"EXIT", "EXITGAME"}) activate_pause_gadget(runtime, button);
  texts.exit_question = panel_text("TITLE");
  resume_match_pause(runtime);

  const auto& board = check.match().listeners->kill_board_hooks;  // missions know no lead, so it is told by hand
  // Without this the lines of an earlier call could be joined to the new one, and the comparison
  // with the exact sentence would fail.
  sim::messages::clear_messages(check.view());
  board.lead_changed(board.user, check.world().local_player, kills);
  for (const std::string& line : match_message_lines(runtime)) texts.kill_lead += line;
  return texts;
}

}  // namespace

void check_profile_texts(Runtime& runtime) {
  constexpr i32 paralysis_ticks = 300;
  const ViewCheck check{runtime, "profile texts check"};
  const u16 unit = check.commander();
  insert_ground_order(check.match(), unit, kinds::paralyze, nullptr, paralysis_ticks, 0);  // even if it is immune
  const Texts usual = shown_texts(check, unit);

  const ModProfile* played = mod_profile(runtime);
  // Starts from a copy of the profile in play, or an empty one without a mod, so that just the
  // three strings below differ from the usual state.
  const auto profile = std::make_shared<ModProfile>(played ? *played : ModProfile{});
  profile->strings.status.paralyzed = "Frozen stiff";
  profile->strings.message.exit_confirm = "Leave them to it?";
  profile->strings.message.kill_lead = "%s is ahead by %d";
  {
    ProfileLayers& layers = engine_settings_state(runtime).layers;
    // The profile in force is kept in one of two places, depending on whether the settings have
    // loaded their layers. The swap ends with this block, which the last comparison relies on.
    const base::ScopedValue swapped{layers.loaded ? layers.played : runtime.options.mod_profile,
                                    ProfileLayers::Profile{profile}};
    const Texts own = shown_texts(check, unit);
    check.require(own.unit_panel != usual.unit_panel, "the unit's status is not the profile's");
    check.require(own.exit_question == "Leave them to it?", "the exit question is", own.exit_question);
    // The pattern "%s is ahead by %d" is filled with the local player's name and the 3 kills that
    // shown_texts reports.
    check.require(own.kill_lead == joined(check.world().players[check.world().local_player].name, " is ahead by 3"),
                  "the lead is told as", own.kill_lead);
  }
  check.require(shown_texts(check, unit) == usual, "the texts did not come back with the profile");
  check.say("a profile's status, exit question and kill lead show in the match");
}

}  // namespace zq::app
