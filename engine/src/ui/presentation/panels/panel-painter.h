// Panel painter: draws the gadgets of a panel in high resolution.
#pragma once

#include "ui/presentation/panels/presentation-panel.h"

namespace zq::ui::frontend_renderer {

struct PanelPainter {
  Surface& surface;
  FontStack& fonts;
  const PresentationPanelView& view;
  PresentationPanelKind kind;
  const std::array<std::optional<PresentationPicture>, 2>& side_cards;
  const OutputSize output;
  i32 origin_x = 0, origin_y = 0;  // of the panel's gadgets

  SourceRect place(const SourceRect& rect) const;  // on the output
  SourceRect place_gadget(const gui_layout::CommonFields& gadget) const;
  i32 size(i32 length) const { return presentation_pixel_size(length, output); }
  i32 unit() const { return presentation_unit(output); }

  void draw_gadgets() const;
  void draw_scroll_bars() const;
};

}  // namespace zq::ui::frontend_renderer
