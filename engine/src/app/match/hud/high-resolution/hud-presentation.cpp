/*
 * Shows the match HUD at the canvas's resolution in one of two ways, chosen at the start of each
 * frame. When the presentation's painter and the page fit, fills, texts and picture places are
 * recorded while the HUD is drawn, and the painter makes regions of them at the end. Otherwise,
 * with modern typography, the texts are recorded, removed from a copy of the small picture and
 * composed again over its enlarged strips. The order is begin, record, keep the picture, draw; the
 * regions then stay readable until the next begin. Without regions the game's own picture is what
 * remains.
 */
#include "app/match/hud/high-resolution/hud-presentation.h"

#include <algorithm>
#include <cstdio>

#include "app/core/clocks/loading-phase.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/modern-fonts.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/hud/hud-strips.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/hud/side-column/order-panel-host.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/setup/seats/side-table.h"
#include "app/match/view/radar.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/text/game-text.h"
#include "app/screens/text/interface-texts.h"
#include "base/ascii.h"
#include "present/text/game-text.h"
#include "sim/match-runtime/match.h"
#include "ui/controls/keyboard-profile.h"
#include "ui/dialogs/dialog-stack.h"
#include "ui/frontend-renderer/picture-drawing.h"
#include "ui/frontend-renderer/text/game-text-drawing.h"
#include "ui/presentation/player-marks.h"

namespace zq::app {
namespace {

namespace renderer = ui::frontend_renderer;
using renderer::ButtonPresentation;
using renderer::HudPaint;

// The limits for one frame: paints, bytes of all texts together, bytes of a single text, and
// picture places.
constexpr std::size_t most_paints = 512, most_text_bytes = 65'536, most_text = 4096, most_pictures = 200;

bool canvas_fits(const ui::display_layout::MatchLayout& layout) {
  constexpr i32 longest = 4096;
  // A layout that is already placed is refused whatever its size; otherwise both sides must lie
  // within the limits, 640 by 480 and 4096 by 4096 included.
  return !layout.placed && layout.canvas_width >= 640 && layout.canvas_width <= longest &&
         layout.canvas_height >= 480 && layout.canvas_height <= longest;
}

bool page_fits(const HudPage& page) {
  return !page.file.empty() && page.kind == SidePage::column &&
         renderer::presentation_hud_applicable(page.resources.layout);
}

// The gate of the recording functions: null before a frame is begun, after it is drawn, and once
// it has run over a limit.
HudPresentationState* collecting(HudPresentationState* state) { return state && state->collecting ? state : nullptr; }

// Too much for one frame shows as the game would draw it.
void add(HudPresentationState& state, HudPaint paint) {
  // Counted before the test, so the text that runs over the total is itself refused.
  state.text_bytes += paint.text.size();
  if (state.paints.size() >= most_paints || state.text_bytes > most_text_bytes || paint.text.size() > most_text) {
    // Stops the whole frame, not just this paint: the draw at the end then returns early, and a
    // HUD with parts missing is not shown.
    state.collecting = false;
  } else {
    state.paints.push_back(std::move(paint));
  }
}

// --- Buttons ---

struct CommandCaption {
  std::string_view command;
  std::string_view stages[4], usual;
};
// The stage is the index into the captions, and an empty one falls back to the usual caption.
// FIREORD at stage 2 gives "Fire at will"; ONOFF at stage 3 has none and gives "Power".
constexpr CommandCaption command_captions[] = {
    {"DEFEND", {}, "Guard"},
    {"FIREORD", {"Hold fire", "Return fire", "Fire at will", "Fire: mixed"}, "Fire control"},
    {"MOVEORD", {"Hold position", "Maneuver", "Roam", "Move: mixed"}, "Move control"},
    {"ONOFF", {"Offline", "Online", "Power: mixed"}, "Power"},
    {"CLOAK", {"Visible", "Cloaked", "Cloak: mixed"}, "Cloak"},
    {"BLAST", {}, "D-gun"},
    {"SELFD", {}, "Self-destruct"},
    {"DESTRUCT", {}, "Self-destruct"}};

// Of buttons that the game's own column tells by their pictures.
std::string command_caption(std::string_view gadget, u64 stage) {
  const std::string_view action = match_hud_action(gadget);
  for (const CommandCaption& caption : command_captions) {
    if (caption.command != action) continue;
    // The bound is tested first, as a stage of 4 or more would read past the array.
    const bool staged = stage < std::size(caption.stages) && !caption.stages[stage].empty();
    return std::string{staged ? caption.stages[stage] : caption.usual};
  }
  // A command that is not in the table is captioned with its own action name.
  return std::string{action};
}

// Finds each button's gadget by name, whatever the case of its letters. Buttons without a gadget,
// or whose gadget has no button fields, keep the text they came with.
void caption_buttons(Runtime& runtime, std::vector<ButtonPresentation>& buttons) {
  const HudPage& page = hud_page(runtime);
  for (ButtonPresentation& button : buttons) {
    const auto& layout = page.resources.layout;
    const auto gadget = std::ranges::find_if(
        layout, [&](const auto& other) { return base::same_letters(other.common.name, button.gadget); });
    const auto* fields = gadget == layout.end() ? nullptr : std::get_if<ui::gui_layout::ButtonFields>(&gadget->fields);
    if (!fields) continue;
    // The index in the layout also picks the gadget's state in the page, so both must keep the
    // same order.
    button.text = match_button_words(page, static_cast<std::size_t>(gadget - layout.begin()), button.stage);
    // A quick key that the button already carries wins over the one from the layout.
    if (!button.quick_key)
      button.quick_key = static_cast<u8>(kry::controls::moved_letter(static_cast<char>(fields->quickkey)));
  }
}

// --- Pictures and names ---

std::vector<renderer::HudPictureOverride> unit_pictures(Runtime& runtime, HudPresentationState& state) {
  // Built anew for each draw, since the entries point at views that the thumbnails hold. A gadget
  // without a thumbnail gets no entry and so no override.
  std::vector<renderer::HudPictureOverride> pictures;
  state.thumbnails.next_frame();
  for (const auto& gadget : hud_page(runtime).resources.layout) {
    if (!gadget.common.active || !renderer::shows_unit_picture(gadget)) continue;
    const UnitThumbnail* thumbnail = state.thumbnails.find(runtime.options.visuals_dir, gadget.common.name);
    if (thumbnail) pictures.push_back({gadget.common.name, &thumbnail->view, thumbnail->serial});
  }
  return pictures;
}

// The menu and its question leave them as they are.
bool shows_player_marks(Runtime& runtime) {
  if (ingame_menu_column_parent_shown(runtime) || match_question_open(runtime)) return match_hud_painter(runtime);
  // Regions can't be there without a presentation state, so testing them first keeps the pointer
  // after it from being null.
  return !match_hud_regions(runtime).empty() && !runtime.hud_presentation.get()->captures_text;
}

renderer::SourceRect as_source(const ui::display_layout::Rect& rect) {
  return {rect.x, rect.y, rect.width, rect.height};
}

// Makes one enlarged surface for each drawn strip. The copy without texts is what gets stretched,
// while the untouched picture goes to the composing step beside it.
void enlarge_with_texts(Runtime& runtime, HudPresentationState& state) {
  InterfaceTexts& texts = runtime.interface_texts.make();
  // Recording ends before the early return, so it stops even when no text was caught.
  texts.recording = false;
  if (texts.paints.empty()) return;
  const renderer::Surface& picture = match_pictures(runtime).hud;
  state.kept = picture;
  remove_interface_text(texts, state.kept);
  const HudStrips strips = match_hud_strips(runtime);
  // Sized by the same test that the loop below uses to skip strips; if the two differed, the
  // iterator would run past the end or leave stale regions behind.
  state.enlarged.resize(static_cast<std::size_t>(std::ranges::count_if(strips, &HudStrip::drawn)));
  auto region = state.enlarged.begin();
  for (const HudStrip& strip : strips) {
    if (!strip.drawn()) continue;
    // The surface holds this strip alone, so drawing starts at 0, 0; where the strip lies on the
    // canvas is kept in the target.
    const ui::display_layout::Rect whole{0, 0, strip.canvas.width, strip.canvas.height};
    region->target = as_source(strip.canvas);
    renderer::Surface& large = region++->surface;
    large.width = static_cast<u32>(whole.width), large.height = static_cast<u32>(whole.height);
    // Three bytes for a pixel: a strip of 128 by 480 takes 184,320.
    large.pixels.resize(std::size_t{large.width} * large.height * 3);
    renderer::stretch(large, whole, state.kept, strip.source);
    compose_interface_text_region(texts, large, picture, as_source(strip.source), as_source(whole));
  }
  // A view of the vector and not a copy, so the vector must not be resized while the regions are
  // in use.
  state.regions = state.enlarged;
}

}  // namespace

// Gives the translated and decoded words of a button, or nothing for a gadget that isn't one. Text
// from the layout comes before the table of commands.
std::string match_button_words(const HudPage& page, std::size_t gadget, std::optional<u64> shown_stage) {
  const auto& button = page.resources.layout[gadget];
  const auto* fields = std::get_if<ui::gui_layout::ButtonFields>(&button.fields);
  if (!fields) return {};
  // A negative status counts as stage 0, because the cast would turn -1 into a huge stage.
  const u64 stage = static_cast<u64>(std::max<i16>(page.states[gadget].status, 0));
  const std::string text = fields->text.empty()
                               ? command_caption(button.common.name, stage)
                               : std::string{renderer::staged_caption(fields->text, shown_stage.value_or(stage))};
  return present::decode_game_text(present::interface_caption(translate_ui(text)), present::game_text_settings().utf8);
}

void begin_match_hud_presentation(Runtime& runtime) {
  if (HudPresentationState* state = runtime.hud_presentation.get()) {
    state->paints.clear();
    state->pictures.clear();
    state->text_bytes = 0;
    // Dropped at once, so that a frame which ends up drawing nothing does not show the regions of
    // the one before.
    state->regions = {};
    state->collecting = state->captures_text = state->unavailable = false;
  }
  const bool covered = match_menu_shown(runtime) || ui::frontend_dialogs::dialog_top();  // then it is the game's own
  // The order matters: a covered HUD doesn't open the painter from here, and the page is looked at
  // only when there is a painter.
  if (!covered && match_hud_painter(runtime) && page_fits(hud_page(runtime))) {
    runtime.hud_presentation.make().collecting = true;
  } else if (modern_interface_typography(runtime) && canvas_fits(runtime.layout)) {
    // The two ways exclude each other: here collecting stays off, so the recording functions below
    // ignore their calls.
    runtime.hud_presentation.make().captures_text = true;
    record_interface_texts(runtime);
  }
}

// Opens the painter at the first need and keeps it. Null when the screens or the canvas don't
// allow it, or when opening failed.
renderer::PresentationHud* match_hud_painter(Runtime& runtime) {
  const PresentationScreens* screens = runtime.presentations.get();
  if (!screens || !screens->menu || !shows_presentations(runtime) || !canvas_fits(runtime.layout)) return nullptr;
  HudPresentationState& state = runtime.hud_presentation.make();
  if (!state.hud && !state.unavailable) {
    std::string problem;
    const LoadingPhase phase{"presentation.hud.open"};
    state.hud = renderer::PresentationHud::open(problem);
    state.unavailable = !state.hud;
    if (state.unavailable) std::fprintf(stderr, "match presentation unavailable: %s\n", problem.c_str());
  }
  return state.hud.get();
}

// Fills without an area are ignored, and so is the ground of the column, but only when all four
// numbers match; a fill of 128 by 351 at the same place is recorded.
void record_match_hud_fill(HudPresentationState* hud_presentation, const ui::hud::HudRect& rect, Rgb colour) {
  constexpr ui::hud::HudRect column_ground{0, 128, 128, 352};  // has a ground of its own here
  HudPresentationState* state = collecting(hud_presentation);
  if (!state || rect.w <= 0 || rect.h <= 0 || rect == column_ground) return;
  add(*state, {.kind = HudPaint::Kind::fill,
               .rect = {rect.x, rect.y, rect.w, rect.h},
               .colour = {colour.red, colour.green, colour.blue},
               .text = {}});
}

// True when the text was taken over for the presentation, false when it was not and the caller
// still has it to draw.
bool record_match_hud_text(HudPresentationState* hud_presentation, std::string_view text,
                           const formats::fnt::Font& font, i32 x, i32 y, Rgb colour, const ui::hud::HudRect& clip) {
  HudPresentationState* state = collecting(hud_presentation);
  if (!state || text.empty()) return false;
  const present::GameTextSettings settings = present::game_text_settings();
  // The player's size setting can shrink the text but not enlarge it: 80 percent stays 80, while
  // 150 counts as 100.
  const i32 size = present::face_pixel_size(face_base_size(renderer::fnt_font_face(font)), 1,
                                            std::min(settings.style.size_percent, 100));
  add(*state, {.kind = HudPaint::Kind::text,
               .rect = {clip.x, clip.y, clip.w, clip.h},
               .colour = {colour.red, colour.green, colour.blue},
               .text = present::decode_game_text(text, settings.utf8),
               .x = x,
               .baseline = y + renderer::fnt_font_baseline(font),
               .size = size});
  // Not simply true: this very text may have run over a limit and ended the collecting.
  return state->collecting;
}

void record_match_hud_picture(HudPresentationState* hud_presentation, const ui::hud::HudRect& rect) {
  HudPresentationState* state = collecting(hud_presentation);
  // Places beyond the limit are left out, but the frame goes on, unlike with paints.
  if (!state || rect.w <= 0 || rect.h <= 0 || state->pictures.size() >= most_pictures) return;
  state->pictures.push_back({rect.x, rect.y, rect.w, rect.h});
}

void record_match_talk_console(HudPresentationState* state, const ui::hud::HudRect& rect) {
  constexpr Rgb face{15, 24, 31}, edge{72, 85, 91};
  record_match_hud_fill(state, rect, face);
  // The edges are recorded after the ground, as rows of one pixel at the top and the bottom: y 100
  // with height 20 gives rows 100 and 119.
  for (const i32 row : {rect.y, rect.y + rect.h - 1}) record_match_hud_fill(state, {rect.x, row, rect.w, 1}, edge);
}

// Needs a running match. The mark is painted at once onto the target and not recorded; false means
// that nothing was painted.
bool record_match_sender_mark(Runtime& runtime, u32 player, const ui::hud::HudRect& rect) {
  constexpr i32 largest_mark = 256;
  const World& world = runtime.match->world;
  // Setup numbers count from 1, so number 3 reads setups[2]. An unknown player gets 0, which is
  // refused below.
  const u32 setup = player < player_count ? world.players[player].setup_index : 0u;
  if (!shows_player_marks(runtime)) return false;
  if (setup < 1 || setup > std::size(world.setups)) return false;
  if (rect.w < 1 || rect.h < 1 || rect.w > largest_mark || rect.h > largest_mark) return false;
  renderer::draw_player_mark(paint_target(runtime), {rect.x, rect.y, rect.w, rect.h}, world.setups[setup - 1].colour);
  return true;
}

// Copies the HUD's picture for the painter, so it has to run after the drawing that the copy is to
// show and before the presentation is drawn.
void keep_match_hud_presentation_pictures(Runtime& runtime) {
  if (HudPresentationState* state = collecting(runtime.hud_presentation.get()))
    state->kept = match_pictures(runtime).hud;
}

// Ends the frame in the way that its beginning chose. If neither way is on, nothing is drawn and
// the regions stay empty.
void draw_match_hud_presentation(Runtime& runtime, std::vector<ButtonPresentation> buttons) {
  if (HudPresentationState* state = runtime.hud_presentation.get(); state && state->captures_text) {
    return enlarge_with_texts(runtime, *state);
  }
  if (!collecting(runtime.hud_presentation.get())) return;
  const HudPage& page = hud_page(runtime);
  if (const RadarState* radar = runtime.radar.get())
    record_match_hud_picture(runtime.hud_presentation.get(), radar->place);
  caption_buttons(runtime, buttons);
  HudPresentationState* state = collecting(runtime.hud_presentation.get());
  if (!state) return;
  std::vector<renderer::HudPart> parts;
  for (const HudStrip& strip : match_hud_strips(runtime)) {
    parts.push_back({as_source(strip.source), as_source(strip.canvas)});
  }
  const auto overrides = unit_pictures(runtime, *state);
  // The painter is there whenever collecting is on, because the beginning of the frame asks for it
  // before it turns collecting on.
  state->regions = state->hud->draw({.screen = page.resources,
                                     .buttons = buttons,
                                     .picture = state->kept,
                                     .parts = parts,
                                     .paints = state->paints,
                                     .copies = state->pictures,
                                     .overrides = overrides});
  // Whatever is recorded after this is ignored until the next frame begins.
  state->collecting = false;
}

// Empty when no state was made yet, and also for a frame that was given up.
std::span<const renderer::HudRegion> match_hud_regions(const Runtime& runtime) {
  const HudPresentationState* state = runtime.hud_presentation.get();
  return state ? state->regions : std::span<const renderer::HudRegion>{};
}

}  // namespace zq::app
