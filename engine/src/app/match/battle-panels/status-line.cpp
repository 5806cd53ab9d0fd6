/*
 * Shows the current status text for four seconds, centred near the top of the overlay area, in the
 * player's language. Drawing asks `shown_status`, which times the text, clears it when its time is
 * up and translates it piece by piece. The timing happens within that call, so a text expires only
 * while something keeps asking for it.
 */
#include "app/match/battle-panels/status-line.h"

#include "app/core/clocks/frame-clock.h"
#include "app/core/runtime/runtime.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/hud/match-messages.h"
#include "app/match/hud/overlay-area.h"
#include "app/match/menus/outcome.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/text/game-text.h"
#include "ui/dialogs/dialog-input.h"

namespace zq::app {
namespace {

// "Squad 3 empty" stands in the list of words as "Squad # empty", and what ends with a name as "Track ...".
std::string in_players_language(const std::string& english) {
  // Both sides of a colon are translated on their own, and the right side is split again at its
  // next colon.
  if (const std::size_t colon = english.find(": "); colon != english.npos)
    return in_players_language(english.substr(0, colon)) + ": " + in_players_language(english.substr(colon + 2));
  if (const std::size_t tick = english.rfind(" at tick "); tick != english.npos)  // when a saved game goes on
    return in_players_language(english.substr(0, tick)) + " " + in_players_language(english.substr(tick + 1));
  std::string pattern;
  std::vector<std::string> numbers;
  for (const char letter : english) {
    const bool digit = letter >= '0' && letter <= '9', goes_on = !pattern.empty() && pattern.back() == '#';
    if (digit && !goes_on) numbers.emplace_back();
    if (digit) numbers.back() += letter;
    // A run of digits yields one `#`: "Squad 12 empty" becomes "Squad # empty", with "12" kept
    // aside.
    if (!digit || !goes_on) pattern += digit ? '#' : letter;
  }
  std::string own = translate_ui(pattern);
  if (own != pattern) {
    // Each number goes to the first `#` left, so they keep their order; if the translation has
    // fewer places, the remaining numbers are dropped.
    for (const std::string& number : numbers)
      if (const std::size_t at = own.find('#'); at != own.npos) own.replace(at, 1, number);
    return own;
  }
  constexpr std::string_view name = "...";
  const std::size_t blank = english.find(' ');
  // "Track X" is looked up as "Track ...", and the name then replaces the dots untranslated.
  // Without a translation the English text comes back whole.
  const std::string verb = english.substr(0, blank) + " " + std::string{name};
  own = translate_ui(verb);
  if (blank == english.npos || own == verb) return english;
  return own.replace(own.find(name), name.size(), english.substr(blank + 1));
}

}  // namespace

std::string shown_status(Runtime& runtime) {
  constexpr u32 shown_ms = 4000;
  if (!runtime.match || outcome_title_shown(runtime) || ui::frontend_dialogs::dialog_count()) return {};
  StatusText& text = runtime.state.status_text;  // names of files in UTF-8, those of units in the game's code page
  StatusLine& line = runtime.messages.make().status;
  const u32 now = static_cast<u32>(frame_clock_milliseconds(runtime));
  if (line.said != text.said) line = {text.said, now};
  // Unsigned subtraction stays right when the clock wraps. This goes before the test for the log,
  // so logged texts expire too.
  if (now - line.since_ms > shown_ms) text.clear();
  const bool shown_in_log = text.in_log && runtime.view->line_capacity != 0;
  if (text.empty() || shown_in_log) return {};
  return present::decode_game_text(in_players_language(text), true);
}

void draw_status_line(Runtime& runtime) {
  const formats::fnt::Font* font = match_label_font(runtime);
  if (!font) return;
  const std::string words = typed_game_text(runtime, shown_status(runtime));
  if (words.empty()) return;
  constexpr i32 below_edge = 8, margin = 4;
  const i32 scale = hud_text_scale(runtime);
  const ui::frontend_renderer::ScaledText text{
      .font = *font, .text = words, .scale = scale, .ink = hud_rgb(runtime, hud_colour::plain)};
  const auto area = overlay_area_on_picture(runtime);
  const i32 width = ui::frontend_renderer::scaled_text_width(text), height = formats::fnt::line_height(*font) * scale;
  const i32 x = area.x + (area.width - width) / 2, y = area.y + below_edge * scale;
  // The box reaches four scaled pixels past the text at either side and one above it.
  fill_target_rect(runtime, {x - margin * scale, y - scale, x + width + margin * scale, y + height}, game_colour(0));
  draw_target_text(runtime, text, x, y);
}

}  // namespace zq::app
