// What the buttons of a gamepad are bound to, and how its sticks and trackpads move the pointer.
#include <gtest/gtest.h>

#include "ui/pad/pad-aim.h"
#include "ui/pad/pad-models.h"
#include "ui/pad/pad-timers.h"
#include "ui/touch/hud-texts.h"

using namespace zq;
using namespace zq::ui::pad_controls;
namespace touch_hud = zq::ui::touch_hud;

namespace {

// Times are in nanoseconds, so this is one millisecond.
constexpr u64 ms = 1'000'000;
constexpr Vec2 canvas{1280, 800};

// The layer that a held button opens.
Layer layer_with(const MapContext& map, PadButton modifier) {
  // What the button does on the base layer decides the layer. The three comparisons exclude each
  // other, so at most one of those flags is set, and a button that opens no layer sets none of
  // them.
  const Action action = binding_for(map, Layer::base, modifier).action;
  return layer_for({true, action == Action::groups_layer, action == Action::game_layer, action == Action::force_layer});
}

}  // namespace

// Goes round in a circle: chord_for() names the buttons for an action, and those are then looked
// up as if pressed. A prompt that named the wrong button or layer would come back with another
// action.
TEST(PadMap, WhatAPromptNamesDoesWhatItSays) {
  using enum Action;
  for (const bool left_handed : {false, true}) {
    for (const MapContext map :
         {MapContext{Scheme::trackpads, false, true, left_handed}, {Scheme::sticks, true, false, left_handed}}) {
      for (const Action action : {click, order_click, order_ring, build_ring, clear, stop, info, game_menu, pause, chat,
                                  group, select_sheet}) {
        SCOPED_TRACE(testing::Message() << "action " << int(action) << ", no grips " << map.no_grips << ", left "
                                        << left_handed);
        // The 5 matters to group alone, which must hand it back as its argument. The other actions
        // have to come back with 0.
        const auto chord = chord_for(map, action, 5);
        ASSERT_TRUE(chord);
        const Layer layer = layer_with(map, chord->modifier);
        const Binding binding = (chord->tap ? tap_binding_for : binding_for)(map, layer, chord->button);
        EXPECT_EQ(binding.action, action);
        EXPECT_EQ(binding.arg, action == group ? 5 : 0);
        for (const PadButton button : {chord->modifier, chord->button}) {
          // Without grips a chord may not ask for one. The comparison relies on l4 to r5 standing
          // side by side in PadButton.
          EXPECT_FALSE(map.no_grips && button >= PadButton::l4 && button <= PadButton::r5);
        }
      }
      EXPECT_EQ(chord_for(map, click)->button, left_handed ? PadButton::l2 : PadButton::r2);
      // force is missing from the list above because it has no chord at all on a pad without
      // grips.
      EXPECT_EQ(chord_for(map, force).has_value(), !map.no_grips);
    }
  }
}

TEST(PadMap, TheLineNamesTheTriggerThatGivesTheOrder) {
  // An armed order outranks the right-click interface, so the second and the fourth case read the
  // same. Only when nothing is armed does that interface give RT to selecting and LT to the order.
  const struct {
    bool armed, right_click;
    const char* says;
  } cases[] = {{false, false, "RT MOVE · ENEMY: ATTACK · LT CLEAR"},
               {true, false, "RT MOVE · ENEMY: ATTACK · LT CANCEL"},
               {false, true, "RT SELECT · LT MOVE · ENEMY: ATTACK"},
               {true, true, "RT MOVE · ENEMY: ATTACK · LT CANCEL"}};
  touch_hud::HudState hud;
  hud.pad.map = {Scheme::sticks, true, false, false};
  hud.tap_action = touch_hud::tap_action(touch_hud::Order::move);
  hud.enemy_action = touch_hud::tap_action(touch_hud::Order::attack);
  for (const auto& c : cases) {
    hud.order_armed = c.armed;
    hud.right_click_interface = c.right_click;
    EXPECT_EQ(hint_words(pad_status_hint(hud), GlyphStyle::xbox), c.says);
  }
}

TEST(PadTimers, ATriggerDoesNotFlutterAndAButtonThatServedIsNoTap) {
  TriggerButton trigger;
  std::string states;
  // Pressing takes more than letting go. From rest 0.25 isn't enough, 0.3 presses, and 0.25 then
  // still holds. 0.19 lets go, after which 0.25 is too little again.
  for (const f32 value : {0.25f, 0.3f, 0.25f, 0.19f, 0.25f}) states += trigger.update(value) ? 'x' : '.';
  EXPECT_EQ(states, ".xx..");

  HoldTimer timer;
  timer.press(0);
  // One millisecond short of the 350 is still a tap. At exactly 350 the hold is reported, and only
  // once, and the release after it is a hold_release and no tap.
  EXPECT_EQ(timer.release(349, 350), HoldEvent::tap);
  timer.press(0);
  EXPECT_EQ(timer.advance(350, 350), HoldEvent::hold);
  EXPECT_EQ(timer.advance(400, 350), HoldEvent::none);
  EXPECT_EQ(timer.release(500, 350), HoldEvent::hold_release);
  timer.press(0);
  // A button that has served as a modifier is marked as used, so its quick release gives nothing.
  timer.use();
  EXPECT_EQ(timer.release(100, 350), HoldEvent::none);
}

TEST(PadAim, AThumbBetweenTwoWedgesKeepsToTheOneItHad) {
  // Twelve wedges of 30 degrees, the first centred on straight up, so it reaches from -15 to 15.
  // At 22 degrees the thumb is 7 past the border and keeps wedge 0, at 24 it is 9 past and takes
  // wedge 1. On the way back 8 degrees is again only 7 past the border, so wedge 1 stays.
  WedgeAim aim{12};
  const auto at = [&](f32 degrees) {
    // Degrees run clockwise from the top, and y points down, hence the minus before the cosine.
    const f32 angle = degrees * 3.14159265f / 180;
    return aim.aim({std::sin(angle), -std::cos(angle)}, 0.3f);
  };
  EXPECT_EQ(at(350), 0);
  EXPECT_EQ(at(22), 0);
  EXPECT_EQ(at(24), 1);
  EXPECT_EQ(at(8), 1);
  EXPECT_EQ(at(270), 9);
  // Its length is about 0.14, less than the 0.3 asked for, so no wedge is aimed at.
  EXPECT_FALSE(aim.aim({0.1f, 0.1f}, 0.3f));
}

TEST(PadPointerModel, FastThumbsGoFurtherAndAClickDoesNotMoveThePointer) {
  PadPointer pointer;
  pointer.configure({}, canvas, {});
  // Moves the thumb by 0.04 of the pad, which is 25.6 pixels with half the canvas width as the
  // measure. Over 100 ms it stays at that, over 10 ms it becomes 2.5 times as much, 64 pixels. The
  // pointer is shared by all calls, so stop() has to end the motion of the one before.
  const auto way = [&](u64 time, bool clicked) {
    pointer.stop();
    pointer.touch_down({0.5f, 0.5f}, 0);
    if (clicked) pointer.click(0);
    return pointer.touch_move({0.54f, 0.5f}, time).delta.x;
  };
  EXPECT_NEAR(way(100 * ms, false), 0.04 * 640, 0.01);
  EXPECT_NEAR(way(10 * ms, false), 0.04 * 640 * 2.5, 0.01);
  EXPECT_EQ(way(10 * ms, true), 0);
}

TEST(PadPointerModel, AGlideGoesAsFarAtEveryFrameRate) {
  const auto glide = [](u64 frame) {
    PadPointer pointer;
    pointer.configure({.acceleration = {}, .glide = true}, canvas, {});
    pointer.touch_down({0.5f, 0.5f}, 0);
    pointer.touch_move({0.6f, 0.5f}, 50 * ms);
    pointer.touch_up(60 * ms);
    f32 way = 0;
    // The clock moves on before each call, so the first step already lasts a whole frame. The
    // limit of five seconds ends the loop if a glide never does, and the check after it then
    // fails.
    for (u64 now = 60 * ms; pointer.gliding() && now < 5000 * ms;) way += pointer.advance(now += frame).delta.x;
    EXPECT_FALSE(pointer.gliding());
    return way;
  };
  // Steps of 4 and of 33 ms must end within 3 pixels of the same place, so the slowing has to go
  // by the time passed and not by the number of frames.
  EXPECT_NEAR(glide(4 * ms), 315, 3);
  EXPECT_NEAR(glide(33 * ms), 315, 3);
}

TEST(PadPointerModel, AStickSettlesOnALoneUnitButNotInACrowd) {
  const auto rest = [](std::vector<Vec2> targets, bool magnetism) {
    StickCursor cursor;
    cursor.configure({.magnetism = magnetism}, 1);
    Vec2 at{100, 100};
    for (u64 frame = 0; frame < 12; ++frame) {
      // The stick is pushed in the first frame only and is at rest for the other eleven, so what
      // moves the cursor after that is the pull of a target.
      at = at + cursor.advance({frame == 0 ? 0.5f : 0, 0}, at, targets, frame * 16 * ms).delta;
    }
    return at;
  };
  EXPECT_EQ(rest({{110, 105}, {200, 100}}, true), (Vec2{110, 105}));
  // Two targets only 4 apart leave it unclear which is meant, so the cursor is drawn to neither.
  // In the case before, the second target was too far off to matter.
  EXPECT_EQ(rest({{110, 105}, {114, 105}}, true), (Vec2{100, 100}));
  EXPECT_EQ(rest({{110, 105}}, false), (Vec2{100, 100}));
}
