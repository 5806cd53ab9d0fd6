// The cases of what doesn't move with the map: the megamap, a line of chat, and a picture of the whole.
#include <SDL3/SDL.h>

#include "app/core/runtime/runtime.h"
#include "app/core/text/modern-fonts.h"
#include "app/drawing/accelerated/accelerated-tier.h"
#include "app/drawing/output/flat-match-picture.h"
#include "app/match/hud/match-messages.h"
#include "app/match/megamap/megamap.h"
#include "app/screens/settings/apply-settings.h"
#include "app/screens/settings/settings-state.h"
#include "base/scoped-value.h"
#include "checks/synthetic-clicks.h"
#include "checks/visual-rules/visual-rules-check.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

// --- Megamap ---

// Behind the back of the settings, so that nothing else follows from it.
void set_wheel_zoom(Runtime& runtime, bool on) {
  // Written straight into the state, past apply_engine_settings, so the megamap has to be told of
  // the change by hand.
  engine_settings_state(runtime).settings.wheel_zoom = on;
  megamap_wheel_zoom_changed(runtime);
}

// The order of the steps matters: turning the setting on at the end needs the megamap that Tab
// opened just before. The setting is left off, and check_megamap puts back the value that it read
// beforehand.
void check_megamap_setting(const RuleCheck& check) {
  Runtime& runtime = check.runtime;
  const auto open = [&] { return runtime.megamap && runtime.megamap.get()->open; };
  const SDL_KeyboardEvent tab = check_key_event(runtime, SDLK_TAB).key;
  const Area field = battlefield_area(runtime);
  const auto x = static_cast<f32>(field.x + field.width / 2), y = static_cast<f32>(field.y + field.height / 2);

  set_wheel_zoom(runtime, true);
  // Neither the key nor the wheel may answer that it took the event, and the megamap's own flag
  // must stay unset as well.
  if (megamap_key(runtime, tab) || megamap_wheel(runtime, -1, x, y) || open())
    check.fail("the megamap opened with the Mouse wheel zoom setting on");
  set_wheel_zoom(runtime, false);
  if (!megamap_key(runtime, tab) || !megamap_shown(runtime))
    check.fail("Tab did not open the megamap with the Mouse wheel zoom setting off");
  // Here the change goes through apply_engine_settings, because what that does to an open megamap
  // is the thing under test.
  auto settings = engine_settings(runtime);
  settings.wheel_zoom = true;
  apply_engine_settings(runtime, settings);
  if (open() || megamap_shown(runtime)) check.fail("turning the Mouse wheel zoom setting on did not close the megamap");
  set_wheel_zoom(runtime, false);
  check.tell("the megamap opens only with the Mouse wheel zoom setting off, and turning the setting on closes it");
}

void check_megamap_picture(const RuleCheck& check) {
  if (check.card_tiers.empty()) return;
  for (const Tier tier : check.card_tiers) {
    check.switch_to(tier);
    for (const f32 zoom : zooms_of(tier, {0.5f, 2.5f})) {
      check.run.set_zoom(zoom);
      set_megamap_open(check.runtime, true);
      // Both frames are taken while the megamap is open. It is closed before they are compared, so
      // a failed comparison, which throws, does not leave it open.
      const FramePicture presented = check.run.card_frame(), composed = check.run.standard_frame();
      set_megamap_open(check.runtime, false);
      if (presented.width != composed.width || presented.height != composed.height)
        check.fail("the presented frame and the composition differ in size over the megamap");
      if (const u32 most = compare(presented, composed, battlefield_area(check.runtime), {}).most)
        check.fail("the megamap ", tier_at_zoom(tier, zoom), " is not presented as the processor composes it: most ",
                   most);
    }
  }
  check.tell("the megamap is presented as composed at zoom 0.5 and 2.5, ", tiers_phrase(check.card_tiers),
             check.has(Tier::full) ? ", and at the full tier's floor" : "");
}

// --- Chat ---

// Answers the pixels of the battlefield's picture that it takes.
std::vector<MapPoint> post_chat_line(const RuleCheck& check) {
  constexpr u8 nobody = 10;
  // The line is found by difference, so anything else that moved between the two captures would
  // count as text. The clock held by check_visual_rule_overlays keeps that from happening.
  const FramePicture before = check.capture().battlefield;
  post_match_message(check.runtime, "Grüße 日本", sim::messages::aside, 0, nobody);
  const FramePicture after = check.capture().battlefield;
  std::vector<MapPoint> pixels;
  const auto [changed, bounds] = change_between(before, after);
  // The bounds include both edges and mean something only when a pixel changed, hence the test of
  // changed.
  for (i32 y = bounds.top; changed && y <= bounds.bottom; ++y) {
    for (i32 x = bounds.left; x <= bounds.right; ++x) {
      if (colour_at(before, x, y) != colour_at(after, x, y)) pixels.push_back({x, y});
    }
  }
  return pixels;
}

// Over a magnified scene, a pixel that has the colour of the ground below it is left to the card.
bool left_to_card(Runtime& runtime, const FramePicture& battlefield, MapPoint at) {
  const AcceleratedOutput& output = accelerated_output(runtime);
  // Without a magnified scene, or with a reference of another size, no pixel is excused.
  if (output.world_scaling.kind != ScalingKind::magnified || output.world_reference.size() != battlefield.pixels.size())
    return false;
  // Three bytes a pixel, row by row: in a battlefield 640 wide, the pixel at 5, 2 begins at byte
  // (2 * 640 + 5) * 3 = 3855.
  const auto first = (static_cast<std::ptrdiff_t>(at.y) * battlefield.width + at.x) * 3;
  return std::equal(&battlefield.pixels[first], &battlefield.pixels[first] + 3, &output.world_reference[first]);
}

// Holds the listed pixels to the exact composed colour, except those left to the card. The
// composed frame is asked for here, after shown was captured, so the caller must not change the
// tier, zoom or messages in between.
void check_chat_pixels(const RuleCheck& check, std::span<const MapPoint> pixels, const Drawn& shown,
                       const std::string& label) {
  const FramePicture presented = check.battlefield_of(shown.presented);
  const FramePicture composed = check.battlefield_of(check.run.standard_frame());
  std::size_t held = 0;
  for (const MapPoint at : pixels) {
    if (left_to_card(check.runtime, shown.battlefield, at)) continue;
    if (colour_at(presented, at.x, at.y) != colour_at(composed, at.x, at.y))
      check.fail("the chat line in the modern fonts ", label, " is not presented as composed");
    ++held;
  }
  // Nine tenths must be held, or a run that excused nearly every pixel would pass. Of 200 pixels,
  // 180 are enough, as 1800 is not below 1800, and 179 are not.
  if (held * 10 < pixels.size() * 9)
    check.fail("the overlay holds only ", held, " of the chat line's ", pixels.size(), " pixels ", label);
}

void check_chat_line(const RuleCheck& check, Tier tier) {
  check.switch_to(tier);
  check.run.set_zoom(0.5f);
  const u16 head = check.runtime.view->message_head, tail = check.runtime.view->message_tail;
  // The guards put the message indices back at the end, so the line of one tier is not still there
  // for the next.
  const base::ScopedValue kept_head{check.runtime.view->message_head, head},
      kept_tail{check.runtime.view->message_tail, tail};
  // Takes a frame as if the line had not been posted, by setting the indices back for the length
  // of one capture.
  const auto without_line = [&] {
    const base::ScopedValue earlier_head{check.runtime.view->message_head, head},
        earlier_tail{check.runtime.view->message_tail, tail};
    return check.capture();
  };
  // Found once at zoom 0.5 and used at all three zooms, since the line keeps its place on the
  // screen while the map is scaled.
  const std::vector<MapPoint> pixels = post_chat_line(check);
  if (pixels.empty()) check.fail("the chat line in the modern fonts was not drawn ", tier_name(tier));
  u64 by_card = 0;
  for (const f32 zoom : {0.5f, 1.0f, 2.5f}) {
    check.run.set_zoom(zoom);
    // The frame without the line comes first, so that the runtime's output belongs to shown when
    // check_chat_pixels reads it. Only the full tier is accounted for, so the others get an empty
    // Drawn.
    const Drawn hidden = tier == Tier::full ? without_line() : Drawn{}, shown = check.capture();
    check_chat_pixels(check, pixels, shown, tier_at_zoom(tier, zoom));
    if (tier != Tier::full) continue;
    const CanvasAccount found = check.account(hidden, shown);
    if (found.otherwise != 0) {
      check.fail("the chat line ", tier_at_zoom(tier, zoom), " changed ", found.otherwise,
                 " pixels the canvas leaves to the card otherwise than by its quads");
    }
    by_card += found.drew;
  }
  if (tier != Tier::full) return;
  check.tell("what of the chat line lies beside its backdrop is the card's in the full tier, ", by_card,
             " pixels over the zooms");
}

}  // namespace

void check_megamap(const RuleCheck& check) {
  const bool wheel_zoom = engine_settings(check.runtime).wheel_zoom;
  check_megamap_setting(check);
  check_megamap_picture(check);
  set_wheel_zoom(check.runtime, wheel_zoom);
}

void check_modern_chat_line(const RuleCheck& check) {
  if (!modern_fonts_open()) return check.tell("the modern fonts do not open here");
  if (check.card_tiers.empty()) return;
  for (const Tier tier : check.card_tiers) check_chat_line(check, tier);
  check.tell("a chat line in the modern fonts over its backdrop is presented as composed at zoom 0.5, 1 and 2.5");
}

void check_named_screenshot(const RuleCheck& check) {
  if (check.card_tiers.empty()) return;
  for (const Tier tier : check.card_tiers) {
    // The standard picture is taken before the switch and at the same zoom, as the kept frame is
    // held against it.
    check.switch_to(Tier::off);
    check.run.set_zoom(2.5f);
    check.capture();
    const FramePicture standard = check.run.standard_frame();
    check.switch_to(tier);
    check.capture();
    const FramePicture taken = match_frame_to_keep(check.runtime);
    if (taken.pixels.empty()) check.fail("the named screenshot found no frame");
    if (compare(taken, standard, battlefield_area(check.runtime), {}).most != 0)
      check.fail("the named screenshot ", tier_name(tier), " does not keep the standard tier's battlefield");
  }
  check.tell("a named screenshot keeps the standard tier's battlefield");
}

}  // namespace zq::app
