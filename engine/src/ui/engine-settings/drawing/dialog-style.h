// Dialog style: the colours, marks and controls that the settings dialog shares with its messages.
#pragma once

#include "ui/engine-settings/dialog/dialog-geometry.h"
#include "ui/engine-settings/drawing/dialog-fonts.h"

namespace zq::ui::engine_settings {

using frontend_renderer::Colour;
using frontend_renderer::Mark;
using frontend_renderer::RgbaPicture;

namespace colour {
inline constexpr Colour panel{22, 29, 35}, band{15, 21, 26}, rule{38, 49, 57};
inline constexpr Colour list{18, 25, 31}, list_selected{46, 40, 27}, hover{31, 42, 51};
inline constexpr Colour well{12, 18, 23}, edge_light{69, 84, 94}, edge_dark{5, 8, 11}, edge{80, 95, 104};
inline constexpr Colour control_hover{134, 151, 159}, dim{128, 141, 148};
inline constexpr Colour accent{218, 176, 102}, accent_light{244, 214, 156}, accent_held{184, 146, 82},
    on_accent{22, 17, 8}, off_selected{42, 53, 62};
inline constexpr Colour text{246, 243, 234}, button_text{204, 212, 214}, list_text{166, 178, 184}, quiet{134, 147, 154},
    hint{154, 166, 172}, lock{242, 154, 62}, focus{252, 240, 210};
}  // namespace colour

namespace marks {
extern const Mark options, padlock, choice_arrow, open_arrow, closed_arrow, small_letters, large_letters;
}

// What is drawn on, and where.
void fill(const TextBrush& brush, const SourceRect& rect, const Colour& colour);
void outline(const TextBrush& brush, const SourceRect& rect, const Colour& colour);
void dim(const TextBrush& brush, const SourceRect& rect);  // what is locked
void focus_ring(const TextBrush& brush, const SourceRect& rect);
void raise_edge(const TextBrush& brush, const SourceRect& rect);
void mark(const TextBrush& brush, const Mark& picture, i32 x, i32 y, const Colour& colour);

struct ButtonState {
  bool hovered = false;
  bool held = false;  // pressed, with the pointer still over it
  bool focused = false;
};
enum class ButtonKind : u8 { primary, secondary, sinking };  // a sinking one darkens while it is held
void draw_button(const TextBrush& brush, const SourceRect& rect, std::string_view text, ButtonKind kind,
                 const ButtonState& state, Wording wording = Wording::interface);

struct ControlState {
  bool hovered = false, locked = false;
};
void draw_slider(const TextBrush& brush, const SourceRect& rect, i32 stop, i32 stops, const ControlState& state);
void draw_switch(const TextBrush& brush, const SourceRect& rect, bool on, const ControlState& state);
void draw_scroll_bar(const TextBrush& brush, const ScrollArea& area, const Scrolling& scrolling, bool hovered);
// Where a list shows which of its items counts.
void draw_selected_item(const TextBrush& brush, const SourceRect& rect);

// The same brush, which leaves out what lies beside the rectangle. Nothing may be drawn when that is empty.
frontend_renderer::Placement clipped_to(const frontend_renderer::Placement& placement, const SourceRect& rect);

}  // namespace zq::ui::engine_settings
