/*
 * Paints a mission's briefing over its picture and keeps the result until something in it changes.
 * The layout has to be placed first, because the buttons are drawn where their gadgets stand,
 * while the page and the environment panel take their side from the picture itself. Opening loads
 * the picture and the fonts. Each draw then builds a key from the view and paints again, from the
 * plate up to the buttons, only when the key or the output's size differs. Positions are written
 * in layout units and scaled to the output by the painter.
 */
#include "ui/campaign/presentation-briefing.h"

#include <algorithm>

#include "base/ascii.h"
#include "data/campaigns/campaign.h"
#include "present/text/game-text.h"
#include "ui/gadgets/gadget-kinds.h"
#include "ui/presentation/panels/layout-slots.h"
#include "ui/presentation/panels/presentation-menu.h"
#include "ui/presentation/presentation-buttons.h"

namespace zq::ui::campaign {
namespace {

namespace kinds = gui_layout::kinds;
namespace style = frontend_renderer::presentation_style;
using base::same_letters;
using namespace frontend_renderer;
using data::campaign::CampaignFile;

// text_left has to equal the x of the first two slots below, since the move to the right is worked
// out as the difference from it. The size in letters serves both measuring and drawing, so that
// lines broken by the one fit in the other.
constexpr i32 text_left = 28, text_right = 266, first_line = 145 + 8, line_step = 16, letters = 11;

// --- Where everything stands ---

constexpr u32 button_kind = kind_bit(kinds::button), text = kind_bit(kinds::label) | kind_bit(kinds::hot_surface);
// The second names are those of a briefing that is read again in its match.
constexpr LayoutSlot briefing_slots[] = {{"TextRegion", nullptr, text, {28, 145, 344, 224}},
                                         {"MOREBAR", nullptr, text, {28, 386, 344, 18}},
                                         {"PrevMenu", "BACK", button_kind, {24, 432, 120, 32}},
                                         {"SHUTUP", nullptr, button_kind, {156, 432, 156, 32}},
                                         {"Start", "OK", button_kind, {416, 432, 200, 32}},
                                         {"PANORAMA", nullptr, text, {}, false},
                                         {"PLANET", nullptr, text, {}, false},
                                         {"SOLARSYSTEM", nullptr, text, {}, false}};
// Gives a gadget's index in the table at compile time, so the constants below follow when rows are
// moved.
consteval std::size_t slot_of(std::string_view gadget) {
  return static_cast<std::size_t>(std::ranges::find(briefing_slots, gadget, &LayoutSlot::name) - briefing_slots);
}
// The order of the table matters: the slots up to more_bar move with the text, and those from art
// on are never drawn as buttons.
constexpr std::size_t text_region = slot_of("TextRegion"), more_bar = slot_of("MOREBAR"), back = slot_of("PrevMenu"),
                      start = slot_of("Start"), art = slot_of("PANORAMA");

// The accent refers to a static colour in places_on, so it outlives the call.
struct Places {
  i32 text, environment;
  const Colour& accent;
};

// Page and environment panel take opposite sides. With the text at 28 the page covers 24 to 378
// and the panel 404 to 616; with the text at 266 the page covers 262 to 616 and the panel 24 to
// 236.
Places places_on(PresentationAsset picture) {
  static constexpr Colour arm{170, 213, 181}, core{228, 184, 122};
  const Colour& accent = is_core_picture(picture) ? core : arm;
  if (text_on_the_right(picture)) return {text_right, 24, accent};
  return {text_left, 404, accent};
}

// --- Words ---

std::string two_digits(i32 number) { return (number < 10 ? "0" : "") + std::to_string(number); }

// Without the number that some titles begin with.
std::string title_of(const CampaignFile& mission) {
  std::string_view title = mission.localized_name.empty() ? mission.mission_name : mission.localized_name;
  // Indexes count from 0 and titles from 1: for index 2 the prefix is "3:", and "3: Landing"
  // becomes "Landing".
  const std::string number = std::to_string(mission.mission_index + 1) + ":";
  if (title.starts_with(number)) {
    title.remove_prefix(number.size());
    // When only spaces or nothing follow the number, the search gives npos; the minimum keeps the
    // cut within the title, which is then empty.
    title.remove_prefix(std::min(title.find_first_not_of(' '), title.size()));
  }
  return presentation_words(present::sentence_case_caption(title));
}

// Holds references to the surface, the fonts and the view, so it lives only within one draw.
struct BriefingPainter {
  Surface& surface;
  FontStack& fonts;
  const PresentationBriefingView& view;
  const Places places;
  const OutputSize output;

  SourceRect place(const SourceRect& rect) const { return presentation_rectangle(rect, output); }
  i32 size(i32 length) const { return presentation_pixel_size(length, output); }
  void panel(const SourceRect& rect, u32 alpha) const {
    draw_presentation_surface(surface, place(rect), alpha, output);
  }
  // Takes the position and the type size in layout units and scales both. Only the corner of the
  // pen's rectangle is used.
  void write(std::string_view text, i32 x, i32 baseline, i32 type, const Colour& colour, Weight weight) const {
    const SourceRect pen = place({x, baseline, 0, 0});
    draw_presentation_line(surface, fonts, {text, pen.x, pen.y, size(type), colour, weight, {}});
  }
};

// Shades row by row, so that title and buttons stay legible on a bright picture. The top starts at
// the limit of 224 and fades to nothing at 26% of the height; the bottom begins at 79%. At 10% the
// alpha is 0.16 * 880, cut to 140; at 50% both terms are 0.
void darken_edges(const BriefingPainter& painter) {
  const i32 width = static_cast<i32>(painter.surface.width), height = static_cast<i32>(painter.surface.height);
  for (i32 y = 0; y < height; ++y) {
    const f64 at = f64{1.0 * y} / height;
    const f64 alpha = std::max(std::clamp((0.26 - at) * 880, 0.0, 224.0), std::clamp((at - 0.79) * 870, 0.0, 183.0));
    blend_source_rect(painter.surface, as_it_is, {0, y, width, 1}, style::shade, static_cast<u32>(alpha));
  }
}

void draw_title(const BriefingPainter& painter) {
  const CampaignFile& mission = painter.view.mission;
  painter.write(presentation_translation("Mission") + " " + two_digits(mission.mission_index + 1) + " / " +
                    presentation_translation(present::sentence_case_caption(mission.planet)),
                24, 30, 9, painter.places.accent, Weight::bold);
  const std::string title = title_of(mission);
  const SourceRect clip = painter.place({24, 40, 592, 45}), pen = painter.place({24, 71, 0, 0});
  // The title shrinks by one output pixel at a time from 26 layout units down to 12. One that is
  // still too wide then is left to the clip.
  const i32 least = painter.size(12);
  i32 size = painter.size(26);
  // A measured width of 0 counts as too wide as well, so such a title ends at the least size.
  const auto too_wide = [&] {
    const i32 width = measure_presentation_line(painter.fonts, title, size, Weight::bold);
    return width == 0 || width > clip.width;
  };
  while (size > least && too_wide()) --size;
  draw_presentation_heading(painter.surface, painter.fonts,
                            {title, pen.x, pen.y, size, style::ink, Weight::bold, clip});
}

// While the blink is lit all spans share one colour, whatever their own is; in the other phase
// each gets its own back.
Colour colour_of(SpanColour colour, bool blinks) {
  constexpr Colour green{155, 218, 176}, yellow{240, 203, 125}, other{241, 149, 139}, plain{235, 233, 222},
      blink{244, 239, 205};
  if (blinks) return blink;
  return colour == SpanColour::green    ? green
         : colour == SpanColour::yellow ? yellow
         : colour == SpanColour::other  ? other
                                        : plain;
}

void draw_page(const BriefingPainter& painter) {
  constexpr Colour body{228, 234, 233};
  const i32 x = painter.places.text;
  painter.panel({x - 4, 108, 354, 306}, 232);  // with its heading, and what turns its pages
  painter.write("Mission intelligence", x + 5, 130, 8, style::ink_field, Weight::bold);
  // With 14 lines to a page the baselines run from 153 to 361, within the clip from 140 to 376
  // below.
  i32 baseline = first_line;
  for (const BriefingLine& line : painter.view.pager.shown()) {
    const std::string text = briefing_display_row(line.text), row = presentation_words(text);
    // Spans count bytes of the text before presentation_words, which may change its length.
    // Converting just the part before a byte tells where that byte lands in the row: if 5 bytes
    // become 7, a span that started at 5 starts at 7.
    const auto place = [&](std::size_t byte) { return presentation_words(text.substr(0, byte)).size(); };
    std::vector<PresentationTextSpan> spans;
    for (const BriefingSpan& span : line.spans) {
      const std::size_t start = place(span.start), end = place(span.start + span.length);
      spans.push_back({start, end - start, colour_of(span.colour, painter.view.blinks)});
    }
    const SourceRect pen = painter.place({x + 5, baseline, 0, 0});
    draw_presentation_coloured_line(
        painter.surface, painter.fonts,
        {row, pen.x, pen.y, painter.size(letters), body, Weight::regular, painter.place({x, 140, 344, 236})}, spans);
    baseline += line_step;
  }
}

void draw_environment(const BriefingPainter& painter) {
  const CampaignFile& mission = painter.view.mission;
  const i32 x = painter.places.environment;
  painter.panel({x, 314, 212, 100}, 214);
  painter.write("Environment", x + 12, 336, 8, style::ink_field, Weight::bold);
  painter.write(present::sentence_case_caption(mission.planet), x + 12, 357, 11, style::ink, Weight::bold);
  // Both ends are written even when they are equal, as in "5 to 5".
  const std::string wind = presentation_translation("Wind") + " " + std::to_string(mission.min_wind_speed) + " " +
                           presentation_translation("to") + " " + std::to_string(mission.max_wind_speed);
  painter.write(wind, x + 12, 378, 8, style::ink_secondary, Weight::regular);
  painter.write(presentation_translation("Gravity") + " " + std::to_string(mission.gravity), x + 12, 398, 8,
                style::ink_secondary, Weight::regular);
}

// The default is the narration button: draw_controls has already left out the text region and the
// slots from art on, so no other slot gets here.
std::string caption_of(const BriefingPainter& painter, std::size_t slot, const std::string& name) {
  switch (slot) {
    case more_bar:
      return present::sentence_case_caption(presentation_translation(more_label_text(painter.view.pager.more())));
    case start:
      // The gadget's second name marks a briefing read again during its match, where the button
      // leads back into the game.
      return same_letters(name, briefing_slots[start].other_name) ? "Resume game" : "Begin mission";
    case back:
      return "Back";
    default:
      return painter.view.narration ? "Narration: on" : "Narration: off";
  }
}

void draw_controls(const BriefingPainter& painter) {
  const bool reads_on = painter.view.pager.more() == MoreLabel::more;
  for (const gui_layout::Gadget& gadget : painter.view.screen.layout) {
    const auto& c = gadget.common;
    const std::size_t slot = find_slot(briefing_slots, c.name);
    const ButtonPresentation* shown = presentation_of(painter.view.buttons, c.name);
    // The page and the pictures are painted elsewhere, and inactive gadgets not at all.
    if (slot == text_region || slot >= art || !c.active) continue;
    // A button without an entry in the view is not hidden; its gadget alone decides.
    if (shown && shown->condition == ButtonCondition::hidden) continue;
    const std::string caption = caption_of(painter, slot, c.name);
    if (caption.empty()) continue;
    const PresentationRole role = slot == start      ? PresentationRole::primary
                                  : slot == back     ? PresentationRole::back
                                  : slot == more_bar ? PresentationRole::minor
                                                     : PresentationRole::secondary;
    // The rectangle comes from the gadget, so it follows the placed layout. The bar that turns
    // pages shows no key, and has its onward mark only while more text follows.
    draw_presentation_button(painter.surface, painter.fonts, painter.output,
                             {.rect = painter.place({c.xpos, c.ypos, c.width, c.height}),
                              .role = role,
                              .state = presentation_state(gadget, shown),
                              .caption = caption,
                              .key = slot == more_bar ? u8{0} : presentation_key(gadget, shown),
                              .onward = slot == more_bar && reads_on ? &painter.places.accent : nullptr});
  }
}

// What the picture depends on.
std::string key_of(const PresentationBriefingView& view) {
  // Whatever changes the picture between two draws has to enter this key, or draw returns the old
  // frame.
  std::string key = presentation_control_key(view.screen.layout, view.buttons);
  // The zero after each part keeps neighbours apart: "1" and "2x" would otherwise give the same
  // key as "12" and "x".
  const auto add = [&](const std::string& text) { key.append(text).append(1, '\0'); };
  add(std::to_string(view.mission.mission_index));
  add(title_of(view.mission));
  add(std::to_string(view.pager.page) + (view.narration ? "on" : "off"));
  for (const BriefingLine& line : view.pager.shown()) {
    add(line.text);
    // The blink counts only for lines with spans, so a page without them isn't painted again at
    // each blink.
    if (!line.spans.empty()) add(view.blinks ? "lit" : "");
  }
  return key;
}

}  // namespace

bool place_presentation_briefing(gui_layout::Layout& layout, PresentationAsset picture) {
  if (!place_in_slots(layout, briefing_slots)) return false;
  // Either 0 or 266 - 28 = 238.
  const i32 moved = places_on(picture).text - text_left;
  for (gui_layout::Gadget& gadget : layout) {
    // Only the text region and the bar below it move, from 28 to 266; the buttons keep their
    // places on either side.
    if (find_slot(briefing_slots, gadget.common.name) <= more_bar)
      gadget.common.xpos = static_cast<i16>(gadget.common.xpos + moved);
  }
  return true;
}

std::unique_ptr<PresentationBriefing> PresentationBriefing::open(const std::filesystem::path& folder,
                                                                 const CampaignFile& mission, std::string& message) {
  // An empty message beside a null result means that the mission has no picture, so an older
  // message must not remain.
  message.clear();
  const auto asset = presentation_briefing_asset(mission);
  // Without an asset the pack isn't even opened, which leaves the message empty. Otherwise the
  // pack or its picture gives the reason.
  const auto pack = asset ? PresentationPack::open(folder, message) : std::nullopt;
  auto plate = pack ? pack->picture(*asset, message) : std::nullopt;
  if (!plate) return nullptr;
  auto briefing = std::make_unique<PresentationBriefing>();
  briefing->asset_ = *asset;
  briefing->plate_ = std::move(*plate);
  briefing->fonts_ = FontStack::open(platform::text_font::bundled_font_directory());
  if (briefing->fonts_) return briefing;
  message = "presentation briefing fonts are unavailable";
  return nullptr;
}

// Uses the same words, size and weight as draw_page, but unscaled. The result is in layout units,
// to be held against presentation_briefing_width, and line breaks don't depend on the output's
// size.
i32 PresentationBriefing::measure(std::string_view text) {
  return measure_presentation_line(*fonts_, presentation_words(text), letters, Weight::regular);
}

// The result belongs to the frame kept here, and a later draw with another key or size replaces
// it.
const Surface& PresentationBriefing::draw(const PresentationBriefingView& view, OutputSize output) {
  std::string key = key_of(view);
  if (frame_.size() == output && key == key_) return frame_.logical();
  Surface picture = presentation_plate(plate_, output);
  const BriefingPainter painter{picture, *fonts_, view, places_on(asset_), output};
  // Shade goes on before all lettering and panels, which would otherwise be darkened with the
  // picture.
  darken_edges(painter);
  draw_title(painter);
  draw_page(painter);
  draw_environment(painter);
  draw_controls(painter);
  // The painter refers to the picture, so the picture is moved only after the last drawing step.
  frame_.reset(std::move(picture));
  key_ = std::move(key);
  return frame_.logical();
}

}  // namespace zq::ui::campaign
