// Panels over the battlefield of a match of the fixture game.
#include "../match-mouse.h"
#include "app/drawing/output/render.h"
#include "app/drawing/scene/match-models.h"
#include "app/drawing/scene/match-scene.h"
#include "app/match/battle-panels/kill-board.h"
#include "app/match/battle-panels/message-log.h"
#include "app/match/battle-panels/unit-info.h"
#include "app/match/console/match-console.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/hud/match-messages.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/match-clock.h"
#include "app/match/megamap/megamap.h"
#include "app/match/setup/match-content.h"
#include "app/match/view/match-entry.h"
#include "app/match/view/match-pictures.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/pointer/pointer.h"
#include "app/match/view/selection/selected-units.h"
#include "app/match/view/view-settings.h"
#include "app/match/view/whiteboard.h"
#include "app/screens/frontend/match-dialogs.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/settings/apply-settings.h"
#include "data/mods/mod-profile.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/land/placement.h"
#include "ui/battle-panels/kill-board.h"
#include "ui/battle-panels/resource-panel.h"
#include "ui/battle-panels/shared-cameras.h"
#include "ui/engine-settings/settings.h"
#include "view/world-view.h"

using namespace zq;
using namespace zq::app;

namespace {

// Without a window the picture's pixels are those of the canvas.
struct BattlePanels : MatchMouse {
  // Draws the match and returns a copy of the battlefield picture, three bytes a pixel. Drawing
  // also slides panels along and works out what the megamap has under the pointer, so some tests
  // call this only for that and drop the result.
  std::vector<u8> battlefield() {
    render_match_surface(*runtime);
    return match_pictures(*runtime).battlefield.pixels;
  }
  // Pixels that differ in a rectangle of the battlefield.
  i32 changed(const std::vector<u8>& before, const std::vector<u8>& after, const Rect32& area) {
    // Both edges of the area count, so {0, 0, 9, 9} is 100 pixels. The area is in pixels of the
    // picture, not of the canvas, and has to lie within it, as nothing here clips it.
    const auto width = static_cast<i32>(match_pictures(*runtime).battlefield.width);
    i32 count = 0;
    for (i32 y = area.top; y <= area.bottom; ++y) {
      for (i32 x = area.left; x <= area.right; ++x) {
        // Rows follow each other without gaps: in a picture 640 wide, pixel (2, 1) starts at byte
        // (640 + 2) * 3 = 1926.
        const auto pixel = static_cast<std::size_t>(y * width + x) * 3;
        count += !std::equal(&before[pixel], &before[pixel] + 3, &after[pixel]);
      }
    }
    return count;
  }
};

}  // namespace

TEST_F(BattlePanels, MessagesStandInTheUpperLeftCorner) {
  const std::vector<u8> before = battlefield();
  post_match_message(*runtime, "Construction complete", 1, commander, 10);
  const std::vector<u8> after = battlefield();
  EXPECT_GT(changed(before, after, {10, 18, 150, 34}), 100);
  // Starts well below the single line of text, where nothing may change.
  EXPECT_EQ(changed(before, after, {10, 60, 300, 200}), 0);
}

TEST_F(BattlePanels, RowsOfMessagesDoNotTouch) {
  const std::vector<u8> before = battlefield();
  for (const char* line : {"HELLO", "THERE"}) post_match_message(*runtime, line, 1, commander, 10);
  const std::vector<u8> after = battlefield();
  int blocks = 0;
  bool inside = false;
  // Goes down row by row and counts each step from an empty row to one with letters. Lines that
  // touched would make one block instead of two. Capitals such as these have no separate dots that
  // could count as blocks of their own.
  for (i32 y = 10; y < 80; ++y) {
    const bool letters = changed(before, after, {10, y, 100, y}) > 0;
    blocks += letters && !inside;
    inside = letters;
  }
  EXPECT_EQ(blocks, 2);
}

TEST_F(BattlePanels, MessagesEndBeforeTheKillBoardAndBelowItWithTheBattlefield) {
  auto settings = engine_settings(*runtime);
  settings.modern_fonts = true;
  settings.text_size = 150;
  apply_engine_settings(*runtime, settings);
  toggle_kill_board_pin(runtime->view.get());
  // Pinning doesn't show the whole board at once: it slides while pictures are drawn, so drawing
  // goes on until the full width is reached. The last of these pictures is the one to compare
  // with, or the sliding itself would count as a change.
  std::vector<u8> before = battlefield();
  while (runtime->kill_board.get()->slide < ui::hud::kill_board_width) before = battlefield();
  const Rect32 board = kill_board_on_picture(*runtime);
  const std::string long_line = "Ten wide words wait where wings were when winter was warm again";
  // Nine lines of large text are enough to run on below the board's lower edge.
  for (int i = 0; i < 9; ++i) post_match_message(*runtime, long_line, sim::messages::news, 0, 10);
  const std::vector<u8> after = battlefield();
  // changed() counts the last row and column too, hence the - 1 that keeps the area within the
  // board.
  EXPECT_EQ(changed(before, after, {board.left, board.top, board.right - 1, board.bottom - 1}), 0);
  EXPECT_GT(changed(before, after, {board.left, board.bottom + 20, board.right - 1, 400}), 1000);
}

TEST_F(BattlePanels, UnitInformationStaysUntilItIsDone) {
  key(SDLK_F1, SDL_SCANCODE_F1);
  EXPECT_FALSE(unit_info_open(*runtime)) << "the pointer is over nothing";
  const std::vector<u8> before = battlefield();
  // F1 takes the unit under the pointer, so the motion has to come before the key.
  send(SDL_EVENT_MOUSE_MOTION, on_canvas(unit()), 0, 0);
  key(SDLK_F1, SDL_SCANCODE_F1);
  ASSERT_TRUE(unit_info_open(*runtime));
  const ui::hud::HudRect place = runtime->unit_info.get()->place;
  // The panel's place is in canvas pixels and the battlefield begins at (128, 32), so that much
  // comes off. Right and bottom lose one more, as changed() includes them: a panel at x 200 that
  // is 100 wide covers 72 to 171.
  const Rect32 on_battlefield{place.x - 128, place.y - 32, place.x - 129 + place.w, place.y - 33 + place.h};
  EXPECT_GT(changed(before, battlefield(), on_battlefield), place.w * place.h * 9 / 10);

  click({place.x + 5, place.y + place.h - 5}, SDL_BUTTON_LEFT);
  EXPECT_TRUE(unit_info_open(*runtime)) << "the panel takes clicks beside its button";
  const auto& layout = runtime->unit_info.get()->resources.layout;
  const auto done = std::ranges::find(layout, std::string{"DONE"}, [](const auto& g) { return g.common.name; });
  ASSERT_NE(done, layout.end());
  // Gadget places count from the panel's corner, and 4 pixels more put the click inside the button
  // instead of on its edge.
  click({place.x + done->common.xpos + 4, place.y + done->common.ypos + 4}, SDL_BUTTON_LEFT);
  EXPECT_FALSE(unit_info_open(*runtime));
}

TEST_F(BattlePanels, NoTitleLiesOverUnitInformation) {
  send(SDL_EVENT_MOUSE_MOTION, on_canvas(unit()), 0, 0);
  match_clock(*runtime).paused = true;
  const auto& layout = runtime->layout;
  // Counts the pixels of the dialogs' picture that aren't fully transparent, or only those that
  // the unit panel covers. This picture has four bytes a pixel with the opacity last, unlike the
  // three of the battlefield.
  const auto title_pixels = [&](bool on_panel) {
    std::vector<u8> pixels;
    draw_match_dialogs(*runtime, layout.canvas_width, layout.canvas_height, pixels);
    i32 count = 0;
    for (i32 y = 0; y < layout.canvas_height; ++y)
      for (i32 x = 0; x < layout.canvas_width; ++x)
        count += pixels[static_cast<std::size_t>(y * layout.canvas_width + x) * 4 + 3] != 0 &&
                 (!on_panel || unit_info_covers(*runtime, static_cast<f32>(x), static_cast<f32>(y)));
    return count;
  };
  const i32 whole = title_pixels(false);
  EXPECT_GT(whole, 100);
  key(SDLK_F1, SDL_SCANCODE_F1);
  ASSERT_TRUE(unit_info_open(*runtime));
  EXPECT_EQ(title_pixels(true), 0);
  // The same count as without the panel: the title is still whole, and no part of it was cut away
  // to keep the panel clear.
  EXPECT_EQ(title_pixels(false), whole);
}

TEST_F(BattlePanels, DamageBarsAreTheirPlayersChoice) {
  const std::vector<u8> without = battlefield();
  key(SDLK_GRAVE, SDL_SCANCODE_GRAVE);
  const MapPoint at = on_canvas(unit());
  // Canvas pixels less the battlefield's corner at (128, 32). The area is 41 pixels wide and 21
  // high, and reaches down from the unit's own point.
  const Rect32 around{at.x - 128 - 20, at.y - 32, at.x - 128 + 20, at.y - 32 + 20};
  EXPECT_GT(changed(without, battlefield(), around), 40);
  key(SDLK_GRAVE, SDL_SCANCODE_GRAVE);
  // The second press has to bring back the very same picture, byte for byte.
  EXPECT_TRUE(battlefield() == without);
}

TEST_F(BattlePanels, TheStatusStripShowsTheSpeedInNarrowWindowsToo) {
  for (const auto& [width, height] : {std::pair{640, 480}, {1024, 768}, {1152, 864}, {1280, 720}}) {
    lay_out_match(*runtime, width, height);
    auto& strip = hud_look(*runtime).status_strip;
    const auto shown_at_speed = [&](u16 speed) {
      world().game_speed = world().speed_setting = speed;
      // Puts the strip at one offset and its next step a million milliseconds ahead, over 16
      // minutes, so that it doesn't move between the pictures. What differs is then the speed
      // alone.
      strip = {.offset = -ui::hud::strip_height, .next_step = static_cast<u32>(SDL_GetTicks()) + 1'000'000};
      return battlefield();
    };
    const std::vector<u8> usual = shown_at_speed(10), fast = shown_at_speed(15);
    const auto& picture = match_pictures(*runtime).battlefield;
    const i32 right = static_cast<i32>(picture.width) - 1, bottom = static_cast<i32>(picture.height) - 1;
    // Looks only at the right half of the last 61 rows.
    EXPECT_GT(changed(usual, fast, {right / 2, bottom - 60, right, bottom}), 50) << width << "x" << height;
  }
}

// --- What some mods have ---

// As the system tells of a key that is down.
struct PressedKey {
  // Writes into the array that SDL itself keeps, so code that asks for the keyboard's state finds
  // the key down though no event was sent. The destructor lets go of it even when a failed ASSERT
  // leaves the test early, so the key doesn't stay down for the next test.
  explicit PressedKey(SDL_Scancode key) : held(const_cast<bool*>(SDL_GetKeyboardState(nullptr))[key]) { held = true; }
  ~PressedKey() { held = false; }
  // A copy would let go of the key at its own end, while the first object still means to hold it.
  PressedKey(const PressedKey&) = delete;
  PressedKey& operator=(const PressedKey&) = delete;

  bool& held;
};

struct ModdedPanels : BattlePanels {
  data::mod_profile::ModProfile profile;

  // Tests fill in the profile first and call this afterwards. use_profile() takes a copy, so a
  // later change to the member has no effect on the match.
  void play() { use_profile(profile); }
  // The megamap wants it, and there is none while the wheel zooms.
  void free_the_wheel() {
    auto settings = engine_settings(*runtime);
    settings.wheel_zoom = false;
    apply_engine_settings(*runtime, settings);
  }
};

TEST_F(ModdedPanels, TheMegamapShowsSelectsAndOrders) {
  EXPECT_FALSE(megamap_key(*runtime, {})) << "without a mod there is none";
  profile.ui.megamap.on = true;
  play();
  EXPECT_FALSE(megamap_on(*runtime)) << "the wheel is used to zoom";
  free_the_wheel();
  const std::vector<u8> ground = battlefield();
  key(SDLK_TAB, SDL_SCANCODE_TAB);
  const auto& map = *runtime->megamap.get();
  const auto& picture = match_pictures(*runtime).battlefield;
  EXPECT_GT(changed(ground, battlefield(), {0, 0, static_cast<i32>(picture.width) - 1, 100}), 10'000);

  // dx is in map units, not in pixels of the megamap. megamap_point() answers in battlefield
  // pixels, so the corner is added to get the canvas place that events need.
  const auto on_map = [&](i32 dx) {
    const auto at = ui::hud::megamap_point(map.layout, (unit().x >> 16) + dx, unit().z >> 16);
    const MapPoint corner = battlefield_corner(runtime->layout);
    return MapPoint{at.x + corner.x, at.y + corner.y};
  };
  click(on_map(600), SDL_BUTTON_LEFT);
  EXPECT_TRUE(selected_local_ids(*runtime).empty()) << "a click on the ground lets go";
  send(SDL_EVENT_MOUSE_MOTION, on_map(0), 0, 0);
  // What the pointer is over on the megamap is worked out while drawing, so a picture has to come
  // between the motion and the click.
  battlefield();
  click(on_map(0), SDL_BUTTON_LEFT);
  EXPECT_EQ(selected_local_ids(*runtime), std::vector<u16>{commander});

  const i32 before = unit().x;
  send(SDL_EVENT_MOUSE_MOTION, on_map(300), 0, 0);
  battlefield();
  // Here the right button gives an order, while on the battlefield in the left-click interface it
  // lets go of the units.
  click(on_map(300), SDL_BUTTON_RIGHT);
  ticks(90);
  EXPECT_GT(unit().x, before) << "it walks there";
  key(SDLK_TAB, SDL_SCANCODE_TAB);
  EXPECT_FALSE(megamap_shown(*runtime));
}

TEST_F(ModdedPanels, TheMegamapShowsAllWithFullRadarAndHidesTheWhiteboard) {
  profile.ui.megamap.on = profile.ui.whiteboard.on = true;
  play();
  free_the_wheel();
  set_megamap_open(*runtime, true);
  const std::vector<u8> plain = battlefield();
  // Placed right at the commander, which is in view, so the marker could be seen if the megamap
  // let it through.
  whiteboard_place_marker(runtime->whiteboard.make().board, {unit().x >> 16, unit().z >> 16}, 227, "here");
  EXPECT_TRUE(battlefield() == plain);

  const Unit& enemy = *player_units(world(), world().players[1]).begin();
  auto& map = *runtime->megamap.get();
  // Set directly, without an event, and so in battlefield pixels with no corner added.
  map.pointer = ui::hud::megamap_point(map.layout, enemy.x >> 16, enemy.z >> 16);
  battlefield();
  EXPECT_EQ(map.hovered, 0);
  constexpr u16 full_radar = 0x200;
  // The pointer hasn't moved since hovered was 0. This option alone makes the enemy's unit count
  // as shown, once the next picture is drawn.
  world().game_options |= full_radar;
  battlefield();
  EXPECT_EQ(map.hovered, enemy.index);
}

TEST_F(ModdedPanels, ThePointerMeansWhatTheMegamapShowsThere) {
  profile.ui.megamap.on = true;
  play();
  free_the_wheel();
  // Where the commander stands on the battlefield, taken before the megamap covers it. Pointing
  // there later must not find the unit underneath.
  const MapPoint hidden = on_canvas(unit());
  set_megamap_open(*runtime, true);
  battlefield();
  // The order matters: drawing finds what the megamap has under the pointer, and only then can
  // pick_cursor_unit() turn that into hover_unit.
  const auto point_at = [&](MapPoint at) {
    send(SDL_EVENT_MOUSE_MOTION, at, 0, 0);
    battlefield();
    pick_cursor_unit(*runtime);
  };
  point_at(hidden);
  EXPECT_EQ(view().hover_unit, 0);
  const auto& layout = runtime->megamap.get()->layout;
  const auto on_map = [&](i32 x, i32 z) {
    const auto at = ui::hud::megamap_point(layout, x, z);
    const MapPoint corner = battlefield_corner(runtime->layout);
    return MapPoint{at.x + corner.x, at.y + corner.y};
  };
  point_at(on_map(unit().x >> 16, unit().z >> 16));
  EXPECT_EQ(view().hover_unit, commander);

  begin_commander_placement(*runtime->match);
  // Half the map's width and height is its middle. The click puts the commander there at once, so
  // no ticks are needed before the check.
  const i32 x = world().map_width / 2;
  click(on_map(x, world().map_height / 2), SDL_BUTTON_LEFT);
  EXPECT_NEAR(unit().x >> 16, x, 16);
}

TEST_F(ModdedPanels, TheResourcePanelHasTheChosenBackground) {
  profile.ui.resource_panel.on = true;
  play();
  runtime->shared_cameras.make().shown[1] = true;
  const auto& panel = runtime->resource_panel.make();
  // The panel's place less the battlefield's corner at (128, 32), which leaves the first 29 rows
  // of the panel.
  const Rect32 row{panel.x - 128, panel.y - 32, panel.x + 60, panel.y - 4};
  const auto with = [&](u8 background) {
    view_settings(*runtime).panel_background = background;
    return battlefield();
  };
  const std::vector<u8> bare = with(0);
  // Both backgrounds are compared with the bare panel, not with each other, so the counts tell how
  // much each one covers.
  const i32 behind_text = changed(bare, with(1), row), behind_rows = changed(bare, with(2), row);
  EXPECT_GT(behind_text, 200);
  EXPECT_GT(behind_rows, behind_text);
}

TEST_F(ModdedPanels, TheResourcePanelCanBeMoved) {
  profile.ui.resource_panel.on = true;
  play();
  runtime->shared_cameras.make().shown[1] = true;
  const auto& panel = runtime->resource_panel.make();
  const MapPoint grip{panel.x + 100, panel.y + 10};
  drag(grip, {grip.x - 60, grip.y + 40}, SDL_BUTTON_LEFT);
  // The drag takes 60 off x and adds 40 to y, so the panel started at (430, 50).
  EXPECT_EQ(panel.x, 370);
  EXPECT_EQ(panel.y, 90);
  // The commander is selected from the start. A band over empty ground would have changed that.
  EXPECT_EQ(selected_local_ids(*runtime), std::vector<u16>{commander}) << "no band was drawn";
  const std::vector<u8> with = battlefield();
  key(SDLK_F4, SDL_SCANCODE_F4);
  EXPECT_TRUE(panel.hidden);
  EXPECT_GT(changed(with, battlefield(), {panel.x - 128, panel.y - 32, panel.x + 60, panel.y}), 500);
}

TEST_F(ModdedPanels, TheResourcePanelStaysOnTheBattlefield) {
  profile.ui.resource_panel.on = true;
  play();
  runtime->shared_cameras.make().shown[1] = true;
  const auto& panel = runtime->resource_panel.make();
  // Draws before and after the drag, so the place returned is the one that holds once the next
  // picture is done.
  const auto pull = [&](i32 x, i32 y) {
    battlefield();
    const MapPoint grip{panel.x + 200, panel.y + 10};
    drag(grip, {grip.x + x, grip.y + y}, SDL_BUTTON_LEFT);
    battlefield();
    return MapPoint{panel.x, panel.y};
  };
  EXPECT_EQ(pull(-400, -100), (MapPoint{128, 32})) << "the column's buttons would be dead below it";
  // The other end is the battlefield's lower right corner at (640, 448), less the panel's width
  // and the height of one row, so that these stay in view.
  EXPECT_EQ(pull(600, 500), (MapPoint{640 - ui::hud::resource_panel_width, 448 - ui::hud::resource_panel_row}));
}

TEST_F(ModdedPanels, AHiddenResourcePanelIsNotDragged) {
  profile.ui.resource_panel.on = true;
  play();
  runtime->shared_cameras.make().shown[1] = true;
  const auto& panel = runtime->resource_panel.make();
  const MapPoint grip{panel.x + 100, panel.y + 10};
  const i32 x = panel.x;
  // Sent one by one instead of with drag(), so that F4 can come while the button is down.
  send(SDL_EVENT_MOUSE_MOTION, grip, 0, 0);
  send(SDL_EVENT_MOUSE_BUTTON_DOWN, grip, SDL_BUTTON_LEFT, 1);
  key(SDLK_F4, SDL_SCANCODE_F4);
  send(SDL_EVENT_MOUSE_BUTTON_UP, grip, SDL_BUTTON_LEFT, 1);
  // One press of F4 may not be enough to show the panel again, so it's pressed up to three times.
  // The last motion has to meet a visible panel, or it would prove nothing about the grip.
  for (int turns = 0; panel.hidden && turns < 3; ++turns) key(SDLK_F4, SDL_SCANCODE_F4);
  send(SDL_EVENT_MOUSE_MOTION, {grip.x + 60, grip.y}, 0, 0);
  EXPECT_EQ(panel.x, x);
}

TEST_F(ModdedPanels, UnitInformationTakesClicksBeforeWhatLiesBelow) {
  profile.ui.megamap.on = profile.ui.resource_panel.on = true;
  play();
  free_the_wheel();
  const auto press_done = [&] {
    const UnitInfoPanel& panel = *runtime->unit_info.get();
    const auto done = std::ranges::find(panel.resources.layout, std::string{"DONE"},
                                        [](const auto& gadget) { return gadget.common.name; });
    click({panel.place.x + done->common.xpos + 4, panel.place.y + done->common.ypos + 4}, SDL_BUTTON_LEFT);
  };
  send(SDL_EVENT_MOUSE_MOTION, on_canvas(unit()), 0, 0);
  key(SDLK_F1, SDL_SCANCODE_F1);
  ASSERT_TRUE(unit_info_open(*runtime));
  key(SDLK_TAB, SDL_SCANCODE_TAB);
  ASSERT_TRUE(megamap_shown(*runtime));
  press_done();
  EXPECT_FALSE(unit_info_open(*runtime));
  // The click has to end at the panel. Had it gone on to the megamap below, it could have let go
  // of the commander, as a click on the ground there does.
  EXPECT_EQ(selected_local_ids(*runtime), std::vector<u16>{commander});
}

TEST_F(ModdedPanels, TheWhiteboardsTextIsWhatThePlayerTypes) {
  profile.ui.whiteboard.on = true;
  play();
  // One press as the system tells of it: first the key, then the text it writes. The keycode is
  // the first byte of the text, which is right only for plain ASCII characters.
  const auto type = [&](const char* text, SDL_Scancode place, bool repeat) {
    SDL_Event pressed{}, written{};
    pressed.type = SDL_EVENT_KEY_DOWN;
    pressed.key.key = static_cast<SDL_Keycode>(*text);
    pressed.key.scancode = place;
    pressed.key.repeat = repeat;
    written.type = SDL_EVENT_TEXT_INPUT;
    written.text.text = text;
    bool running = true;
    dispatch_event(*runtime, pressed, running);
    dispatch_event(*runtime, written, running);
  };
  const MapPoint ground = on_canvas(unit(), 60);
  {
    const PressedKey whiteboard{SDL_SCANCODE_BACKSLASH};
    // A double click while the backslash is held starts a marker's text at this place.
    click(ground, SDL_BUTTON_LEFT, 2);
    // The key is still down from the double click and repeats. The text it writes must not get
    // into the marker.
    for (int i = 0; i < 3; ++i) type("\\", SDL_SCANCODE_BACKSLASH, true);
  }
  const WhiteboardState& state = *runtime->whiteboard.get();
  ASSERT_TRUE(state.typing);
  type("A", SDL_SCANCODE_A, false);
  {
    // Held while a picture is drawn, since the kill board slides during drawing. While text is
    // typed, the blank belongs to the text and the board has to stay where it is.
    const PressedKey blank{SDL_SCANCODE_SPACE};
    type(" ", SDL_SCANCODE_SPACE, false);
    battlefield();
    EXPECT_EQ(runtime->kill_board.make().slide, 0) << "a blank brings the kill board";
  }
  // After other letters the backslash is a letter too, and its repeat as well. With the "A" and
  // the blank that makes "A", a blank and two backslashes.
  type("\\", SDL_SCANCODE_BACKSLASH, false);
  type("\\", SDL_SCANCODE_BACKSLASH, true);
  key(SDLK_RETURN, SDL_SCANCODE_RETURN);
  ASSERT_EQ(state.board.markers.size(), 1U);
  EXPECT_EQ(state.board.markers[0].text, "A \\\\");
}

// Its backslash lies where the English plus is.
TEST_F(ModdedPanels, WhoDrawsWithANorwegianKeyboardKeepsTheSpeed) {
  profile.ui.whiteboard.on = true;
  play();
  const u16 speed = world().game_speed;
  key(SDLK_BACKSLASH, SDL_SCANCODE_EQUALS);
  // A held key repeats, and the repeat must not change the speed either.
  key(SDLK_BACKSLASH, SDL_SCANCODE_EQUALS, SDL_KMOD_NONE, true);
  EXPECT_EQ(world().game_speed, speed);
}

// It has the backslash on no key of its own, and the apostrophe in its place.
TEST_F(ModdedPanels, ASwedishKeyboardLeadsToTheNewestMarker) {
  profile.ui.whiteboard.on = true;
  play();
  runtime->whiteboard.make().board.newest = {40, 50};
  const MapPoint before = view_camera(*runtime);
  // The keycode says apostrophe, so only the key's place can tell that it stands for the
  // backslash.
  key(SDLK_APOSTROPHE, SDL_SCANCODE_BACKSLASH, SDL_KMOD_LCTRL);
  EXPECT_NE(view_camera(*runtime), before);
}

TEST_F(ModdedPanels, AMenuLetsGoOfWhatTheMouseHolds) {
  profile.ui.whiteboard.on = profile.ui.resource_panel.on = true;
  play();
  const MapPoint from = on_canvas(unit(), 60), to = on_canvas(unit(), 90);
  // F2 comes while the button is down, so the button goes up during the interruption. The second
  // F2 ends it, and what the mouse held before must not come back.
  const auto interrupted = [&](MapPoint at) {
    send(SDL_EVENT_MOUSE_MOTION, at, 0, 0);
    send(SDL_EVENT_MOUSE_BUTTON_DOWN, at, SDL_BUTTON_LEFT, 1);
    key(SDLK_F2, SDL_SCANCODE_F2);
    send(SDL_EVENT_MOUSE_BUTTON_UP, at, SDL_BUTTON_LEFT, 1);
    key(SDLK_F2, SDL_SCANCODE_F2);
  };
  {
    // Lives only to the end of the block, so the key is up again before the motion and before the
    // panel's turn.
    const PressedKey whiteboard{SDL_SCANCODE_BACKSLASH};
    interrupted(from);
  }
  // A line still held would grow with this motion, just as the panel would be pulled along by the
  // one further down.
  send(SDL_EVENT_MOUSE_MOTION, to, 0, 0);
  EXPECT_TRUE(runtime->whiteboard.get()->board.lines.empty());

  runtime->shared_cameras.make().shown[1] = true;
  const auto& panel = runtime->resource_panel.make();
  const i32 x = panel.x;
  interrupted({panel.x + 100, panel.y + 10});
  send(SDL_EVENT_MOUSE_MOTION, to, 0, 0);
  EXPECT_EQ(panel.x, x);
}

TEST_F(ModdedPanels, ABandEndsWithItsButtonWhateverOpensMeanwhile) {
  profile.ui.megamap.on = profile.ui.whiteboard.on = true;
  play();
  free_the_wheel();
  // A reference, so each check below reads the band as it is at that moment.
  const LeftDrag& band = pointer_state(*runtime).left;
  const MapPoint ground = on_canvas(unit(), 60);
  const auto press = [&](u32 type) { send(type, ground, SDL_BUTTON_LEFT, 1); };
  press(SDL_EVENT_MOUSE_BUTTON_DOWN);
  ASSERT_TRUE(band.active);
  // The megamap opens in the middle of the band, so the button's release comes while it is shown.
  key(SDLK_TAB, SDL_SCANCODE_TAB);
  press(SDL_EVENT_MOUSE_BUTTON_UP);
  // An x of 60 lies left of the battlefield, which begins at 128, and so on the side column.
  constexpr MapPoint column{60, 200};
  send(SDL_EVENT_MOUSE_MOTION, column, 0, 0);
  send(SDL_EVENT_MOUSE_BUTTON_DOWN, column, SDL_BUTTON_LEFT, 1);
  ASSERT_TRUE(hud_page(*runtime).pressed);
  // The button goes up over the battlefield, not over the column, and the column has to let go all
  // the same.
  press(SDL_EVENT_MOUSE_BUTTON_UP);
  EXPECT_FALSE(hud_page(*runtime).pressed);
  // Closing the megamap must not bring back a band whose button went up while it was open.
  key(SDLK_TAB, SDL_SCANCODE_TAB);
  EXPECT_FALSE(band.active);

  press(SDL_EVENT_MOUSE_BUTTON_DOWN);
  // The same with the whiteboard's key: it goes down between press and release, and the release
  // still has to end the band.
  const PressedKey whiteboard{SDL_SCANCODE_BACKSLASH};
  press(SDL_EVENT_MOUSE_BUTTON_UP);
  EXPECT_FALSE(band.active);
}

TEST_F(BattlePanels, WhatTheConsoleShowsStaysForTheNextMatch) {
  const auto command = [&](const char* line) {
    ui::console::console_execute(*match_console(*runtime), line,
                                 ui::console::display_group | ui::console::developer_group);
  };
  const auto raise_hill = [&] {
    // Raises a plot four cells from the commander, so that the contour lines have a slope to show.
    // A shift by 20 gives cells of 16 map units: x 200 is in cell 12.
    world().plots[(unit().z >> 20) * world().width_cells + (unit().x >> 20) + 4].height += 40;
  };
  raise_hill();
  const std::vector<u8> plain = battlefield();
  command("Contour 3");
  const std::vector<u8> lines = battlefield();
  EXPECT_TRUE(lines != plain);
  command("Profile");
  EXPECT_TRUE(battlefield() != lines);
  command("Light 10 20 30");
  // A copy, because the match is torn down before the light is compared.
  const auto light = match_models(*runtime).renderer.light;

  teardown_match(*runtime);
  load(*runtime, Screen::main_menu);
  start_benchmark_skirmish(*runtime);
  // commander still holds the index found in the first match, so this relies on the same skirmish
  // giving the same one.
  center_camera_on_unit(*runtime, commander);
  EXPECT_EQ(match_models(*runtime).renderer.light, light);
  // Raised again in the new match, so that its contour lines have the same slope to show.
  raise_hill();
  const std::vector<u8> next = battlefield();
  // Turns off one display after the other. Each step has to change the picture, which shows that
  // both were still on in the new match.
  command("Contour 0");
  const std::vector<u8> without_lines = battlefield();
  EXPECT_TRUE(without_lines != next);
  command("Profile");
  EXPECT_TRUE(battlefield() != without_lines);
}

TEST_F(BattlePanels, ExtensionsDrawOnTheColumn) {
  // The lambda captures nothing, so the count is kept in a static. It's set to 0 here in case the
  // test runs more than once in one process.
  static int calls;
  calls = 0;
  runtime->extension.draw_match_hud = [](void*, Runtime&) { ++calls; };
  battlefield();
  EXPECT_EQ(calls, 1);
}
