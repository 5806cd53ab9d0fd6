// Presentation HUD: the side column and the bars of a match, drawn at the size that they have on the window. What isn't
// drawn anew is copied from the game's own picture of them.
#pragma once

#include "ui/frontend-renderer/screen-resources.h"
#include "ui/presentation/drawn-lines.h"
#include "ui/presentation/hud/hud-thumbnails.h"

namespace zq::ui::frontend_renderer {

// Where a part of the game's picture goes on the window.
struct HudPart {
  SourceRect source, target;
};

struct HudRegion {
  SourceRect target;
  Surface surface;
};

// In pixels of the game's picture.
struct HudPaint {
  enum class Kind : u8 { fill, text };
  Kind kind = Kind::fill;
  SourceRect rect;  // to fill; or where the text may show, when it has a size
  Colour colour{};
  std::string text;  // UTF-8
  i32 x = 0, baseline = 0, size = 0;
};

struct HudView {
  const ScreenResources& screen;
  std::span<const ButtonPresentation> buttons;
  const Surface& picture;
  std::span<const HudPart> parts;
  std::span<const HudPaint> paints;
  std::span<const SourceRect> copies;
  std::span<const HudPictureOverride> overrides;
};

bool shows_unit_picture(const gui_layout::Gadget& gadget);
// Has the column nothing but commands and units to build?
bool presentation_hud_applicable(const gui_layout::Layout& layout);

class PresentationHud {
 public:
  static std::unique_ptr<PresentationHud> open(std::string& message);  // null with the reason
  // Good until the next call. Nothing for what is out of bounds.
  std::span<const HudRegion> draw(const HudView& view);
  // One panel of the menu of a match, whose gadgets have places on the game's picture. Nothing for a panel that isn't
  // the part's source, or that holds more than buttons, labels and hot surfaces.
  std::span<const HudRegion> draw_panel(const ScreenResources& screen, std::span<const ButtonPresentation> buttons,
                                        const HudPart& part, const std::string& title = "Game paused");
  HudThumbnails::Statistics picture_cache_statistics() const { return thumbnails_.statistics(); }

  explicit PresentationHud(std::unique_ptr<FontStack> fonts) : lines_(std::move(fonts)) {}

 private:
  DrawnLines lines_;
  HudThumbnails thumbnails_;
  std::vector<HudRegion> regions_;
  HudRegion panel_;
};

}  // namespace zq::ui::frontend_renderer
