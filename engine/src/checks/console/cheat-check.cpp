// The checks of the cheats: that skirmishes allow them, missions only after the passphrase, and what each does.
#include <algorithm>
#include <filesystem>

#include "app/core/services/offline-services.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/drawing/output/match-fog.h"
#include "app/files/user-folder/player-folder.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/setup/meteors.h"
#include "app/match/view/radar.h"
#include "checks/console/console-checks.h"
#include "checks/console/console-driver.h"
#include "checks/match-dialogs/panel-clicks.h"
#include "checks/reports.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/rules/health/unit-health.h"
#include "sim/rules/sight/match-knowledge.h"
#include "sim/rules/sight/visibility-state.h"
#include "ui/dialogs/dialog-stack.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using namespace ui::console;
using data::campaign::SessionKind;

using namespace sight_flag;
// The part of the sight rules that these checks compare; other bits of the field are masked out.
constexpr u8 sight_bits = mapping | line_of_sight | altitude;

// Those that answer a text say what they have seen.
struct CheatCheck : ConsoleDriver {
  explicit CheatCheck(Runtime& program) : ConsoleDriver(program, "console cheat check") {}

  const u8 own = world.local_player;
  // Read when the check is built, so build it before entering any cheat. Later checks compare with
  // this value and bring the rules back to it.
  const u8 entry_sight = sight();

  u8 sight() const { return world.sight_rules & sight_bits; }

  // True when it gave the viewed player what it should.
  bool atm_pays() const {
    // A copy, since the live record changes under the cheat. Either both stores rise by exactly
    // the amount or neither changes; anything else throws. With an amount of 1000, 200 metal must
    // become 1200. False therefore means that the cheat was refused.
    const Player before = world.players[world.viewing_player];
    const u8 chat_mode = view.chat_mode;
    enter("+atm");
    require(echoed("+atm"), "+atm was not echoed");
    require(view.chat_mode == chat_mode, "the cheat's echo left its chat mode set");
    const Player& after = world.players[world.viewing_player];
    const bool unchanged = after.metal == before.metal && after.energy == before.energy;
    require(unchanged || (after.metal == before.metal + console.atm_amount &&
                          after.energy == before.energy + console.atm_amount),
            "+atm did not add its amount of metal and energy to the viewed player");
    return !unchanged;
  }

  // Rebuilds the minimap before handing it out, so that it shows the rules in force now. The
  // answer refers to the live state, which the next call changes; callers copy the number they
  // want to keep.
  const RadarState& fresh_radar() const {
    ensure_radar_surfaces(runtime);
    reset_sight_presentation(runtime, false);
    run_radar_ticks(runtime);
    return runtime.radar.make();
  }

  // Counted from the viewed player's side, so the result changes with +view as well as with the
  // sight rules.
  auto hidden_units() const {
    return std::ranges::count_if(match.state.units, [this](const Unit& unit) {
      return lives(unit) && unit.player_id != world.viewing_player && !unit_visible(match, world.viewing_player, unit);
    });
  }

  bool heard(u8 player) const {
    const Unit* unit = first_unit_of(player);
    // The plus sign turns the small integer into an int, so that it prints as a number and not as
    // a character.
    require(unit, "player ", +player, " has no live unit");
    NativeOfflineServices& services = match_services(runtime).offline;
    // Lets earlier announcements out first, so that they do not stand in the way of the one queued
    // below.
    for (i32 i = 0; i < 8; ++i) services.pump_announcements();
    services.enqueue_announcement(match.slots[unit->index], data::UnitAnnouncementCategory::select);
    // True when the unit just queued is among the announcements that come out of this pump.
    return std::ranges::count(services.pump_announcements(), unit->index, &audio::game_audio::UnitAnnouncement::unit);
  }

  std::string check_radar() const {
    const u32 before = fresh_radar().dot_count;
    // Counts every unit with a type, whoever owns it, as full radar is expected to show them all.
    const auto units = std::ranges::count_if(match.state.units, [](const Unit& unit) { return unit.type_index != 0; });
    enter("+radar");
    require(option(full_radar), "+radar did not turn full radar on");
    const u32 all = fresh_radar().dot_count;
    // Needs at least one unit out of contact at the start. With 12 dots for 40 units, the cheat
    // must give 40 and its second entry 12 again.
    require(all == units && all > before, "+radar did not put every unit on the minimap");
    enter("+radar");
    require(!option(full_radar) && fresh_radar().dot_count == before,
            "+radar did not take the units out of contact off the minimap again");
    return joined("+radar showed ", all, " units for ", before);
  }

  // Moves the view to another player and back. The cheats in between show that money, sight and
  // unit voices follow the viewed player and not the local one.
  std::string check_view() const {
    // Stops at the first live player other than the local one, or at player_count when there is
    // none.
    u8 other = 0;
    while (other < player_count && (other == own || !live_player(world, other))) ++other;
    require(other < player_count, "no other player is in the game");
    require(heard(own) && !heard(other), "the local view does not hear its own units only");
    enter("+view ", +other);
    require(world.viewing_player == other, "+view did not move the view to the other player");
    const auto hidden = hidden_units();
    require(hidden > 0, "+view did not hide what the viewed player cannot see");
    // atm_pays reads the stores of the viewed player, so here it tests the other player's.
    require(atm_pays(), "+atm did not fill the viewed player's stores");
    require(heard(other) && !heard(own), "+view did not let the viewed player's units speak");
    // The view has to return before the next checks, which take the local player's sight for
    // granted.
    enter("+view ", +own);
    require(world.viewing_player == own && heard(own), "+view did not move the view back");
    return joined("+view moved the view to player ", +other, ", which hid ", hidden, " units, and back");
  }

  std::string check_sight_rules() const {
    enter("+los");
    // The cheat flips its bit, so the exclusive or gives the expected rules whether line of sight
    // was on or off at the start.
    require(sight() == (entry_sight ^ line_of_sight) &&
                match_fog_options(runtime).line_of_sight == ((sight() & line_of_sight) != 0),
            "+los did not switch line of sight");
    // Tested only when the flip has turned line of sight off; otherwise the first half is already
    // true.
    require((sight() & line_of_sight) || std::ranges::count(fresh_radar().seen, 0) == 0,
            "with line of sight off the minimap still greys ground out of sight");
    enter("+los");
    require(sight() == entry_sight, "+los did not switch line of sight back");
    enter("+mapping");
    require(sight() == (entry_sight ^ mapping) && match_fog_options(runtime).mapping == ((sight() & mapping) != 0),
            "+mapping did not switch mapping");
    // Each cell of the grid holds one bit per player. For player 2 a cell of 0b0100 shifts down to
    // 1 and counts as mapped. As above, this is tested only when the rule is now off.
    require((sight() & mapping) ||
                std::ranges::all_of(match.knowledge->sight_grid.mapped, [this](u16 by) { return by >> own & 1; }),
            "with mapping off the view still has unmapped ground");
    enter("+mapping");
    require(sight() == entry_sight, "+mapping did not switch mapping back");
    return "+los and +mapping switched their rules";
  }

  std::string check_reveal() const {
    const auto hidden = hidden_units();
    // Without a hidden unit the cheat would have nothing to show and the check would prove
    // nothing.
    require(hidden > 0, "every unit of the other players is in sight already");
    enter("+nowisee");
    // This cheat clears both rules instead of flipping them, and must leave the altitude bit
    // alone.
    require(sight() == (entry_sight & ~(mapping | line_of_sight)) && hidden_units() == 0,
            "+nowisee did not show every unit");
    // +mapping and +los are flips, so only the rules that were on at the start are entered again;
    // entering one that was off would switch it on.
    if (entry_sight & mapping) enter("+mapping");
    if (entry_sight & line_of_sight) enter("+los");
    require(sight() == entry_sight && hidden_units() == hidden, "the sight rules did not come back after +nowisee");
    return joined("+nowisee showed ", hidden, " hidden units");
  }

  std::string check_damage() const {
    // Enters the line, if there is one, and answers what a shot of 1000 does under the options
    // then in force.
    const auto damage_after = [this](const char* line) {
      if (line) enter(line);
      return sim::unit_health::projectile_damage(1000, 1, nullptr, world, match.rules_view());
    };
    require(damage_after(nullptr) == 1000, "a shot's damage is already changed");
    // Both cheats are switches that work together, so the order of these lines carries the test:
    // double gives 2000, double and half 1000, half alone 500, and neither 1000 again.
    require(damage_after("+doubleshot") == 2000, "+doubleshot did not double a shot's damage");
    require(damage_after("+halfshot") == 1000, "+halfshot did not halve the doubled damage");
    require(damage_after("+doubleshot") == 500, "+halfshot did not halve a shot's damage");
    require(damage_after("+halfshot") == 1000, "+halfshot did not turn off");
    return "+doubleshot and +halfshot doubled and halved a shot";
  }

  // The storm switch is tested in either case. Only with drop set is a meteor called down, which
  // adds a projectile to the match.
  std::string check_meteors(bool drop) const {
    const auto& meteors = match_meteors(runtime);
    const bool were_on = meteors.enabled;
    enter("+meteor 1");
    require(meteors.enabled, "+meteor 1 did not turn storms on");
    enter("+meteor 0");
    require(!meteors.enabled, "+meteor 0 did not turn storms off");
    // Storms are off at this point, so only a match that had them on needs the switch again.
    if (were_on) enter("+meteor 1");
    if (!drop) return "+meteor turned storms on and off";
    const i32 shots = world.projectile_count;
    enter("+meteor");
    // The new projectile is looked for after a tick, not right after the command.
    tick();
    require(world.projectile_count > shots, "+meteor did not drop a meteor");
    return "+meteor turned storms on and off, +meteor dropped a meteor";
  }

  std::string check_poster() const {
    const fs::path folder = game_file_path(runtime, "cheat-posters", ui::frontend::SavePathUse::writing);
    const fs::path file = folder / "screenshots" / "BIGSHOT0001.bmp";
    std::error_code error;
    // A picture left by an earlier run would pass for a new one, so the folder goes first. The
    // error code keeps a folder that does not exist from throwing.
    fs::remove_all(folder, error);
    const std::string usual = std::exchange(preferences.image_output_directory, "cheat-posters");
    enter("+makeposter 640 480");
    // Put back before the test below can throw, so a failed check does not leave the preference
    // pointing at the temporary folder.
    preferences.image_output_directory = usual;
    require(fs::is_regular_file(file) && fs::file_size(file) > 0, "+makeposter wrote no picture");
    fs::remove_all(folder, error);
    return "+makeposter wrote " + file.filename().string();
  }

  // Runs with cheats allowed, from the local player's view. Each part undoes the switches it used,
  // so that the next starts from the same rules; the metal and energy added by +atm stay.
  std::string check_console_cheat_effects(bool drop_meteor) const {
    require(console_chat_mask(console) & cheat_group, "the chat line does not run cheats");
    require(world.viewing_player == own, "the match does not view the local player");
    require(atm_pays(), "+atm did not add its amount of metal and energy to the viewed player");
    std::string summary = "+atm added its amount";
    // The braces evaluate the checks from left to right, so they run in the order in which they
    // are written.
    for (const std::string& note : {check_radar(), check_view(), check_sight_rules(), check_reveal(), check_damage(),
                                    check_meteors(drop_meteor), check_poster()}) {
      summary += ", " + note;
    }
    require(world.viewing_player == own && sight() == entry_sight && !option(double_shot | half_shot | full_radar),
            "the cheats did not leave the match as they found it");
    return summary;
  }

  void check_settings_sheet() const {
    show_match_pause_menu(runtime);
    press_panel_gadget(runtime, "MISSION");
    const auto* sheet = ui::frontend_dialogs::dialog_top();
    require(sheet, "MISSION left no panel");
    // Compares with the translated text, so the labels are found in whatever language the panels
    // are shown.
    const auto reads = [sheet](const char* text) {
      return std::ranges::any_of(sheet->resources.layout, [text](const auto& gadget) {
        const auto* label = std::get_if<ui::gui_layout::LabelFields>(&gadget.fields);
        return label && label->text == ui::frontend_dialogs::dialog_translate(text);
      });
    };
    // The missing cheat label matters as much as the two that must be there.
    require(reads("Difficulty:") && reads("Max Units:") && !reads("Cheat Codes:"),
            "MISSION did not open the skirmish's Game Settings sheet");
    fs::create_directories(report_folder);
    write_ppm(report_folder / "native-game-settings.ppm", redraw());
    press_panel_gadget(runtime, "OK");
    require(match_menu_shown(runtime) && panel_gadget("MISSION"), "the sheet's OK did not return to the options panel");
    // Takes the match out of its pause, which would otherwise outlast the check.
    resume_match_pause(runtime);
  }
};

}  // namespace

void check_console_skirmish_cheats(Runtime& runtime) {
  const CheatCheck check{runtime};
  // Here the session itself allows cheats; the passphrase must be unset, so that it cannot be what
  // lets them through.
  check.require(match_session_kind(runtime) == SessionKind::skirmish && check.console.session_cheats,
                "the skirmish start did not allow cheats");
  check.require(!check.option(passphrase_given), "the developer passphrase is already set");
  check.require(console_chat_mask(check.console) == (display_group | local_echo | cheat_group),
                "the skirmish chat line does not run options and cheats");
  check.require(check.atm_pays(), "+atm did not add the ATM amount of metal");
  check.enter("+xyzzy");
  check.require(check.echoed("+xyzzy"), "an unknown +word was not sent as chat");
  // No meteor is dropped here, so the skirmish gains no projectile from the check.
  const std::string summary = check.check_console_cheat_effects(false);
  check.check_settings_sheet();
  check.tell(
      "a skirmish runs +atm and echoes it to everyone, sends an unknown +word as chat and shows its Game Settings "
      "without Cheat Codes; ",
      summary);
}

void check_console_campaign_cheats(Runtime& runtime) {
  const CheatCheck check{runtime};
  check.require(match_session_kind(runtime) == SessionKind::campaign && !check.console.session_cheats,
                "the campaign start did not close the cheat gate");
  check.require(!check.option(passphrase_given), "the developer passphrase is already set");
  check.require(console_chat_mask(check.console) == (display_group | local_echo),
                "the campaign chat line does not limit commands to options");
  // Must come before the passphrase is entered: the refusal can be seen only while the gate is
  // closed.
  check.require(!check.atm_pays(), "+atm changed metal before the campaign passphrase");
  const bool clock = check.option(clock_shown);
  // Shows that display options run while cheats are still refused. The second entry below puts the
  // clock back as it was.
  check.enter("+clock");
  check.require(check.option(clock_shown) != clock, "+clock did not run in a campaign");
  check.enter("+clock");

  check.enter(cheat_passphrase);
  check.require(check.option(passphrase_given), "the campaign passphrase was not accepted");
  check.require(check.atm_pays(), "+atm did not add metal after the campaign passphrase");
  // The two are initialised in the order written, so the cheat effects are done before the singing
  // is checked, and both while the gate is open.
  const std::string summary = check.check_console_cheat_effects(true), sung = check_console_sing_command(runtime);
  // Closes the gate again, so the passphrase is no longer set when the check ends; +atm is tried
  // once more to show that the refusal is back in force.
  check.enter("+Gap");
  check.require(!check.option(passphrase_given), "the campaign passphrase gate did not close");
  check.require(!check.atm_pays(), "+atm passed the closed campaign gate");
  check.tell("a campaign gates +atm behind its passphrase, runs +clock; ", summary, "; +sing ", sung);
}

}  // namespace zq::app
