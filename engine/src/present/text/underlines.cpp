/*
 * Passes a drawn underline to the one hook bound for the process; an indexed surface first becomes
 * a canvas through the game's palette, and without that palette nothing is told.
 */
#include "present/text/underlines.h"

#include "present/text/game-text.h"

namespace zq::present {
namespace {

UnderlineHook bound;

}  // namespace

void set_underline_hook(const UnderlineHook& hook) { bound = hook; }

void tell_underline(const TextCanvas& canvas, const Rect32& line, std::string_view before) {
  // The letter's index counts decoded text, not bytes of `before`.
  if (bound.told) bound.told(bound.context, canvas, line, decode_game_text(before, game_text_settings().utf8).size());
}

void tell_underline(const Surface& surface, const Rect32& line, std::string_view before) {
  const GameTextHooks& hooks = game_text_hooks();
  if (bound.told && hooks.palette) tell_underline(indexed_canvas(surface, hooks.palette(hooks.context)), line, before);
}

}  // namespace zq::present
