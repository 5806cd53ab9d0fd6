/*
 * Drives real skirmishes through the match's dialogs and compares presented pictures, panel texts
 * and message lines with what is expected. The stages work through a DialogDriver: they bring the
 * match into a known state, press gadgets by name, and stop at the first requirement that does not
 * hold. Pictures are judged by difference, so one is taken before a dialog opens or a label is
 * emptied and another after. check_match_dialogs runs the stages in a fixed order;
 * check_game_settings_sheet stands outside that list and can take over a match that is already
 * running.
 */
#include "checks/match-dialogs/match-dialog-check.h"

#include <algorithm>
#include <iostream>

#include "app/core/services/offline-services.h"
#include "app/match/hud/match-messages.h"
#include "app/match/match-clock.h"
#include "app/match/menus/match-menus.h"
#include "app/match/view/pointer/game-cursors.h"
#include "app/program/frame-duties.h"
#include "app/screens/text/game-text.h"
#include "base/scoped-value.h"
#include "checks/match-dialogs/panel-probes.h"
#include "data/languages.h"
#include "sim/match-runtime/orders/commands.h"
#include "ui/dialogs/dialog-input.h"

namespace zq::app {
namespace {

namespace dialogs = ui::frontend_dialogs;

// The smallest and the largest of the sizes in dialog_windows.
constexpr MapSize briefing_windows[] = {{640, 480}, {1920, 1080}};
constexpr MapSize dialog_windows[] = {{640, 480}, {800, 600}, {1024, 768}, {1920, 1080}};

// Where the label's text shows.
Area inked_area(ui::gui_layout::Gadget& label, const Area& area) {
  // The text is found by difference: the highest dialog is drawn with the label and again with it
  // emptied, and what differs inside the area is ink. The label must therefore belong to the
  // highest dialog and be a LabelFields gadget, or std::get throws.
  dialogs::Dialog& sheet = *dialogs::dialog_top();
  dialog_changed(sheet);
  const Surface written = dialogs_picture();
  const Surface blank = [&] {
    const base::ScopedValue none{std::get<ui::gui_layout::LabelFields>(label.fields).text, ""};
    dialog_changed(sheet);
    return dialogs_picture();
  }();
  // The text comes back only when the lambda ends, after its own dialog_changed, so the sheet is
  // told once more.
  dialog_changed(sheet);
  return changed_area(written, blank, area);
}

// How much room its letters take in this font.
MapSize ink_size(const formats::fnt::Font& font, const std::string& text) {
  // The margin keeps strokes that reach left of or above the starting point on the canvas, so they
  // count towards the size.
  constexpr u32 width = 256, height = 64, margin = 16;
  std::vector<u8> colours(width * height), ink(width * height);
  raster_text({width, height, width, colours, ink}, font, text, margin, margin);
  const FramePicture blank{width, height, std::vector<u8>(width * height * 3)};
  FramePicture written = blank;
  // One ink byte per pixel goes into the first of three channels, so pixel 5 writes byte 15. The
  // other two stay zero, as a difference in one channel is enough for the comparison.
  for (std::size_t i = 0; i < ink.size(); ++i) written.pixels[i * 3] = ink[i];
  const Area area = changed_area(blank, written, whole_area(blank));
  return {area.width, area.height};
}

// Walks from the options menu to the surrender question and reads its title before CHOICE2 answers
// No and takes the question away. The match goes on, with its menu still to be closed by the
// caller.
std::string surrender_title(DialogDriver& driver) {
  show_match_pause_menu(driver.runtime);
  driver.activate({"EXIT"});
  driver.require(top_panel_is("EXITMENU"), "EXIT did not open EXITMENU.GUI");
  driver.activate({"MAINMENU"});
  driver.require(match_question_open(driver.runtime), "MAINMENU did not ask to surrender");
  std::string title = panel_text("TITLE");
  driver.activate({"CHOICE2"});
  return title;
}

}  // namespace

void check_help_dialog(Runtime& runtime) {
  DialogDriver driver{runtime, "match dialog check"};
  driver.start_skirmish();
  show_match_pause_menu(runtime);
  // The base of the later comparisons; the menu's area is measured now, while it is still the
  // highest panel.
  const Surface paused = driver.keep_picture("native-match-paused", 5);
  const Area menu = driver.panel_area();
  driver.activate({"HELP"});
  driver.require(dialogs::dialog_kind() == dialogs::DialogKind::help, "HELP did not open HELP.GUI");
  const Surface help = driver.keep_picture("native-match-help", 6);
  const Area panel = driver.panel_area();
  driver.require(same_shape(paused, help) && std::cmp_equal(help.width, runtime.layout.canvas_width) &&
                     std::cmp_equal(help.height, runtime.layout.canvas_height),
                 "HELP.GUI left the layered match presenter");
  // Centred in the part of the canvas that begins where the side column ends, not in the whole
  // canvas.
  driver.require(driver.centred_place(runtime.layout.side_width) == MapPoint{panel.x, panel.y},
                 "HELP.GUI is not centred right of the side column");
  driver.require(covers(paused, presented_frame(runtime), panel), "the presented frame does not show HELP.GUI");
  // The help panel covers part of the menu, so only what still shows of the menu around it is
  // measured.
  driver.require(darkened(paused, help, menu, panel), "HELP.GUI did not darken the options panel");
  driver.require(!changed_outside(paused, help, {panel, menu, driver.settings_button()}),
                 "HELP.GUI changed the frame outside its panels");
  driver.require(panel_gadget("OK"), "HELP.GUI has no OK button");
  driver.activate({"OK"});
  driver.require(driver.shows_pause_menu(), "OK at its presented position did not close HELP.GUI");
  driver.tell(joined("HELP.GUI at ", panel.x, ",", panel.y, " on the ", help.width, "x", help.height, " match canvas"));
}

void check_game_settings_sheet(Runtime& runtime) {
  DialogDriver driver{runtime, "game settings sheet check"};
  // A running match is reused only when no menu lies over it; otherwise the stage starts its own.
  if (runtime.state.screen != Screen::match || match_menu_shown(runtime)) driver.start_skirmish();
  show_match_pause_menu(runtime);
  driver.activate({"MISSION"});
  driver.require(top_panel_is("GAMEOPTIONS"), "MISSION did not open GAMEOPTIONS");
  driver.picture();  // in which the sheet is placed, without the pointer over it
  dialogs::Dialog& sheet = *dialogs::dialog_top();
  // Stays on until the function ends, so it covers the pictures that inked_area takes further
  // down.
  const base::ScopedValue own_letters{runtime.text_hooks.make().classic_text, true};
  const formats::fnt::Font& font = sheet.resources.label_font;
  // The size of one letter identifies the font; the glyph is tested first because a font may lack
  // it.
  const auto& letter = font.glyphs['I'];
  driver.require(letter && letter->width == 3 && letter->height == 10, "the labels are not drawn in hattfont11");
  for (const std::string row : {"Commander Death:", "Starting Locations:"}) {
    // Rows are found by their translated text, so the search does not depend on the language.
    // Gadgets of other kinds give a null pointer and are passed over.
    const auto label = std::ranges::find_if(sheet.resources.layout, [&](const auto& gadget) {
      const auto* fields = std::get_if<ui::gui_layout::LabelFields>(&gadget.fields);
      return fields && fields->text == dialogs::dialog_translate(row);
    });
    driver.require(label != sheet.resources.layout.end(), "no row reads " + row);
    const auto &own = label->common, &panel = sheet.root().common;
    driver.require(own.width == 110 && own.attribs == 2, row + " is not a centred 0x6e-pixel label");
    // Gadgets are placed relative to the sheet's root, so its position is added to get canvas
    // coordinates.
    const Area area{panel.xpos + own.xpos, panel.ypos + own.ypos, own.width, own.height};
    const Area ink = inked_area(*label, area);
    const std::string text = dialogs::dialog_translate(row);
    const auto width = static_cast<i32>(formats::fnt::measure_text(font, text));
    // With an area at x 100 that is 110 wide and a text of 90, start is 110: ink must lie in
    // columns 110 to 199. It must also stay off the area's outermost columns, 100 and 209, since
    // ink touching them could be cut.
    const i32 start = area.x + (area.width - width) / 2, last = ink.x + ink.width - 1;
    driver.require(ink.x > area.x && last < area.x + area.width - 1 && ink.x >= start && last < start + width,
                   row + " is cut short or off centre");
    // The same text drawn apart from the sheet must have the same ink size, which also reveals
    // letters cut at the top or bottom.
    const MapSize letters = ink_size(font, text);
    driver.require(ink.width == letters.width && ink.height == letters.height,
                   "the labels are not drawn in hattfont11");
  }
  resume_match_pause(runtime);
  driver.tell("the rows are centred in hattfont11 and show whole");
}

void check_captioned_speech(Runtime& runtime) {
  DialogDriver driver{runtime, "match dialog check"};
  driver.start_skirmish();
  const World& world = driver.world();
  // Zero stands for "not found yet". The first unit with a type on each side is taken, which
  // relies on the skirmish having just begun.
  u16 own = 0, other = 0;
  for (const Unit& unit : runtime.match->state.units) {
    u16& commander = unit.player_id == world.local_player ? own : other;
    if (unit.type_index && !commander) commander = unit.index;
  }
  driver.require(own && other, "the skirmish has no two commanders");
  // Presents announcements for eight rounds before reading the log, so that queued lines have a
  // chance to arrive.
  const auto heard = [&] {
    for (i32 frame = 0; frame < 8; ++frame) present_unit_announcements(runtime);
    return match_message_lines(runtime);
  };
  // Ordering the capture of the enemy commander provokes a refusal; one simulation step lets the
  // order be handled before the log is read.
  issue_capture(*runtime.match, own, other, false);
  step_match_simulation(runtime);
  const std::string caption = std::string{data::languages::unit_display_name(*definition_of(world, world.units[own]))} +
                              ": That unit cannot be captured";
  const std::vector<std::string> answered = heard();
  driver.require(std::ranges::find(answered, caption) != answered.end(),
                 '"' + caption + "\" did not reach the message log");
  match_services(runtime).offline.enqueue_announcement(
      runtime.match->slots[other], data::UnitAnnouncementCategory::cant, "Transport mission failed");
  // Looks for one word rather than the whole caption, so the line is caught whatever name stands
  // before it.
  const auto spoken = [](const std::string& line) { return line.find("Transport") != line.npos; };
  driver.require(std::ranges::none_of(heard(), spoken), "another player's unit spoke in the viewer's log");
}

void check_return_label(Runtime& runtime) {
  DialogDriver driver{runtime, "match dialog check"};
  // Static, because the hook below captures nothing; assigning another text changes what the hook
  // answers from then on.
  static const char* label;
  label = "Portal";
  // Puts the whole extension back at the end, also when a requirement throws.
  const base::ScopedValue hooks{runtime.extension, runtime.extension};
  runtime.extension.return_label = [](void*) { return label; };
  driver.start_skirmish();
  // Changed after the start, so the next requirement shows that the match keeps the label it took
  // then and does not ask the hook again.
  label = "PortalGate";
  driver.require(return_label(runtime) == "Portal", "the skirmish did not keep the return label");
  driver.require(surrender_title(driver) == "Surrender this battle and return to Portal?",
                 "the confirmation does not return to the label");
  // Asks the hook again, which now answers "PortalGate". Its ten characters are refused, and the
  // question falls back to the main menu's wording.
  take_return_label(runtime);
  driver.require(surrender_title(driver) == "Surrender this battle and return to main menu?",
                 "a ten-character label changed the confirmation");
  label = "Portal";
  take_return_label(runtime);
  // surrender_title leaves the options menu open, and the match has to run on to its end panel.
  resume_match_pause(runtime);
  driver.win_and_reach_end_panel();
  driver.require(driver.caption("MainMenu") == "Portal", "ENDMSN.GUI's MAIN MENU does not read the return label");
  select_game_cursor(runtime, normal_cursor);  // as the frames of the match would have, of which none was drawn
  driver.click("MainMenu");
  driver.require_screen(Screen::main_menu, "ENDMSN.GUI's MAIN MENU did not leave for the main menu");
  driver.require(game_cursors(runtime).current == normal_cursor,
                 "ENDMSN.GUI's MAIN MENU changed the pointer's picture with a return label");
  std::cout << "return label check: the exit confirmation and ENDMSN.GUI name the label" << std::endl;
}

void check_match_dialogs(Runtime& runtime) {
  check_help_dialog(runtime);
  check_in_game_briefing(runtime, briefing_windows);
  check_placed_dialogs(runtime, dialog_windows);
  // check_final_quit comes last because it gives up the match and ends with a close request that
  // is meant to end the run.
  for (const auto stage : {check_close_confirmation, check_save_by_pointer, check_match_options, check_captioned_speech,
                           check_return_label, check_final_quit}) {
    stage(runtime);
  }
}

}  // namespace zq::app
