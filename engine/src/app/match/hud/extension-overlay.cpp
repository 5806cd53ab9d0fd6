/*
 * Lets an extension paint over a running match through a table of plain functions. The table is
 * built anew for each call with the free area, the text scale and the runtime as context, then
 * passed to the hook by a caller that reports errors.
 */
#include "app/match/hud/extension-overlay.h"

#include "app/core/runtime/runtime-of.h"
#include "app/core/runtime/runtime.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/hud/overlay-area.h"
#include "app/match/hud/side-column/side-hud.h"

namespace zq::app {
namespace {

const formats::fnt::Font* font_of(Runtime& runtime, OverlayFont font) {
  return font == OverlayFont::message ? &message_font(runtime) : match_label_font(runtime);
}

}  // namespace

void draw_extension_overlay(Runtime& runtime) {
  if (!runtime.match || !runtime.extension.draw_match_overlay) return;
  MatchOverlay overlay;
  overlay.context = &runtime;
  overlay.view = &*runtime.view;
  const auto area = overlay_area_on_picture(runtime);
  overlay.left = area.x;
  overlay.top = area.y;
  overlay.bottom = area.y + area.height;
  overlay.scale = hud_text_scale(runtime);
  // The function captures nothing, so that it converts to a plain pointer; the runtime comes back
  // through the context. A font that isn't there has height 0.
  overlay.font_height = [](void* context, OverlayFont font) {
    const auto* found = font_of(runtime_of(context), font);
    return found ? i32{found->height} : 0;
  };
  overlay.draw_text = [](void* context, OverlayFont font, i32 x, i32 y, const char* text, u8 colour) {
    Runtime& of = runtime_of(context);
    const auto* found = font_of(of, font);
    if (!found || !text) return;
    draw_target_text(
        of, {.font = *found, .text = text, .scale = hud_text_scale(of), .ink = hud_rgb(of, game_colour(colour))}, x, y);
  };
  overlay.fill_rect = [](void* context, i32 x, i32 y, i32 width, i32 height, u8 colour) {
    // The target takes inclusive corners: x 10 with width 5 ends at 14.
    fill_target_rect(runtime_of(context), {x, y, x + width - 1, y + height - 1}, game_colour(colour));
  };
  call_hook_or_report(runtime.extension, &Extension::draw_match_overlay, hook_error_report(runtime), runtime, overlay);
}

}  // namespace zq::app
