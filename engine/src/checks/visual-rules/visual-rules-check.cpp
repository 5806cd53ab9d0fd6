/*
 * Runs the cases for the rules that a profile turns on, and gives them their common tools. The
 * entry point picks a living unit, holds the clock still and parks the pointer, then hands one
 * RuleCheck to each case in turn. A case switches to a tier, captures frames before and after it
 * changes something, and compares them by colour, by bounds or by an account of who made each
 * pixel. The first failure throws and ends the run.
 */
#include "checks/visual-rules/visual-rules-check.h"

#include "app/core/runtime/runtime.h"
#include "app/drawing/accelerated/accelerated-tier.h"
#include "app/drawing/full-tier/full-presentation.h"
#include "app/drawing/full-tier/full-tier.h"
#include "app/drawing/output/frame-painter.h"
#include "app/match/view/match-pictures.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/settings/profile-layers.h"
#include "base/scoped-value.h"
#include "data/mods/mod-profile.h"
#include "sim/match-runtime/match.h"

namespace zq::app {

Change change_between(const FramePicture& before, const FramePicture& after) {
  Change change;
  // With equal widths, equal byte counts mean equal heights too.
  if (before.width != after.width || before.pixels.size() != after.pixels.size()) return change;
  const Area all = whole_area(after);
  for (i32 y = 0; y < all.height; ++y) {
    for (i32 x = 0; x < all.width; ++x) {
      if (colour_at(before, x, y) == colour_at(after, x, y)) continue;
      if (change.pixels++ == 0) change.bounds = {x, y, x, y};
      // Rows are scanned downwards, so the top stays as first set and the bottom is the current
      // row. Changes at 7, 2 and then 3, 5 give the bounds 3, 2, 7, 5.
      change.bounds = {std::min(change.bounds.left, x), change.bounds.top, std::max(change.bounds.right, x), y};
    }
  }
  return change;
}

std::vector<f32> zooms_of(Tier tier, std::vector<f32> zooms) {
  if (tier == Tier::full) zooms.insert(zooms.begin(), full_tier_least_zoom);
  return zooms;
}

std::string tier_name(Tier tier) {
  if (tier == Tier::off) return "in the standard tier";
  return tier == Tier::full ? "in the full tier" : "in the accelerated tier";
}

std::string tier_at_zoom(Tier tier, f32 zoom) { return tier_name(tier) + " at zoom " + zoom_text(zoom); }

std::string tiers_phrase(std::span<const Tier> tiers) {
  std::string phrase;
  for (std::size_t i = 0; i < tiers.size(); ++i) {
    // Three tiers read "a, b and c": a comma before the second, "and" before the last.
    if (i > 0) phrase += i + 1 == tiers.size() ? " and " : ", ";
    phrase += tier_name(tiers[i]);
  }
  return phrase;
}

// Asking for a tier does not prove that it took hold, so the painter is read back after the
// change.
void RuleCheck::switch_to(Tier tier) const {
  run.set_acceleration(tier);
  if (tier == Tier::full && flat_painter(runtime) != FramePainter::card) fail("the full tier did not switch on");
  if (tier != Tier::off && flat_painter(runtime) == FramePainter::processor)
    fail("the accelerated presentation did not switch on");
  if (tier != Tier::full && flat_painter(runtime) == FramePainter::card) fail("the full tier did not switch off");
}

Drawn RuleCheck::capture() const {
  Drawn drawn;
  drawn.presented = presented_frame(runtime);
  const MatchPictures& pictures = match_pictures(runtime);
  drawn.battlefield = pictures.battlefield;
  // A scene of its own is taken only when the world was rescaled; otherwise the battlefield serves
  // as both.
  drawn.scene = accelerated_output(runtime).world_scaling.rescaled ? pictures.scene : pictures.battlefield;
  if (flat_painter(runtime) == FramePainter::card) drawn.quads = full_state(runtime).world_quads;
  return drawn;
}

FramePicture RuleCheck::battlefield_of(const FramePicture& frame) const {
  // Clipped to the frame first, so that the rows copied below stay inside its pixels.
  const Area field = battlefield_area(runtime).within(frame.width, frame.height);
  FramePicture part{static_cast<u32>(field.width), static_cast<u32>(field.height), {}};
  for (i32 y = field.y; y < field.y + field.height; ++y) {
    const auto row = frame.pixels.begin() + (std::ptrdiff_t{y} * frame.width + field.x) * 3;
    part.pixels.insert(part.pixels.end(), row, row + field.width * 3);
  }
  return part;
}

// Tells the processor's pixels from the card's by the key colour, which marks where the canvas
// lets the card through. The quads of the later frame are replayed over the earlier picture, and a
// changed key pixel must match that replay. A key pixel that did not change is counted nowhere.
CanvasAccount RuleCheck::account(const Drawn& before, const Drawn& after) const {
  const FramePicture was = battlefield_of(before.presented), is = battlefield_of(after.presented);
  if (after.battlefield.width != is.width || after.battlefield.height != is.height)
    fail("the full tier's canvas is not the battlefield's size");
  FramePicture replayed = was;
  const std::vector<u8> quads_met =
      replay_world_quads(after.quads, full_state(runtime).executor.capabilities().has_minimum_blend, replayed, 0, 0);
  const auto key = full_overlay_key(runtime);
  const Area all = whole_area(is);
  CanvasAccount found;
  for (i32 y = 0; y < all.height; ++y) {
    for (i32 x = 0; x < all.width; ++x) {
      if (colour_at(after.battlefield, x, y) != key) {
        ++found.painted;
      } else if (colour_at(was, x, y) != colour_at(is, x, y)) {
        const u32 quads = quads_met[static_cast<std::size_t>(y * all.width + x)];  // each may round its own way
        // The allowance grows with the quads that met the pixel: three quads allow a difference of
        // 6. A changed pixel that no quad met is counted as otherwise.
        ++(quads > 0 && compare(is, replayed, {x, y, 1, 1}, {}).most <= 2 * quads ? found.drew : found.otherwise);
      }
    }
  }
  return found;
}

void check_visual_rule_overlays(const TierCheck& tier_check, std::span<const Tier> tiers) {
  Runtime& runtime = tier_check.runtime;
  if (!runtime.match) RuleCheck::fail("needs a match");
  if (tiers.empty()) RuleCheck::fail("names no tier");
  const auto& rules = ui_rules(runtime);
  if (!rules.whiteboard.on && !rules.build_tools.on && !rules.megamap.on && !rules.text_rendering.on)
    return RuleCheck::tell("the profile turns none on");

  const World& world = runtime.match->world;
  TierCheck run = tier_check;
  // Index 0 stands for no unit, and a slot whose type is 0 is passed over like one out of range.
  if (run.unit >= world.unit_count || world.units[run.unit].type_index == 0) run.unit = first_local_unit(runtime);
  if (run.unit == 0) RuleCheck::fail("the local player has no unit left");
  const Unit& unit = world.units[run.unit];
  // RuleCheck keeps a reference to run, the local copy with the corrected unit, which must outlive
  // it. The shift drops 16 fraction bits: 6553600 becomes 100.
  RuleCheck check{.run = run, .tiers = tiers, .card_tiers = {}, .point = {unit.x >> 16, unit.z >> 16}};
  std::ranges::remove_copy(tiers, std::back_inserter(check.card_tiers), Tier::off);

  runtime.state.tick_alpha = 1;
  const base::ScopedValue clock{frontend_view(runtime).held_clock, std::optional{frontend_tick(runtime)}};
  park_pointer(runtime);
  if (rules.whiteboard.on) check_whiteboard(check);
  if (rules.build_tools.on) check_line_of_sites(check);
  if (rules.build_preview.on) check_build_preview(check);
  if (rules.megamap.on) check_megamap(check);
  if (rules.text_rendering.on) check_modern_chat_line(check);
  if (rules.display_modes.on) check_named_screenshot(check);
  check.switch_to(tiers.back());
}

}  // namespace zq::app
