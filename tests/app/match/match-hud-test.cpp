// The side column of a match of the fixture game, worked with the mouse.
#include "../match-mouse.h"
#include "app/drawing/output/match-fog.h"
#include "app/drawing/pacing/frame-pacing.h"
#include "app/drawing/scene/match-models.h"
#include "app/drawing/scene/match-scene.h"
#include "app/match/battle-panels/unit-info.h"
#include "app/match/console/console-lines.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/hud/side-column/build-pages.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/hud/side-column/order-panel-host.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/hud/unit-panel.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/placing/build-tool.h"
#include "app/match/setup/match-content.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/lost-unit-command.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/pointer/pointer.h"
#include "app/match/view/radar.h"
#include "app/match/view/selection/selected-units.h"
#include "app/screens/campaign/campaign-state.h"
#include "checks/hud/finished-structure.h"
#include "data/mission-types.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/queues.h"
#include "view/world-view.h"

using namespace zq;
using namespace zq::app;

namespace {

// Works the side column through mouse and keys and reads the result from the page, the armed
// command, the units or the painted pixels. The constructor clicks the player's unit, so a test
// begins with it selected and its first build page open. press() finds a gadget by name on the
// page shown now and clicks its middle, so the right page has to be open beforehand. Tests that
// set selection flags directly call adopt_selected_units afterwards, so that the column follows.
struct MatchHud : MatchMouse {
  MatchHud() { click(on_canvas(unit()), SDL_BUTTON_LEFT); }

  std::size_t gadget(std::string_view name) {
    // The search begins at 1, which keeps 0 free as the answer for a name that is not found. That
    // case is recorded as a failure but does not stop the caller.
    const auto& gadgets = hud_gadgets(*runtime);
    for (std::size_t i = 1; i < gadgets.size(); ++i) {
      if (gadgets[i].common.name == name) return i;
    }
    ADD_FAILURE() << name << " is not on " << hud_page(*runtime).file;
    return 0;
  }
  auto explored() {  // plots, as the radar shows them
    // The radar is read after a fresh rendering, so the count fits the present rules. One test
    // calls this just for the rendering and drops the number.
    render_match_surface(*runtime);
    return std::ranges::count(runtime->radar.get()->explored, u16{0xFFFF});
  }
  // Without a window the picture's pixels are those of the canvas.
  void press(std::string_view name, u8 button = SDL_BUTTON_LEFT) {
    const auto& common = hud_gadgets(*runtime)[gadget(name)].common;
    click({common.xpos + common.width / 2, common.ypos + common.height / 2}, button);
  }
  // Counts units of player 0 alone. With finished false, it counts those whose building still has
  // something left to do.
  u32 count(std::string_view type, bool finished) {
    u32 found = 0;
    for (const Unit& other : runtime->match->state.units) {
      const UnitDef* kind = other.type_index ? definition_of(world(), other) : nullptr;
      found += kind && type == kind->unit_name && other.player_id == 0 && (other.build_remaining == 0) == finished;
    }
    return found;
  }
  // The free place for the armed building that is nearest to the unit.
  MapPoint free_place() {
    // Tries four directions at 60, then 80, and so on up to 180, so the nearest ring wins. It
    // needs a building to be armed, and passes over sites that are buildable but marked kickout.
    for (i32 distance = 60; distance < 200; distance += 20) {
      for (const auto& [x, z] : {std::pair{1, 0}, {-1, 0}, {0, 1}, {0, -1}}) {
        const MapPoint at = on_canvas(unit(), x * distance, z * distance);
        const auto site = build_site_under(*runtime, static_cast<f32>(at.x), static_cast<f32>(at.y));
        if (site && site->buildable && !site->kickout) return at;
      }
    }
    ADD_FAILURE() << "there is no free place";
    return {};
  }
};

}  // namespace

// Uses the plain mouse fixture, which does not click first, so the selection and the page have to
// come from the start of the match itself.
TEST_F(MatchMouse, AMatchBeginsWithWhatTheCommanderBuilds) {
  EXPECT_EQ(selected_local_ids(*runtime), std::vector<u16>{commander});
  EXPECT_EQ(hud_page(*runtime).build_page, 1);
}

TEST_F(MatchHud, BuildsWhatItsPicturesShow) {
  EXPECT_EQ(hud_page(*runtime).build_page, 1) << "builders begin with what they build";
  press("ARMSOLAR");
  EXPECT_EQ(armed_command(*runtime), OrderCommand::build_site);
  click(free_place(), SDL_BUTTON_LEFT);
  EXPECT_FALSE(command_armed(*runtime));
  // Waits in steps of 30 ticks, at most 1800, and stops as soon as the building is finished.
  for (int i = 0; i < 60 && count("ARMSOLAR", true) == 0; ++i) ticks(30);
  EXPECT_EQ(count("ARMSOLAR", true), 1u);

  press("ARMNEXT");
  EXPECT_EQ(hud_page(*runtime).build_page, 2);
  press("ARMORDERS");
  EXPECT_EQ(hud_page(*runtime).build_page, 0);
  press("ARMBUILD");
  EXPECT_EQ(hud_page(*runtime).build_page, 2) << "each unit keeps its page";
}

TEST_F(MatchHud, OnlyTheRightButtonTakesAUnitOutOfAWorks) {
  const u16 type = sim::unit_spawn::find_type_index(match_content(*runtime).type_names, "ARMLAB");
  const auto* const works = runtime->match->create(
      {.player = 0, .type = type, .place = {unit().x + 130 * 65536, unit().y, unit().z}, .finished = 1});
  ASSERT_TRUE(works);
  ticks(5);
  click(on_canvas(world().units[works->index]), SDL_BUTTON_LEFT);
  ASSERT_EQ(selected_local_ids(*runtime), std::vector<u16>{works->index});
  const u16 trooper = sim::unit_spawn::find_type_index(match_content(*runtime).type_names, "ARMPW");
  // The second number is what the queue holds after the press, carried from one row to the next:
  // left adds one, the middle and side buttons leave it, right takes it away.
  for (const auto& [button, left] :
       {std::pair<u8, u32>{SDL_BUTTON_LEFT, 1}, {SDL_BUTTON_MIDDLE, 1}, {SDL_BUTTON_X1, 1}, {SDL_BUTTON_RIGHT, 0}}) {
    press("ARMPW", button);
    EXPECT_EQ(queued_build_count(*runtime->match, works->index, trooper), left) << int{button};
  }
  const auto& picture = hud_gadgets(*runtime)[gadget("ARMPW")].common;
  const MapPoint at{picture.xpos + picture.width / 2, picture.ypos + picture.height / 2};
  for (const auto& [first, left] : {std::pair<u8, u32>{SDL_BUTTON_LEFT, 0}, {SDL_BUTTON_RIGHT, 1}}) {
    const u8 second = first == SDL_BUTTON_LEFT ? SDL_BUTTON_RIGHT : SDL_BUTTON_LEFT;
    // Events are the outer loop, so both buttons are down before either is released. From an empty
    // queue, left then right adds one and takes it off, leaving 0; right then left finds nothing
    // to take and adds one, leaving 1.
    for (const u32 type : {SDL_EVENT_MOUSE_BUTTON_DOWN, SDL_EVENT_MOUSE_BUTTON_UP}) {
      for (const u8 button : {first, second}) send(type, at, button, 1);
    }
    EXPECT_EQ(queued_build_count(*runtime->match, works->index, trooper), left) << "each acts once, " << int{first};
  }
}

TEST_F(MatchHud, AGroupHasOnlyItsOrders) {
  const u16 type = world().units[commander].type_index;
  const u16 second =
      runtime->match
          ->create({.player = 0, .type = type, .place = {unit().x + 60 * 65536, unit().y, unit().z}, .finished = 1})
          ->index;
  const auto page_of = [&](std::vector<u16> group) {
    clear_local_selection(*runtime);
    // Sets the flags without the mouse, so a group can be made of exactly these units. The second
    // unit is of the commander's own type, so the orders page for the pair comes from their number
    // and not from a unit that cannot build.
    for (const u16 member : group) world().units[member].state_flags |= unit_state::selected;
    adopt_selected_units(*runtime);
    return hud_page(*runtime).build_page;
  };
  EXPECT_EQ(page_of({commander}), 1);
  EXPECT_EQ(page_of({commander, second}), 0);
  EXPECT_EQ(page_of({second}), 1);
}

TEST_F(MatchHud, ArmsCommandsOneAtATime) {
  press("ARMORDERS");
  press("ARMATTACK");
  // Arming a second command has to put out the first, which is why attack is pressed before move.
  press("ARMMOVE");
  EXPECT_TRUE(match_command_lit(*runtime, gadget("ARMMOVE")));
  EXPECT_FALSE(match_command_lit(*runtime, gadget("ARMATTACK")));
  EXPECT_EQ(runtime->state.status_text, "Move: click the battlefield");

  const i32 x = unit().x >> 16;
  click(on_canvas(unit(), 90, 0), SDL_BUTTON_LEFT);
  EXPECT_FALSE(match_command_lit(*runtime, gadget("ARMMOVE")));
  ticks(30);
  EXPECT_GT(unit().x >> 16, x);
  press("ARMSTOP");
  // The unit gets 30 ticks to come to rest. Its exact position, fraction included, must then hold
  // for another 30.
  ticks(30);
  const i32 stopped = unit().x;
  ticks(30);
  EXPECT_EQ(unit().x, stopped);
}

TEST_F(MatchHud, ThePageGoesWithItsUnit) {
  kill_unit(*runtime->match, commander, sim::match_runtime::DeathKind::weapon);
  ticks(60);
  // Called by hand after the ticks, so that the pointer's state and the page take note of the
  // death before they are read.
  pick_cursor_unit(*runtime);
  EXPECT_EQ(hud_page(*runtime).build_page, 0);
  EXPECT_EQ(pointer_state(*runtime).primary_unit, 0);
}

TEST_F(MatchHud, TheLastOfAGroupShowsWhatItBuilds) {
  const u16 type = sim::unit_spawn::find_type_index(match_content(*runtime).type_names, "ARMPW");
  const u16 other =
      runtime->match
          ->create({.player = 0, .type = type, .place = {unit().x + 60 * 65536, unit().y, unit().z}, .finished = 1})
          ->index;
  ticks(10);
  const MapPoint at = on_canvas(unit());
  // The box reaches 90 pixels each way and has to take in the second unit, placed 60 map units to
  // the side. The size check below confirms that it did.
  drag({at.x - 90, at.y - 90}, {at.x + 90, at.y + 90}, SDL_BUTTON_LEFT);
  ASSERT_EQ(selected_local_ids(*runtime).size(), 2U);
  ASSERT_EQ(hud_page(*runtime).build_page, 0);
  kill_unit(*runtime->match, other, sim::match_runtime::DeathKind::weapon);
  ticks(60);
  pick_cursor_unit(*runtime);
  EXPECT_EQ(hud_page(*runtime).build_page, 1);
}

TEST_F(MatchHud, CountsTheRoundsThatASiloStores) {
  const u16 type = sim::unit_spawn::find_type_index(match_content(*runtime).type_names, "FXASILO");
  const u16 silo = spawn_finished_unit(*runtime, type, unit().x + (130 << 16), unit().z)->index;
  clear_local_selection(*runtime);
  world().units[silo].state_flags |= unit_state::selected;
  adopt_selected_units(*runtime);
  press("FXMAKENUKE");
  EXPECT_EQ(runtime->state.status_text, "Build FXMAKENUKE x1");
}

TEST_F(MatchHud, HasTheBarsOfTheSideThatIsWatched) {
  // Starts with the other player, so the column has to change both away from the player's own side
  // and back. In this game a player's index is also the number of his side.
  for (const u8 player : {1, 0}) {
    world().viewing_player = player;
    show_match_orders_page(*runtime);
    ASSERT_EQ(match_view_side(runtime->match.get()), player);
    EXPECT_EQ(hud_look(*runtime).side, player);
  }
}

TEST_F(MatchHud, KeysDoWhatButtonsDo) {
  key(SDLK_3, SDL_SCANCODE_3);
  EXPECT_EQ(hud_page(*runtime).build_page, 2);
  key(SDLK_PERIOD, SDL_SCANCODE_PERIOD);
  // The key code differs from the press before, but the scan code is the same. The key therefore
  // has to act by its place on the keyboard and not by its character.
  key(SDLK_COLON, SDL_SCANCODE_PERIOD);  // on a French keyboard
  EXPECT_EQ(hud_page(*runtime).build_page, 0) << "the orders come after the last page";
  key(SDLK_A, SDL_SCANCODE_A);
  EXPECT_EQ(armed_command(*runtime), OrderCommand::attack);
}

TEST_F(MatchHud, StandingOrdersGoRound) {
  press("ARMORDERS");
  // The order is a field of two bits. It goes from 0 to 1, from 1 to 2, and from 2 back to 0.
  const auto fire_order = [&] { return (unit().state_flags >> unit_state::fire_order_shift) & 3; };
  const u32 before = fire_order();
  press("ARMFIREORD");
  ticks(2);
  EXPECT_EQ(fire_order(), before < 2 ? before + 1 : 0);
  EXPECT_EQ(hud_page(*runtime).states[gadget("ARMFIREORD")].status, static_cast<i32>(fire_order()));
}

TEST_F(MatchHud, ACommandEndsWithItsUnitWhereTheModSaysSo) {
  data::mod_profile::ModProfile profile;
  profile.ui.interface_fixes.on = true;
  profile.ui.interface_fixes.fixes[data::mod_profile::fix_cursor_reset] = true;
  use_profile(profile);
  press("ARMORDERS");
  press("ARMMOVE");
  // Called first while the unit lives, to show that the command is dropped for the loss of the
  // unit and not merely by the call.
  drop_command_of_lost_unit(*runtime);
  ASSERT_EQ(armed_command(*runtime), OrderCommand::move);
  ASSERT_EQ(view().panel_unit, commander);
  destroy_player_units(*runtime->match, 0);
  // Waits up to 100 ticks for the slot to become empty, since the unit need not be gone at once.
  for (int i = 0; i < 100 && unit().type_index; ++i) ticks(1);
  ASSERT_EQ(unit().type_index, 0);
  drop_command_of_lost_unit(*runtime);
  EXPECT_FALSE(command_armed(*runtime));
}

TEST_F(MatchHud, AUnitIsPinnedWithoutItsDetailsOpening) {
  send(SDL_EVENT_MOUSE_MOTION, on_canvas(unit()), 0, 0);
  key(SDLK_F1, SDL_SCANCODE_F1, SDL_KMOD_LSHIFT);
  EXPECT_FALSE(unit_info_open(*runtime));
  EXPECT_EQ(view().pinned_unit, commander);
}

TEST_F(MatchHud, GreysButtonsOfUnitsThatTheMatchDoesNotHave) {
  auto& names = match_content(*runtime).type_names;
  // The name changes in the match's list of types while the button keeps its own, so the button
  // finds no type. ARMMEX, left as it was, shows that the whole page has not gone grey.
  std::ranges::replace(names, std::string{"ARMSOLAR"}, std::string{"ARMSOLAS"});
  open_match_build_page(*runtime, 1);
  EXPECT_FALSE(gadget_command_available(*runtime, gadget("ARMSOLAR")));
  EXPECT_TRUE(gadget_command_available(*runtime, gadget("ARMMEX")));
}

TEST_F(MatchHud, FindsItsButtonsInAnyOrder) {
  press("ARMORDERS");
  auto& gadgets = hud_page(*runtime).resources.layout;
  // The swaps exchange names between buttons, so a lookup that trusted fixed positions would
  // answer the wrong one. The pairs are awkward on purpose of the check: UNLOAD ends in LOAD and
  // MOVEORD begins with MOVE, so a loose comparison could confuse them.
  std::swap(gadgets[gadget("ARMLOAD")].common.name, gadgets[gadget("ARMUNLOAD")].common.name);
  std::swap(gadgets[gadget("ARMMOVE")].common.name, gadgets[gadget("ARMMOVEORD")].common.name);
  const auto controls = order_panel_controls(*runtime);
  for (const char* name : {"LOAD", "UNLOAD", "MOVE", "MOVEORD"}) {
    EXPECT_EQ(gadgets[static_cast<std::size_t>(controls.find(controls.user_data, name))].common.name,
              std::string{"ARM"} + name);
  }
}

TEST_F(MatchHud, PagesGoRoundAtBothEnds) {
  // The count includes the orders page, so with a count of 4 the last build page is 3. Asking for
  // 0 then gives 3, and asking for 4 gives 1.
  const i32 last = definition_of(world(), unit())->gui_page_count - 1;
  show_match_build_page(*runtime, 0);
  EXPECT_EQ(hud_page(*runtime).build_page, last);
  show_match_build_page(*runtime, last + 1);
  EXPECT_EQ(hud_page(*runtime).build_page, 1);
}

TEST_F(MatchHud, AMissionButtonCountsInMissionsOnly) {
  press("ARMORDERS");
  // Renames a button that is on the page, so that the same press can be tried outside a campaign
  // and then within one.
  hud_page(*runtime).resources.layout[gadget("ARMSELFD")].common.name = "ARMMISSION";
  press("ARMMISSION");
  EXPECT_FALSE(hud_page(*runtime).hovered);
  EXPECT_FALSE(match_menu_shown(*runtime));
  campaign_state(*runtime).session_active = true;
  press("ARMMISSION");
  EXPECT_TRUE(match_menu_shown(*runtime)) << "the match is held for the briefing";
}

TEST_F(MatchHud, TheColumnIsOfOneColourWhileNothingIsSelected) {
  clear_local_selection(*runtime);
  adopt_selected_units(*runtime);
  render_match_surface(*runtime);
  const auto& hud = match_pictures(*runtime).hud;
  const Rgb colour = hud_rgb(*runtime, game_colour(10));
  for (const i32 row : {128, 300, 479}) {
    for (const i32 column : {0, 64, 127}) {
      // Three bytes to a pixel, row after row. In a picture 640 wide, column 64 of row 128 begins
      // at byte 245,952. The braces widen the width first, so the product is worked out in
      // std::size_t.
      const u8* const pixel = &hud.pixels[(std::size_t{hud.width} * row + column) * 3];
      EXPECT_EQ((std::array{pixel[0], pixel[1], pixel[2]}), (std::array{colour.red, colour.green, colour.blue}));
    }
  }
}

TEST_F(MatchHud, ABarShowsHowFarAStockpiledRoundIs) {
  const auto bar_pixels = [&] {
    render_match_surface(*runtime);
    const auto& hud = match_pictures(*runtime).hud;
    const auto& bar = hud_look(*runtime).layout.second_damage_bar;
    const auto row = hud.pixels.begin() + (std::ptrdiff_t{bar.y} * hud.width + bar.x) * 3;
    return std::vector<u8>{row, row + std::ptrdiff_t{bar.w} * 3};
  };
  // The pointer is set beside the unit before either picture is taken, so hovering cannot be what
  // makes them differ.
  send(SDL_EVENT_MOUSE_MOTION, on_canvas(unit(), 100, 100), 0, 0);
  const auto before = bar_pixels();
  issue_build_weapon(*runtime->match, commander, 0, 1);
  // Half the reload time leaves the round part done. weapon_type counts from one, so the
  // definition is found one place earlier.
  ticks(world().weapon_defs[unit().weapons[0].weapon_type - 1].reload_ticks / 2);
  EXPECT_NE(bar_pixels(), before);
}

TEST_F(MatchHud, ALongDescriptionEndsBeforeTheNumbersBesideIt) {
  auto& description = world().unit_defs[unit().type_index].description;
  const auto shown = [&](std::string_view text) {
    // The field is cleared first, so a short text keeps no tail of a longer one. The copy does not
    // check the length, so the text has to fit the field.
    std::ranges::fill(description, '\0');
    std::ranges::copy(text, description);
    render_match_surface(*runtime);
    const auto& hud = match_pictures(*runtime).hud;
    const auto& at = hud_look(*runtime).layout;
    std::vector<u8> numbers, before;
    for (i32 y = at.damage_bar.y + at.damage_bar.h + 4; y < 480; ++y) {
      const auto row = hud.pixels.begin() + std::ptrdiff_t{y} * hud.width * 3;
      // Each row is cut where the numbers begin. The longer text has to change the part to the
      // left and leave the part from there to the right edge exactly as it was.
      before.insert(before.end(), row + std::ptrdiff_t{at.description.x} * 3, row + at.unit_metal_use.x * 3);
      numbers.insert(numbers.end(), row + at.unit_metal_use.x * 3, row + std::ptrdiff_t{hud.width} * 3);
    }
    return std::pair{before, numbers};
  };
  send(SDL_EVENT_MOUSE_MOTION, on_canvas(unit(), 100, 100), 0, 0);
  const auto usual = shown("Commander"), wide = shown("Commander of all that drives, flies and swims in this war");
  EXPECT_NE(wide.first, usual.first);
  EXPECT_EQ(wide.second, usual.second);
}

TEST_F(MatchHud, ARadarContactHasNoNumbersThatCutItsText) {
  const auto stranger = std::ranges::find_if(runtime->match->state.units, [&](const Unit& other) {
    return other.type_index && other.player_id == 1 && !unit_visible(*runtime->match, 0, other);
  });
  ASSERT_NE(stranger, runtime->match->state.units.end());
  auto& at = hud_look(*runtime).layout;
  // Renders with a given unit under the pointer and the numbers at a given column. The first
  // comparison proves that the contact has a text at all. The second moves the numbers to 10
  // pixels past the start of the name, where they would cut the text if they were drawn.
  const auto shown = [&](u16 pointed_at, i32 numbers) {
    view().hover_unit = pointed_at;
    at.unit_metal_make.x = at.unit_energy_make.x = numbers;
    render_match_surface(*runtime);
    return match_pictures(*runtime).hud.pixels;
  };
  const auto text = shown(stranger->index, 600);
  EXPECT_TRUE(text != shown(0, 600));
  EXPECT_TRUE(text == shown(stranger->index, at.unit_name.x + 10));
}

TEST_F(MatchHud, AmountsGlideByTheClockAndNotByFrames) {
  hud_look(*runtime).readout = {};
  // With no eases pending, a rendering must leave the readout at 0, however much the player owns.
  frame_clock(*runtime).pending_eases = 0;
  render_match_surface(*runtime);
  EXPECT_EQ(hud_look(*runtime).readout.energy, 0);
  world().players[0].energy = world().players[0].energy_storage = 1000;
  frame_clock(*runtime).pending_eases = 3;
  render_match_surface(*runtime);
  // One frame with three eases pending has to make three steps. An eighth of what is left, rounded
  // down, gives 125, then 109, then 95, which adds up to 329.
  EXPECT_EQ(hud_look(*runtime).readout.energy, 329);
}

TEST_F(MatchHud, TheRadarShowsGroundOutOfSightAsLightAsItIs) {
  const RadarState& radar = *runtime->radar.get();
  const Palette& palette = match_models(*runtime).palette;
  const auto light = [&](u8 colour) {
    const PaletteEntry& entry = palette[colour];
    return (entry.red + entry.green + entry.blue) / 3;
  };
  // An empty picture would let the loop pass without comparing a single colour.
  ASSERT_FALSE(radar.surfaces.picture.storage.empty());
  for (const u8 colour : radar.surfaces.picture.storage)
    ASSERT_NEAR(light(radar.shades[colour]), light(colour), 10) << "colour " << int{colour};
}

TEST_F(MatchHud, TheRadarFollowsNewRulesOfSightWhileNoTimePasses) {
  // Bit 0 of the rules is set first, to give a smaller explored area to start from. Turning the
  // fog off and clearing the bit are then two separate ways to the same larger count, with no tick
  // played in between.
  world().sight_rules |= 1;
  reset_sight_buffers(*runtime->match, true);
  reset_sight_presentation(*runtime, true);
  const auto before = explored();
  match_fog(*runtime).forced = FogOverride::off;
  reset_sight_presentation(*runtime, false);
  const auto without_fog = explored();
  EXPECT_GT(without_fog, before);
  match_fog(*runtime).forced = FogOverride::as_played;
  world().sight_rules &= static_cast<u8>(~1u);
  reset_sight_presentation(*runtime, false);
  EXPECT_EQ(explored(), without_fog);
}

TEST_F(MatchHud, TheRadarForgetsWhatWasExploredWhenANewCommanderBegins) {
  world().sight_rules |= 1;
  reset_sight_buffers(*runtime->match, true);
  reset_sight_presentation(*runtime, true);
  explored();
  // Marks the whole map as known, so the count before the new commander is as large as it can be
  // made here. Less than half of it may remain afterwards.
  std::ranges::fill(runtime->radar.get()->known_before, u8{1});
  reset_sight_presentation(*runtime, false);
  const auto all = explored();
  respawn_local_commander(*runtime->match);
  EXPECT_LT(explored(), all / 2);
}

TEST_F(MatchHud, GivesAnyKindOfOrderToTheSelection) {
  sim::match_runtime::OrderRecordView head[1];
  // The count of types is one past the last valid kind, so this call must leave nothing in the
  // queue. If it did, the first record read below would not be the Wait order.
  issue_group_mission(*runtime, data::mission_types::mission_type_count, 0, 0);
  issue_group_mission(*runtime, data::mission_types::index_for_name("Wait"), 300, 0);
  ASSERT_GE(queue_records(*runtime->match, commander, false, head), 1u);
  EXPECT_EQ(head[0].kind, data::mission_types::index_for_name("Wait"));
}
