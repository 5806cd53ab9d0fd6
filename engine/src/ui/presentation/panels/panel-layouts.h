// Panel layouts: which panels of the front end can be shown in high resolution, and what stands on them.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "ui/frontend-renderer/screen-resources.h"
#include "ui/presentation/presentation-pack.h"
#include "ui/presentation/presentation-style.h"

namespace zq::ui::frontend_renderer {

enum class PresentationPanelKind : u32 { single_player, load_game, skirmish, any_mission };

PresentationAsset presentation_panel_asset(PresentationPanelKind kind);
const char* presentation_panel_heading(PresentationPanelKind kind);

// Does the layout have exactly what such a panel has? Then its buttons go to where the panel shows them.
bool place_presentation_panel(gui_layout::Layout& layout, PresentationPanelKind kind);

// "Player3" belongs to the first kind of gadget in row 3 of the skirmish's players.
enum class SkirmishBinding : u8 { player, side, colour, allies, metal, energy, none };
struct RowBinding {
  SkirmishBinding binding = SkirmishBinding::none;
  u32 row = 0;
};
RowBinding row_binding(std::string_view name);

// What is written on a gadget. `shown` may be null.
std::string presentation_caption(const gui_layout::Gadget& gadget, const ButtonPresentation* shown,
                                 PresentationPanelKind kind);
PresentationRole presentation_button_role(std::string_view name, PresentationPanelKind kind);

}  // namespace zq::ui::frontend_renderer
