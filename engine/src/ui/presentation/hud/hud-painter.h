// HUD painter: draws one part of the column and the bars at its size on the window.
#pragma once

#include "ui/presentation/hud/presentation-hud.h"

namespace zq::ui::frontend_renderer {

bool gadget_shown(const gui_layout::Gadget& gadget, std::span<const ButtonPresentation> buttons);
bool drawn_on_panels(const gui_layout::Gadget& gadget);  // buttons, labels and hot surfaces are

struct HudPainter {
  const HudView& view;
  const HudPart& part;
  std::span<const HudPictureOverride* const> overrides;  // one for each gadget, mostly null
  DrawnLines& lines;
  HudThumbnails& thumbnails;
  Surface& surface;

  void draw() const;
  void draw_panel(const std::string& title) const;  // the part is one panel of the menu

 private:
  SourceRect place(const SourceRect& rect) const;  // on the surface, without what lies outside of the part
  SourceRect place_whole(const SourceRect& rect) const;
  i32 text_size(i32 size) const;

  void copy(const SourceRect& rect) const;
  void draw_gadget(std::size_t index) const;
  void draw_chrome(const SourceRect& rect, const ButtonPresentation* shown, bool disabled, bool filled) const;
  void draw_caption(const SourceRect& rect, const gui_layout::ButtonFields& button, const ButtonPresentation* shown,
                    bool disabled) const;
  void draw_panel_label(const SourceRect& rect, const std::string& words, const Colour& colour, bool title) const;
  void draw_panel_gadget(const gui_layout::Gadget& gadget) const;
  i32 title_rows() const;
  void draw_paint(const HudPaint& paint) const;
};

}  // namespace zq::ui::frontend_renderer
