// Presentation style: how screens of high resolution look. They are laid out in the menus' 640 x 480 and drawn at the
// window's own size.
#pragma once

#include "platform/graphics/text-font.h"
#include "ui/frontend-renderer/placement-drawing.h"

namespace zq::ui::frontend_renderer {

using platform::text_font::FontStack;
using platform::text_font::Weight;
struct PresentationPicture;

namespace presentation_style {
inline constexpr Colour shade{4, 7, 10}, surface{10, 16, 22};
inline constexpr Colour edge{80, 95, 104}, edge_light{134, 151, 159}, edge_quiet{50, 60, 66};
inline constexpr Colour ink{246, 243, 234}, ink_secondary{204, 212, 214}, ink_disabled{120, 130, 135},
    ink_field{222, 196, 146};
inline constexpr Colour accent{218, 176, 102}, accent_light{244, 214, 156}, focus{252, 240, 210};
}  // namespace presentation_style

// The size of what is drawn on.
struct OutputSize {
  u32 width = 0, height = 0;

  bool operator==(const OutputSize&) const = default;
};
inline OutputSize size_of(const Surface& surface) { return {surface.width, surface.height}; }

SourceRect presentation_rectangle(const SourceRect& rect, OutputSize output);
i32 presentation_pixel_size(i32 length, OutputSize output);
i32 presentation_unit(OutputSize output);  // how thick lines, bars and rings are
i32 presentation_centred_baseline(const SourceRect& rect, i32 size);

// The picture over all of the output, cut equally where it is longer. Throws std::runtime_error for sizes out of
// bounds.
Surface presentation_plate(const PresentationPicture& picture, OutputSize output);

// --- From here on everything is in pixels of the output ---

std::string presentation_words(std::string_view game_text);  // to UTF-8, in which all is written here
// These screens have English words of their own; the game's data may know them in the player's language.
std::string presentation_translation(std::string_view words);

struct PresentationText {
  std::string_view text;  // UTF-8
  i32 x = 0, baseline = 0, size = 0;
  Colour colour = presentation_style::ink;
  Weight weight = Weight::regular;
  SourceRect clip;       // an empty one clips nothing
  bool is_name = false;  // somebody gave it, so it is the same in all languages
};
void draw_presentation_coverage(Surface& surface, const platform::text_font::Coverage& drawn,
                                const PresentationText& line);
void draw_presentation_line(Surface& surface, FontStack& fonts, const PresentationText& line);
i32 measure_presentation_line(FontStack& fonts, std::string_view text, i32 size, Weight weight);  // 0 on failure

struct PresentationTextSpan {
  std::size_t start = 0, length = 0;  // bytes of the line
  Colour colour{};
};
void draw_presentation_coloured_line(Surface& surface, FontStack& fonts, const PresentationText& line,
                                     std::span<const PresentationTextSpan> spans);
void draw_presentation_heading(Surface& surface, FontStack& fonts, const PresentationText& line);  // with a soft shadow

void draw_presentation_surface(Surface& surface, const SourceRect& rect, u32 alpha, OutputSize output);

enum class PresentationRole : u8 { primary, secondary, back, minor };
struct PresentationControlState {
  bool disabled = false, hovered = false, active = false, focused = false;
};
// Answers the colour of what is written on it.
Colour draw_presentation_control(Surface& surface, const SourceRect& rect, PresentationRole role,
                                 const PresentationControlState& state, OutputSize output);
Colour presentation_control_ink(PresentationRole role, const PresentationControlState& state);
void draw_presentation_focus_ring(Surface& surface, const SourceRect& rect, i32 unit);

// Left of `right`. Answers where it begins.
i32 draw_presentation_keycap(Surface& surface, FontStack& fonts, u8 key, i32 right, i32 centre_y, i32 height,
                             bool disabled, const SourceRect& clip);

enum class PresentationArrow : u8 { up, down, left, right };
void draw_presentation_arrow(Surface& surface, const SourceRect& rect, PresentationArrow arrow, const Colour& colour);

}  // namespace zq::ui::frontend_renderer
