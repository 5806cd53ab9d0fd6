// HUD presentation: the column and the bars of a match in high resolution, where the player has it and no menu or
// dialog is open. What is painted on the game's own picture of them is noted, and drawn again at the window's size.
#pragma once

#include "app/match/hud/high-resolution/unit-thumbnails.h"
#include "present/surface.h"
#include "ui/hud/side-layout.h"
#include "ui/presentation/hud/presentation-hud.h"

namespace zq::app {

class Runtime;
struct HudPage;

struct HudPresentationState {
  std::unique_ptr<ui::frontend_renderer::PresentationHud> hud;
  bool unavailable = false;
  bool collecting = false;  // for the frame that is being drawn

  std::vector<ui::frontend_renderer::HudPaint> paints;
  std::size_t text_bytes = 0;
  std::vector<ui::frontend_renderer::SourceRect> pictures;
  present::world_renderer::Surface kept;  // the game's own picture without what is written on units
  UnitThumbnails thumbnails;
  // The game's own column and bars at the window's size, with their texts in outline fonts written anew.
  bool captures_text = false;
  std::vector<ui::frontend_renderer::HudRegion> enlarged;
  std::span<const ui::frontend_renderer::HudRegion> regions;  // of the last frame; none: the game's own is shown
};

ui::frontend_renderer::PresentationHud* match_hud_painter(Runtime&);  // null while the game's own look is shown

// In this order, once a frame. The notes do nothing while none are wanted.
void begin_match_hud_presentation(Runtime&);
void record_match_hud_fill(HudPresentationState*, const ui::hud::HudRect& rect, Rgb colour);
// True when it need not be written on the game's own picture, too.
bool record_match_hud_text(HudPresentationState*, std::string_view text, const formats::fnt::Font& font, i32 x, i32 y,
                           Rgb colour, const ui::hud::HudRect& clip = {});
void record_match_hud_picture(HudPresentationState*, const ui::hud::HudRect& rect);
void record_match_talk_console(HudPresentationState*, const ui::hud::HudRect& rect);  // a plain box stands for its art
// In place of a player's logo beside a message, on the paint target. False while the game's own look is shown.
bool record_match_sender_mark(Runtime&, u32 player, const ui::hud::HudRect& rect);
void keep_match_hud_presentation_pictures(Runtime&);
void draw_match_hud_presentation(Runtime&, std::vector<ui::frontend_renderer::ButtonPresentation> buttons);

std::span<const ui::frontend_renderer::HudRegion> match_hud_regions(const Runtime&);

// Of a button in the column, in the player's language, as UTF-8. `shown_stage`: of its picture, else that of its state.
std::string match_button_words(const HudPage&, std::size_t gadget, std::optional<u64> shown_stage = {});

}  // namespace zq::app
