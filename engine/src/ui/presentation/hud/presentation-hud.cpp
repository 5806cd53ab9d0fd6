/*
 * Decides whether a column or a menu panel can be drawn in this style and has HudPainter paint it
 * into regions of pixels. The checks come first and refuse a view as a whole, so the painter can
 * index and divide without checking again. For the column, overrides are then matched to gadgets,
 * and each usable part gets its own region. Regions, drawn lines and thumbnails stay in the object
 * between frames; the returned spans point into it and last until the next call of the same
 * method.
 */
#include "ui/presentation/hud/presentation-hud.h"

#include <algorithm>

#include "base/ascii.h"
#include "ui/gadgets/gadget-kinds.h"
#include "ui/hud/orders/order-commands.h"
#include "ui/presentation/hud/hud-painter.h"
#include "ui/presentation/presentation-buttons.h"

namespace zq::ui::frontend_renderer {
namespace {

namespace kinds = gui_layout::kinds;

constexpr std::size_t most_gadgets = 200, most_parts = 4, most_paints = 4096, most_copies = 200;
constexpr i32 longest = 4096, column_width = 128, column_top = 128;
constexpr i64 most_pixels = 16'777'216;

// Beside the orders.
constexpr std::string_view commands[] = {"ORDERS",  "BUILD", "NEXT",  "PREV",  "FIREORD",
                                         "MOVEORD", "ONOFF", "CLOAK", "SELFD", "DESTRUCT"};

// Compares only the end of the name, so that a prefix doesn't matter: XBUILD passes as BUILD.
bool known_command(std::string_view name) {
  const auto ends_name = [name](std::string_view command) {
    return name.size() >= command.size() && base::same_letters(name.substr(name.size() - command.size()), command);
  };
  return std::ranges::any_of(commands, ends_name) ||
         std::ranges::any_of(hud::order_buttons(), ends_name, &hud::OrderButton::name);
}

bool fits_column(const gui_layout::Gadget& gadget) {
  const auto& c = gadget.common;
  // These entries draw nothing, so their place doesn't matter.
  if (c.id == kinds::font_resource || c.id == kinds::art_resource || c.id == kinds::placeholder) return true;
  // Unit pictures may reach 16 pixels over the column: at x 64 a width of 80 ends at 144 and
  // passes, while another gadget may end at 128 at most.
  const i32 right = shows_unit_picture(gadget) ? column_width + 16 : column_width;
  if (c.xpos < 0 || c.xpos + c.width > right || c.ypos < column_top || c.width < 0 || c.height < 0 ||
      c.ypos + c.height > longest) {
    return false;
  }
  if (c.id == kinds::label || c.id == kinds::hot_surface) return true;
  // Any other button is refused, and with it the whole layout, since presentation_hud_applicable
  // wants every gadget to fit.
  return std::holds_alternative<gui_layout::ButtonFields>(gadget.fields) &&
         (shows_unit_picture(gadget) || known_command(c.name));
}

bool within_bounds(const SourceRect& rect) {
  return rect.width <= longest && rect.height <= longest && rect.x >= -longest && rect.y >= -longest &&
         rect.x + rect.width <= longest && rect.y + rect.height <= longest;
}

bool usable(const HudPart& part) { return !part.source.empty() && !part.target.empty(); }

bool drawable(const HudView& view) {
  const Surface& picture = view.picture;
  if (!presentation_hud_applicable(view.screen.layout) || view.buttons.size() > most_gadgets ||
      view.parts.size() > most_parts || view.paints.size() > most_paints || view.copies.size() > most_copies ||
      !picture.width || !picture.height || picture.width > longest || picture.height > longest ||
      picture.pixels.size() != std::size_t{picture.width} * picture.height * 3) {
    return false;
  }
  i64 pixels = 0;
  for (const HudPart& part : view.parts) {
    // An empty part is passed over, whereas a usable one out of bounds refuses the view. The
    // targets share one allowance of pixels, which a single part of 4096 by 4096 uses up.
    if (!usable(part)) continue;
    if (!within_bounds(part.source) || !within_bounds(part.target)) return false;
    pixels += i64{part.target.width} * part.target.height;
  }
  return pixels <= most_pixels;
}

bool fits_panel(const gui_layout::Gadget& gadget, std::span<const ButtonPresentation> buttons) {
  const auto& c = gadget.common;
  if (c.id == kinds::font_resource || c.id == kinds::art_resource || c.id == kinds::placeholder) return true;
  // Hidden gadgets may be of any kind and place. A shown one that panels don't draw refuses the
  // panel, so that nothing goes missing silently.
  if (!gadget_shown(gadget, buttons)) return true;
  return c.width >= 0 && c.height >= 0 && within_bounds({c.xpos, c.ypos, c.width, c.height}) && drawn_on_panels(gadget);
}

bool panel_drawable(const gui_layout::Layout& layout, std::span<const ButtonPresentation> buttons,
                    const HudPart& part) {
  if (layout.empty() || layout.size() > most_gadgets || buttons.size() > most_gadgets || !usable(part) ||
      !within_bounds(part.source) || !within_bounds(part.target)) {
    return false;
  }
  const auto& panel = layout.front().common;
  const SourceRect& source = part.source;
  // The header must cover exactly the part's source, so that the panel fills the whole surface.
  return panel.id == kinds::panel_header && panel.xpos == source.x && panel.ypos == source.y &&
         panel.width == source.width && panel.height == source.height &&
         std::all_of(layout.begin() + 1, layout.end(), [&](const auto& gadget) { return fits_panel(gadget, buttons); });
}

void prepare(HudRegion& region, const HudPart& part) {
  region.target = part.target;
  Surface& surface = region.surface;
  surface.width = static_cast<u32>(part.target.width), surface.height = static_cast<u32>(part.target.height);
  // Pixels of the last frame may remain here; both ways of painting begin by filling the whole
  // surface.
  surface.pixels.resize(std::size_t{surface.width} * surface.height * 3);
}

// For each gadget the picture that it shows in place of the game's own.
std::vector<const HudPictureOverride*> assign_overrides(const HudView& view, HudThumbnails& thumbnails) {
  const auto& layout = view.screen.layout;
  // Has the indices of the layout, as draw_gadget looks up its override by the gadget's index.
  std::vector<const HudPictureOverride*> assigned(layout.size());
  if (view.overrides.size() > most_gadgets) return assigned;
  for (const HudPictureOverride& wanted : view.overrides) {
    // Asked at most once for each override, and only when a shown gadget wants it, because the
    // answer can take a scan of the whole picture.
    std::optional<bool> available;
    for (std::size_t i = 1; i < layout.size(); ++i) {
      const auto& gadget = layout[i];
      // The first available override keeps the gadget. One that isn't available leaves it free for
      // a later one of the same name.
      if (assigned[i] || gadget.common.name != wanted.gadget || !shows_unit_picture(gadget)) continue;
      const ButtonPresentation* shown = presentation_of(view.buttons, gadget.common.name);
      if (!gadget.common.active || (shown && shown->condition == ButtonCondition::hidden)) continue;
      if (!available) available = thumbnails.available(wanted);
      if (*available) assigned[i] = &wanted;
    }
  }
  return assigned;
}

}  // namespace

bool shows_unit_picture(const gui_layout::Gadget& gadget) {
  // One of the two bits is enough: 4, 8 and 12 all pass.
  return gadget.common.id == kinds::button && (gadget.common.commonattribs & 12);
}

bool presentation_hud_applicable(const gui_layout::Layout& layout) {
  if (layout.empty() || layout.size() > most_gadgets) return false;
  const auto& panel = layout.front().common;
  const bool column = panel.id == kinds::panel_header && base::same_letters(panel.name, "HEADER") && !panel.xpos &&
                      panel.ypos == column_top && panel.width >= 1 && panel.width <= column_width && panel.height > 0;
  return column && std::all_of(layout.begin() + 1, layout.end(), fits_column);
}

std::unique_ptr<PresentationHud> PresentationHud::open(std::string& message) {
  message.clear();
  // Without fonts there is no HUD at all: the caller gets null and the message, which is empty on
  // success.
  auto fonts = FontStack::open(platform::text_font::bundled_font_directory());
  if (!fonts) message = "presentation HUD fonts unavailable";
  return fonts ? std::make_unique<PresentationHud>(std::move(fonts)) : nullptr;
}

std::span<const HudRegion> PresentationHud::draw(const HudView& view) {
  if (!drawable(view)) {
    regions_.clear();
    return {};
  }
  // Comes before the overrides are assigned, as that already marks thumbnails as used in this
  // frame.
  thumbnails_.next_frame();
  const auto overrides = assign_overrides(view, thumbnails_);
  // Counts with the same test that the loop uses to skip parts, so the iterator can't run past the
  // end.
  regions_.resize(static_cast<std::size_t>(std::ranges::count_if(view.parts, usable)));
  auto region = regions_.begin();
  for (const HudPart& part : view.parts) {
    if (!usable(part)) continue;
    prepare(*region, part);
    HudPainter{view, part, overrides, lines_, thumbnails_, region->surface}.draw();
    ++region;
  }
  return regions_;
}

std::span<const HudRegion> PresentationHud::draw_panel(const ScreenResources& screen,
                                                       std::span<const ButtonPresentation> buttons, const HudPart& part,
                                                       const std::string& title) {
  // A refusal leaves the last panel's region as it was, while draw clears its regions.
  if (!panel_drawable(screen.layout, buttons, part)) return {};
  prepare(panel_, part);
  // A panel copies nothing from the game's picture and looks up no overrides, so both can be
  // empty.
  const Surface nothing_to_copy;
  const HudView view{screen, buttons, nothing_to_copy, {}, {}, {}, {}};
  HudPainter{view, part, {}, lines_, thumbnails_, panel_.surface}.draw_panel(title);
  return {&panel_, 1};
}

}  // namespace zq::ui::frontend_renderer
