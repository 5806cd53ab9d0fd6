/*
 * Shows the chat line being typed, in one of two places. The talk panel's text field is used when
 * the layout, the controls and the height of the letters allow it; otherwise the line rises to a
 * strip along the lower edge of the battlefield. field_in_use makes that choice for both drawing
 * functions and for the height and area queries, so they agree on where the line is. Both drawers
 * shorten the text from its beginning until the end and the cursor fit.
 */
#include "app/match/hud/talk-panel.h"

#include <algorithm>
#include <cstdio>
#include <exception>

#include "app/controls/touch/touch-state.h"
#include "app/core/painting/sprite-files.h"
#include "app/core/runtime/runtime.h"
#include "app/match/console/chat-line.h"
#include "app/match/hud/high-resolution/hud-presentation.h"
#include "app/match/hud/overlay-area.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/screens/text/game-text.h"
#include "assets/store/asset-store.h"
#include "data/data-layout.h"
#include "formats/decoded.h"
#include "present/text/game-text.h"
#include "present/text/modern-text.h"
#include "ui/display-layout/layout-mapping.h"
#include "ui/frontend-renderer/picture-drawing.h"
#include "ui/frontend-renderer/text/game-text-drawing.h"
#include "ui/gadgets/gadget-kinds.h"
#include "ui/gadgets/texts/game-translation.h"

namespace zq::app {
namespace {

using ui::frontend_renderer::ScaledText;
using ui::gui_layout::Gadget;
using ui::hud::HudRect;

namespace kinds = ui::gui_layout::kinds;
constexpr i32 frame_rows = 480, margin = 2;  // around the letters

const TalkPanel& ensure_talk_panel(Runtime& runtime) {
  std::optional<TalkPanel>& talk = hud_look(runtime).talk;
  if (talk) return *talk;
  // Filled before reading, so a failure leaves an empty panel that counts as read; it isn't tried
  // and reported again on each call.
  talk.emplace();
  try {
    const std::string path = data::defs::gui_path("talk.gui");
    talk->layout = ui::decoded::require(
        ui::gui_layout::parse(runtime.assets.read(path).bytes, ui::gui_layout::game_translation_lookup()), path);
    append_gaf_file(runtime, talk->sprites, "anims/talk.gaf");
  } catch (const std::exception& error) {
    std::fprintf(stderr, "TALK.GUI unavailable: %s\n", error.what());
  }
  return *talk;
}

// A panel that begins above the picture is counted from its lower edge.
HudRect place_of(const TalkPanel& talk, const Gadget& gadget) {
  // Needs a layout that isn't empty, as entry 0 is the panel itself. A panel at row -32 lands at
  // 480 - 32 = 448, and a gadget 5 rows into it at 453.
  const auto &panel = talk.layout.front().common, &own = gadget.common;
  return {panel.xpos + own.xpos, panel.ypos + (panel.ypos < 0 ? frame_rows : 0) + own.ypos, own.width, own.height};
}

std::optional<HudRect> chat_text_box(Runtime& runtime) {
  const TalkPanel& talk = ensure_talk_panel(runtime);
  // Starts behind the panel's own entry. With an empty layout the loop doesn't run, and the caller
  // uses the battlefield instead.
  for (std::size_t i = 1; i < talk.layout.size(); ++i) {
    if (talk.layout[i].common.id == kinds::text_box) return place_of(talk, talk.layout[i]);
  }
  return {};
}

// Outline fonts have the size that the player has chosen.
ScaledText line_of(Runtime& runtime, std::string_view text, i32 scale) {
  return {.font = *match_label_font(runtime),
          .text = text,
          .scale = scale,
          .ink = hud_rgb(runtime, hud_colour::label),
          .most_percent = present::game_text_size()};
}

// Nothing unless all of the line is in outline fonts.
std::optional<std::string> modern_tail(Runtime& runtime, const std::string& line, i32 scale, i32 width) {
  namespace renderer = ui::frontend_renderer;
  const formats::fnt::Font& font = *match_label_font(runtime);
  const auto runs = renderer::split_game_text(line, renderer::fnt_font_characters(font), true);
  if (runs.size() != 1 || !runs.front().modern) return {};
  const present::TextRun& run = runs.front();
  // The letters' border takes room at both ends, hence twice its width is left out of what the
  // tail may fill.
  const std::size_t start = present::modern_text_tail(run.text, renderer::fnt_font_face(font), scale, run.size_percent,
                                                      width - 2 * present::text_border(scale, run.size_percent));
  return present::encode_game_text(run.text.substr(start), present::game_text_settings().utf8);
}

// What is typed stays in sight: the beginning of a long line goes.
std::string visible_tail(Runtime& runtime, i32 scale, i32 width) {
  const ChatState& chat = runtime.chat.make();
  // Text still being composed by an input method is measured and shown behind what is already
  // entered.
  std::string typed = chat.text + chat.composition;
  if (auto tail = modern_tail(runtime, typed_game_text(runtime, typed) + "_", scale, width)) return *tail;
  for (;;) {
    // Converted and measured anew on each round, as the number of letters dropped is only a lower
    // estimate.
    std::string shown = typed_game_text(runtime, typed) + "_";
    const i32 over = ui::frontend_renderer::scaled_text_width(line_of(runtime, shown, scale)) - width;
    // The second test ends the loop when nothing is left to drop, even if the cursor alone is too
    // wide.
    if (over <= 0 || typed.empty()) return shown;
    // No letter is as wide as this, so none goes that would have fitted.
    const i32 widest_letter = 64 * scale;
    // Drops several letters at once to save rounds: 130 columns too many at scale 1 give 130 / 64
    // + 1 = 3 letters.
    for (i32 letters = over / widest_letter + 1; letters > 0 && !typed.empty(); --letters) {
      const auto sequence = present::utf8_sequence(typed);
      // Whole UTF-8 sequences go, so no letter is split; for a malformed one a single byte goes,
      // which keeps the loop moving.
      typed.erase(0, sequence ? sequence->length : 1);
    }
  }
}

i32 line_height(Runtime& runtime) {
  const i32 own = formats::fnt::line_height(*match_label_font(runtime));
  // Adding 50 rounds to the nearest row: 15 rows at 130 percent give 2000 / 100 = 20.
  return present::game_text_settings().style.modern ? (own * present::game_text_size() + 50) / 100 : own;
}

// Below the row at which a text is drawn.
i32 baseline_of(Runtime& runtime) {
  const i32 own = ui::frontend_renderer::fnt_font_baseline(*match_label_font(runtime));
  // Unlike the line's height, the baseline doesn't shrink for sizes below 100 percent.
  const i32 percent = present::game_text_settings().style.modern ? std::max(present::game_text_size(), 100) : 100;
  return (own * percent + 50) / 100;
}

// The panel's field, if the line is to be shown there.
std::optional<HudRect> field_in_use(Runtime& runtime) {
  // The field is passed over in a placed layout and with touch controls. Otherwise letters may
  // exceed it by the margin above and below: a field of 12 rows takes lines of up to 16.
  const auto field = runtime.layout.placed || touch_controls_active(runtime) ? std::nullopt : chat_text_box(runtime);
  return field && line_height(runtime) <= field->h + 2 * margin ? field : std::nullopt;
}

bool line_shown(Runtime& runtime) { return chat_open(runtime) && match_label_font(runtime); }

void draw_panel_art(Runtime& runtime, const TalkPanel& talk) {
  // Skips the panel's entry, which is there because draw_chat_entry has already found a field in
  // the layout.
  for (const Gadget& gadget : std::span{talk.layout}.subspan(1)) {
    const auto* frame = formats::gaf::frame_at(gaf_sequence(talk.sprites, gadget.common.name), 0);
    if (gadget.common.id == kinds::text_box || !frame) continue;
    const auto picture = formats::gaf::render_normal(*frame);
    if (!picture) continue;
    const HudRect at = place_of(talk, gadget);
    ui::frontend_renderer::blit(paint_target(runtime), *picture.value, at.x, at.y, hud_look(runtime).palette);
    if (gadget.common.name == "CONSOLE")
      record_match_talk_console(runtime.hud_presentation.get(), {at.x, at.y, frame->width, frame->height});
  }
}

}  // namespace

void draw_chat_entry(Runtime& runtime) {
  const auto field = line_shown(runtime) ? field_in_use(runtime) : std::nullopt;
  if (!field) return;
  draw_panel_art(runtime, ensure_talk_panel(runtime));
  const std::string text = visible_tail(runtime, 1, field->w - 2 * margin);
  const ScaledText line = line_of(runtime, text, 1);
  const i32 x = field->x + margin, y = field->y + (field->h - line_height(runtime)) / 2;
  // Grown by the same margin that field_in_use allows, so letters that just passed its test aren't
  // cut off.
  const HudRect box{field->x, field->y - margin, field->w, field->h + 2 * margin};
  // The text is drawn here only if the presentation doesn't take it over; doing both would show it
  // twice.
  if (!record_match_hud_text(runtime.hud_presentation.get(), text, line.font, x, y, *line.ink, box))
    draw_target_text(runtime, line, x, y);
}

i32 risen_chat_line_height(Runtime& runtime) {
  if (!line_shown(runtime) || field_in_use(runtime)) return 0;
  // Capped at the overlay's height, so the strip can't begin above the area it belongs to.
  return std::min((line_height(runtime) + 2 * margin) * battlefield_text_scale(runtime.layout),
                  overlay_area(runtime).height);
}

void draw_risen_chat_line(Runtime& runtime) {
  const i32 height = risen_chat_line_height(runtime);
  if (height <= 0) return;
  const auto area = overlay_area_on_picture(runtime);
  const i32 scale = battlefield_text_scale(runtime.layout), top = area.y + area.height - height;
  // The right and lower edges are inclusive, hence the - 1.
  fill_target_rect(runtime, {area.x, top, area.x + area.width - 1, top + height - 1}, game_colour(0));
  const std::string text = visible_tail(runtime, scale, area.width - 2 * margin * scale);
  // The baseline lies seven tenths down: a strip of 20 rows has it 14 rows below its top.
  const i32 baseline = top + height * 7 / 10;  // so that capitals and tails stand in the middle
  draw_target_text(runtime, line_of(runtime, text, scale), area.x + margin * scale,
                   baseline - baseline_of(runtime) * scale);
}

ui::display_layout::Rect chat_text_area(Runtime& runtime) {
  if (const auto field = line_shown(runtime) ? field_in_use(runtime) : std::nullopt)
    return source_rect_to_canvas(runtime.layout, field->x, field->y, field->w, field->h);
  const auto area = overlay_area(runtime);
  // At least one row, so that the area isn't empty even while no line is open.
  const i32 height = std::max(risen_chat_line_height(runtime), 1);
  return {area.x, area.y + area.height - height, area.width, height};
}

}  // namespace zq::app
