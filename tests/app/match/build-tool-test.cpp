// Placing buildings: lines, rings, facings, and clicks that find what lies near.
#include "app/match/placing/build-tool.h"

#include "../match-mouse.h"
#include "app/controls/input/dispatch.h"
#include "app/controls/touch/made-input.h"
#include "app/drawing/scene/overlays/build-preview.h"
#include "app/match/console/chat-line.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/placing/build-outlines.h"
#include "app/match/placing/click-snap.h"
#include "app/match/setup/match-content.h"
#include "app/match/view/match-pictures.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/selected-units.h"
#include "checks/hud/finished-structure.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/orders/queues.h"
#include "ui/controls/keyboard-profile.h"
#include "view/world-view.h"

using namespace zq;
using namespace zq::app;

namespace {

constexpr BuildFacing south = BuildFacing::south, east = BuildFacing::east, north = BuildFacing::north,
                      west = BuildFacing::west;

}  // namespace

// A plot is 16 world units wide, so with buildings of one plot and no gap the 160 units along x
// make 10 steps and 11 slots. The line leans, too: its far end asks for z 40 and comes out at 32,
// a multiple of 16.
TEST(BuildLines, FollowThePointer) {
  const auto line = line_build_slots({0, 0}, {160, 40}, {1, 1}, 0);
  ASSERT_TRUE(line);
  EXPECT_EQ(line->kind, LineKind::along_x);
  EXPECT_EQ(line->slots.size(), 11u);
  EXPECT_EQ(line->slots.back(), (BuildSlot{160, 32}));

  // The step is the size of the building plus the gap. Two plots and a gap of one make 48, so 160
  // units hold 3 steps and 4 slots, the last at z -144. Slots keep their coordinates modulo
  // 65,536, which is why -144 is expected as 65392 and -64 as 65472.
  const struct {
    WorldPoint last;
    Plots building;
    i32 gap;
    std::size_t count;
    BuildSlot end;
  } cases[] = {{{160, 160}, {2, 2}, 0, 6, {160, 160}},  // as far in both ways: down
               {{0, -160}, {2, 2}, 1, 4, {0, 65392}},   // up, with a free plot between
               {{10, 3}, {2, 2}, 0, 1, {0, 0}},         // shorter than a building
               {{-64, 0}, {4, 2}, 0, 2, {65472, 0}}};
  for (const auto& c : cases) {
    const auto slots = line_build_slots({0, 0}, c.last, c.building, c.gap)->slots;
    EXPECT_EQ(slots.size(), c.count) << c.last.x << ", " << c.last.z;
    EXPECT_EQ(slots.back(), c.end) << c.last.x << ", " << c.last.z;
  }
  // Past about a thousand buildings the call gives back no line at all, not a shortened one, so
  // callers have to test the result before they use it.
  EXPECT_FALSE(line_build_slots({0, 0}, {16'016, 0}, {1, 1}, 0)) << "1001 buildings";
}

TEST(BuildLines, RingsCloseAround) {
  for (const bool full : {false, true}) {
    // The target is given by its upper left corner and the slots by their middles. Three plots
    // from 160 reach to 208. The first building, with its middle at (176, 144), covers x 160 to
    // 192 and z 128 to 160, and so touches the upper edge. A full ring has four slots more.
    const auto ring = ring_build_slots({160, 160}, {3, 3}, {2, 2}, full);
    EXPECT_EQ(ring.size(), full ? 12u : 8u);
    EXPECT_EQ(ring.front(), (BuildSlot{176, 144}));
  }
  // Four towers of one plot around one: each corner belongs to one side.
  const std::vector<BuildSlot> around{{168, 152}, {184, 152}, {184, 168}, {184, 184},
                                      {168, 184}, {152, 184}, {152, 168}, {152, 152}};
  // The target plot runs from 160 to 176 with its middle at 168, so its neighbours lie at 152, 168
  // and 184. The vectors are compared in order, which fixes the way round as well: from the middle
  // of the upper side toward greater x, then on around.
  EXPECT_EQ(ring_build_slots({160, 160}, {1, 1}, {1, 1}, false), around);
}

TEST(BuildLines, JaggedRowsAreBuiltWithFewerTurns) {
  // The row steps from z 0 to z 16 after its third building. The three at z 0 are then built as
  // first, third, second, while the two at z 16 keep their order.
  BuildLine line{{{0, 0}, {32, 0}, {64, 0}, {96, 16}, {128, 16}}, LineKind::along_x};
  optimize_dt_rows(line);
  EXPECT_EQ(line.slots, (std::vector<BuildSlot>{{0, 0}, {64, 0}, {32, 0}, {96, 16}, {128, 16}}));
  // The same three buildings without the jag behind them stay as they were, with x 32 in second
  // place.
  BuildLine small{{{0, 0}, {32, 0}, {64, 0}}, LineKind::along_x};
  optimize_dt_rows(small);
  EXPECT_EQ(small.slots[1], (BuildSlot{32, 0}));
}

TEST(BuildFacings, TurnToTheNextAllowedOne) {
  // Bit 0 of the mask allows south, bit 1 east, bit 2 north and bit 3 west. Turning skips what is
  // not allowed and wraps at both ends: with 0b0101, south goes past east to north, and north goes
  // past west back to south. With a single bit set the building keeps its facing.
  const struct {
    FacingMask mask;
    BuildFacing from;
    i32 direction;
    BuildFacing to;
  } cases[] = {{0b0001, south, 1, south}, {0b0011, south, 1, east},  {0b0011, east, 1, south},
               {0b0011, south, -1, east}, {0b0101, north, 1, south}, {0b1111, west, 1, south},
               {0b1111, south, -1, west}, {0b0101, south, 1, north}};
  for (const auto& c : cases) {
    EXPECT_EQ(next_build_facing(c.mask, c.from, c.direction), c.to)
        << int{c.mask} << " from " << facing_letter(c.from) << " by " << c.direction;
  }
  // The longer of the two distances decides: 9 against 8 along x gives west. At equal lengths z
  // wins, so (8, -8) is north and not east.
  EXPECT_EQ(facing_toward(-9, 8), west);
  EXPECT_EQ(facing_toward(8, -8), north);
}

TEST(BuildPreview, ShowsTheListedPieces) {
  // Names in the list are parted by commas, and blanks around them and capitals do not count. A
  // name has to match as a whole, so the beginning of one is not enough, and an empty name is not
  // found between commas either.
  EXPECT_TRUE(preview_lists_piece("base, Turret ,arm", "turret"));
  EXPECT_FALSE(preview_lists_piece("base, Turret ,arm", "tur"));
  EXPECT_FALSE(preview_lists_piece(" ,", ""));
  // The flag changes the answer: without it 1500 gives 0.9, with it 1999 is one short of a full
  // thousand and leaves 0.001.
  EXPECT_FLOAT_EQ(build_preview_remaining(false, 1500), 0.9f);
  EXPECT_NEAR(build_preview_remaining(true, 1999), 0.001, 1e-6);
}

TEST(BuildPreview, OutlinesGrowWithTheZoom) {
  // The width is a whole number held between 1 and 4: 0.5 is raised to 1, 2.5 becomes 3 and 9 is
  // cut to 4.
  const std::pair<f32, i32> cases[] = {{0.5f, 1}, {1.0f, 1}, {2.5f, 3}, {9.0f, 4}};
  for (const auto& [zoom, width] : cases) EXPECT_EQ(build_site_outline_width(zoom), width) << zoom;
}

TEST(ClickSnap, TakesTheBestPlotAndThenTheNearest) {
  // One plot scores 2 at two cells from the start, and two plots score 1 on either side of it. The
  // start itself scores 0, so a search of radius 0 finds nothing.
  const auto score = [](i32 x, i32 z) {
    if (x == 12 && z == 10) return 2;
    return (x == 9 || x == 11) && z == 10 ? 1 : 0;
  };
  // Cell 10 has its middle at 168, its neighbours at 152 and 184. From 168 both are 16 away and
  // the one met first wins; from 170 cell 11 is nearer, 14 against 18. With radius 2 the pointer
  // at 162 leans toward cell 9, yet cell 12 is taken, since score goes before distance.
  const SnapCell start{10, 10};
  EXPECT_EQ(snap_cell(start, 0, 168, 168, score), std::nullopt);
  EXPECT_EQ(snap_cell(start, 1, 168, 168, score), (SnapCell{9, 10, 1})) << "both are as near: the first";
  EXPECT_EQ(snap_cell(start, 1, 170, 168, score), (SnapCell{11, 10, 1}));
  EXPECT_EQ(snap_cell(start, 2, 162, 168, score), (SnapCell{12, 10, 2}));
}

// --- In a match ---

struct BuildTool : MatchMouse {
  // SDL keeps the modifier state for the whole process, so a key left down here would still be
  // held in the next test.
  ~BuildTool() override { SDL_SetModState(SDL_KMOD_NONE); }

  // A building that stands anywhere on land.
  u16 arm_building(bool turns = false, u16 other_than = 0) {
    // Takes the first fitting entry of the unit's build list, arms the build command and sets its
    // type. Buildings that need water or extract metal are passed over, as their sites depend on
    // the map; with turns set, so are those with a single facing. Nothing is armed when none fits.
    const UnitDef& builder = *definition_of(world(), unit());
    for (i32 i = 0; i < builder.build_list_count; ++i) {
      const u16 type = builder.build_list[i];
      const UnitDef& def = world().unit_defs[type];
      // With other_than left at 0 an entry of type 0 is skipped as well, so a result of 0 can mean
      // that nothing was found.
      if (type == other_than || def.min_water_depth > 0 || def.extracts_metal != 0 ||
          (turns && build_facings(*runtime->match, type) == 1)) {
        continue;
      }
      arm_command(*runtime, OrderCommand::build_site);
      command_state(*runtime).build_type = type;
      return type;
    }
    return 0;
  }
  std::size_t builds_queued() {
    std::vector<sim::match_runtime::OrderRecordView> orders(64);
    // Cutting the buffer to the number of records returned keeps its blank tail out of the count.
    // Orders of other kinds may stand in the same queue, hence the count by kind.
    orders.resize(queue_records(*runtime->match, commander, false, orders));
    return static_cast<std::size_t>(
        std::ranges::count(orders, data::mission_types::mobile_build, &sim::match_runtime::OrderRecordView::kind));
  }
};

TEST_F(BuildTool, StaysArmedWhileShiftIsHeld) {
  // The commander has to be selected first, because the clicks that follow give their orders to
  // the selection.
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  ASSERT_NE(arm_building(), 0);
  SDL_SetModState(SDL_KMOD_LSHIFT);
  click(on_canvas(unit(), 90, 60), SDL_BUTTON_LEFT);
  click(on_canvas(unit(), -90, 60), SDL_BUTTON_LEFT);
  EXPECT_EQ(builds_queued(), 2u);
  // A tick without input must not disarm the tool while Shift is down. The third click then meets
  // the site of the second one and removes that order, which leaves one.
  idle_tick(*runtime);
  EXPECT_TRUE(placing_building(*runtime));
  click(on_canvas(unit(), -90, 60), SDL_BUTTON_LEFT);
  EXPECT_EQ(builds_queued(), 1u) << "the same again takes it back";
}

TEST_F(BuildTool, QueuesTheLastOfARowThoughShiftComesUpBeforeTheButton) {
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  ASSERT_NE(arm_building(), 0);
  SDL_SetModState(SDL_KMOD_LSHIFT);
  click(on_canvas(unit(), 90, 60), SDL_BUTTON_LEFT);
  const MapPoint last = on_canvas(unit(), -90, 60);
  send(SDL_EVENT_MOUSE_MOTION, last, 0, 0);
  send(SDL_EVENT_MOUSE_BUTTON_DOWN, last, SDL_BUTTON_LEFT, 1);
  // Shift is up during a whole tick while the button is still down. The tool has to stay armed
  // through it, and the release has to count with the Shift of its press, or the second building
  // would be lost.
  SDL_SetModState(SDL_KMOD_NONE);
  idle_tick(*runtime);
  send(SDL_EVENT_MOUSE_BUTTON_UP, last, SDL_BUTTON_LEFT, 1);
  EXPECT_EQ(builds_queued(), 2u);
}

TEST_F(BuildTool, BuildsOverOwnUnitsWhereTheRulesAllowIt) {
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  const u16 building = arm_building();
  ASSERT_NE(building, 0);
  const u16 trooper = data::defs::unit_defs_type_id(world().unit_defs, world().unit_def_count, "ARMPW");
  // Positions are fixed point with 16 bits of fraction, so 90 << 16 is 90 world units.
  const auto* const standing = spawn_finished_unit(*runtime, trooper, unit().x + (90 << 16), unit().z + (60 << 16));
  ASSERT_TRUE(standing);
  const u16 fighter = standing->index;
  // Asks again on each call where the trooper stands, so that the site stays under him if he has
  // moved.
  const auto site = [&] {
    const MapPoint at = on_canvas(world().units[fighter]);
    return *build_site_shown(*runtime, static_cast<f32>(at.x), static_cast<f32>(at.y));
  };
  ticks(90);
  auto& rules = runtime->match->inputs.rules;
  // Without rules a unit on the site blocks it. The old pointer is kept, because the second half
  // of the test needs the same rules back.
  const auto of_the_small_game = std::exchange(rules, nullptr);
  EXPECT_FALSE(site().buildable);

  rules = of_the_small_game;
  // Taken before the click, since the building is later recognised by exactly this position.
  const PendingBuildSite wanted = site();
  EXPECT_TRUE(wanted.buildable);
  EXPECT_TRUE(wanted.kickout);
  click(on_canvas(world().units[fighter]), SDL_BUTTON_LEFT);
  const auto begun = [&] {
    // Type and exact place together tell the new building from others. It counts as soon as it
    // exists, finished or not.
    return std::any_of(world().units, world().units + world().unit_count, [&](const Unit& one) {
      return one.type_index == building && one.x == wanted.position.x && one.z == wanted.position.z;
    });
  };
  // Waits at most 60 rounds of 30 ticks, a minute of play, for the trooper to clear the site and
  // the commander to begin.
  for (int second = 0; second < 60 && !begun(); ++second) ticks(30);
  EXPECT_TRUE(begun());
}

TEST_F(BuildTool, LaysLinesWhileAKeyIsHeld) {
  data::mod_profile::ModProfile profile;
  profile.ui.build_tools.on = true;
  use_profile(profile);
  view_settings(*runtime).autoclick_key = SDLK_LCTRL;
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  const u16 type = arm_building();
  ASSERT_NE(type, 0);
  SDL_SetModState(SDL_KMOD_LCTRL);
  click(on_canvas(unit(), -100, 40), SDL_BUTTON_LEFT);
  EXPECT_EQ(builds_queued(), 0u) << "a line begins";
  // The footprint is in plots and the clicks are in world units, hence the factor 16. Three widths
  // from the first click make 4 slots, with both ends counted.
  const i32 width = pending_build_footprint(*runtime).width * 16;
  click(on_canvas(unit(), -100 + 3 * width, 40), SDL_BUTTON_LEFT);
  EXPECT_EQ(builds_queued(), 4u);
  // Two widths down make three slots, but the first is the corner building that is already queued,
  // so 4 + 2 = 6.
  click(on_canvas(unit(), -100 + 3 * width, 40 + 2 * width), SDL_BUTTON_LEFT);
  EXPECT_EQ(builds_queued(), 6u) << "the next line begins at the last building";

  // The modifier state still says that Ctrl is down, so it is the event itself that has to end the
  // line.
  SDL_Event release{};
  release.type = SDL_EVENT_KEY_UP;
  release.key.key = SDLK_LCTRL;
  bool running = true;
  dispatch_event(*runtime, release, running);
  EXPECT_FALSE(command_state(*runtime).tool.line_active);
}

TEST_F(BuildTool, DragsAUnitAsideWhileAltIsHeld) {
  data::mod_profile::ModProfile profile;
  profile.ui.build_tools.on = true;
  use_profile(profile);
  // Alt is set anew in both rounds because the first one lets it go before the button comes up.
  // That cancels the drag; with Alt held to the end the unit walks toward greater x.
  for (const bool held : {false, true}) {
    SDL_SetModState(SDL_KMOD_LALT);
    const MapPoint from = on_canvas(unit()), to = on_canvas(unit(), 90, 60);
    send(SDL_EVENT_MOUSE_MOTION, from, 0, 0);
    send(SDL_EVENT_MOUSE_BUTTON_DOWN, from, SDL_BUTTON_LEFT, 1);
    send(SDL_EVENT_MOUSE_MOTION, to, 0, 0);
    if (!held) SDL_SetModState(SDL_KMOD_NONE);
    send(SDL_EVENT_MOUSE_BUTTON_UP, to, SDL_BUTTON_LEFT, 1);
    // Read after the release and before the ticks, so that the comparison sees just the walk that
    // the drag has caused.
    const i32 x = unit().x;
    ticks(60);
    EXPECT_EQ(unit().x > x, held);
  }
}

TEST_F(BuildTool, TakesARingBackWithTheSameClick) {
  data::mod_profile::ModProfile profile;
  profile.ui.build_tools.on = true;
  use_profile(profile);
  view_settings(*runtime).autoclick_key = SDLK_LCTRL;
  ASSERT_NE(arm_building(), 0);
  SDL_SetModState(SDL_KMOD_LCTRL);
  // With the key held, a click on a unit lays a ring around it at once, where a click on open
  // ground would begin a line. How many fit depends on the building, so the test asks for more
  // than three.
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  EXPECT_GT(builds_queued(), 3u);
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  EXPECT_EQ(builds_queued(), 0u);
}

TEST_F(BuildTool, WallsOfOnePlotStandSideBySide) {
  const u16 type = arm_building();
  ASSERT_NE(type, 0);
  // Both 16-bit halves of the footprint become 1, which makes the armed type one plot wide and one
  // deep.
  match_content(*runtime).types[type].footprint = 0x10001;
  SDL_SetModState(SDL_KMOD_LSHIFT);
  // The clicks are 16 units apart, exactly one plot, so the walls touch without overlapping. A
  // click on the middle one must remove that wall and leave its neighbours.
  for (const i32 x : {90, 106, 122}) click(on_canvas(unit(), x, 60), SDL_BUTTON_LEFT);
  EXPECT_EQ(builds_queued(), 3u);
  click(on_canvas(unit(), 106, 60), SDL_BUTTON_LEFT);
  EXPECT_EQ(builds_queued(), 2u) << "the same again takes it back";
}

TEST_F(BuildTool, HearsTheKeysThatThePlayerBoundAndNoneWhileHeWrites) {
  data::mod_profile::ModProfile profile;
  profile.ui.build_tools.on = true;
  use_profile(profile);
  view_settings(*runtime).autoclick_key = SDLK_LCTRL;
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  ASSERT_NE(arm_building(), 0);
  SDL_SetModState(SDL_KMOD_LCTRL);
  // The gap is not reset between calls, so each press is judged by whether it made the gap greater
  // than it was just before.
  const auto widens = [this](SDL_Keycode code, SDL_Scancode place) {
    const i32 before = command_state(*runtime).tool.gap;
    key(code, place, SDL_KMOD_LCTRL);
    return command_state(*runtime).tool.gap > before;
  };
  EXPECT_TRUE(widens(SDLK_PAGEUP, SDL_SCANCODE_PAGEUP));
  // While the chat line is open, keys belong to the text, and the same key that has just widened
  // the gap must leave it alone.
  open_chat_line(*runtime);
  EXPECT_FALSE(widens(SDLK_PAGEUP, SDL_SCANCODE_PAGEUP));
  close_chat_line(*runtime);

  using namespace kry::controls;
  // Finds the command by its default key, because assign wants its index in the table.
  const auto own = std::ranges::find(commands(), SDL_SCANCODE_PAGEUP, &Command::scancode);
  ASSERT_NE(own, commands().end());
  Profile keys = defaults();
  std::string error;
  ASSERT_TRUE(assign(keys, static_cast<std::size_t>(own - commands().begin()), SDL_SCANCODE_J, true, error)) << error;
  ASSERT_TRUE(set_profile(keys, error)) << error;
  EXPECT_TRUE(widens(SDLK_J, SDL_SCANCODE_J));
  EXPECT_FALSE(widens(SDLK_PAGEUP, SDL_SCANCODE_PAGEUP));
  // The profile is shared by the whole program, so the defaults go back for the tests that follow.
  EXPECT_TRUE(set_profile(defaults(), error)) << error;
}

TEST_F(BuildTool, FindsTheMetalNearThePointer) {
  data::mod_profile::ModProfile profile;
  profile.ui.click_snap = {.on = true, .mex_default = 4, .mex_max = 9};
  use_profile(profile);
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  // An extractor is what arm_building passes over, so it is looked up and armed by hand here.
  const UnitDef& builder = *definition_of(world(), unit());
  const auto* extractor = std::find_if(builder.build_list, builder.build_list + builder.build_list_count,
                                       [&](u16 type) { return world().unit_defs[type].extracts_metal != 0; });
  ASSERT_NE(extractor, builder.build_list + builder.build_list_count);
  arm_command(*runtime, OrderCommand::build_site);
  command_state(*runtime).build_type = *extractor;

  // A deposit: the first plot of a field with more metal than the ground has.
  i32 plot = 0;
  const i32 columns = world().width_cells;
  // The first plot of the map serves as the measure of ordinary ground; a plot with more metal
  // than that counts as rich.
  const u8 ground = world().plots[0].metal;
  while (plot < columns * world().height_cells && world().plots[plot].metal <= ground) ++plot;
  ASSERT_LT(plot, columns * world().height_cells);
  // Plots are stored row by row. On a map 100 columns wide, plot 250 would be column 50 of row 2,
  // at x 800 and z 32.
  const i32 x = plot % columns * 16, z = plot / columns * 16;
  // The camera has to be placed before on_canvas is asked, since the place on the canvas depends
  // on it.
  set_camera(*runtime, {x - 200, z - 150});
  // The pointer goes 20 units left of the deposit, more than a plot away, and to the middle of its
  // row. Its height comes from the terrain, so that the canvas point lies on the ground.
  FixedVec3 beside{(x - 20) * 65536, 0, (z + 8) * 65536};
  beside.y = runtime->match->sample_terrain_height(beside.x, beside.z) * 65536;
  const MapPoint at = on_canvas(beside);
  const auto snapped = snapped_build_site(*runtime, static_cast<f32>(at.x), static_cast<f32>(at.y));
  ASSERT_TRUE(snapped);
  // Counts the rich plots under the footprint, so the snapped site can be compared with the one
  // plainly under the pointer.
  const auto rich = [&](const PendingBuildSite& site) {
    i32 count = 0;
    for (i32 row = 0; row < site.depth; ++row)
      for (i32 column = 0; column < site.width; ++column)
        count += world().plots[(site.cell_z + row) * columns + site.cell_x + column].metal > ground;
    return count;
  };
  const auto plain = build_site_under(*runtime, static_cast<f32>(at.x), static_cast<f32>(at.y));
  EXPECT_GT(rich(*snapped), rich(*plain));

  // Alt switches the snapping off, and the call then gives no site.
  SDL_SetModState(SDL_KMOD_LALT);
  EXPECT_FALSE(snapped_build_site(*runtime, static_cast<f32>(at.x), static_cast<f32>(at.y)));
}
