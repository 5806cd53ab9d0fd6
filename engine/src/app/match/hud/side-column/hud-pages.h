// HUD pages: the panel in the side column, the column and bars around it, and the state of its buttons.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "app/match/view/match-pictures.h"
#include "present/world/viewport.h"
#include "ui/frontend-renderer/screen-resources.h"
#include "ui/hud/orders/order-summary.h"

namespace zq::ui::display_layout {
struct MatchLayout;
}

namespace zq::app {

class Runtime;

enum class SidePage : u8 {
  panel,  // a menu in the column's place
  column
};

struct MatchGadgetState {
  i16 status = 0;
  bool grayedout = false;
};

// Where its file puts a gadget in the column.
struct AuthoredPlace {
  i16 x = 0, y = 0, height = 0;
  u8 active = 0;
  bool operator==(const AuthoredPlace&) const = default;
};
AuthoredPlace place_of(const ui::gui_layout::Gadget& gadget);

struct HudPage {
  std::string file;  // of the open page, empty for none
  SidePage kind = SidePage::column;
  ui::frontend_renderer::ScreenResources resources;
  std::vector<MatchGadgetState> states;  // one for each gadget
  std::vector<AuthoredPlace> authored;   // the same
  std::vector<std::string> captions;     // the same, of build buttons
  char quick_key = 0;                    // just used: what it writes is not for a text field
  i32 bottom = 0;                        // the row below the page's last gadget
  i32 column_rows = 480;                 // that the window shows

  // What the pages of a side share: the picture behind them, column and bars as wide as the window, and sprites.
  std::string side;             // empty until they are loaded
  bool clamps_top_bar = false;  // its last row stays black
  Image tile;
  present::world_renderer::Surface backdrop;
  std::size_t page_sprites = 0, side_sprites = 0;  // in `resources`, in this order

  bool blank = false;  // nothing is selected: the column shows without the page

  ui::hud::OrderPanelState panel;
  i32 build_page = 0;       // 0: the orders
  u16 build_page_unit = 0;  // whose it is
  bool of_group = false;    // it shows what several units have in common

  std::optional<std::size_t> hovered, pressed;
};

HudPage& hud_page(Runtime&);
const ui::gui_layout::Layout& hud_gadgets(Runtime&);

std::string_view hovered_gadget_name(const HudPage&);  // empty when the pointer is on none

void load_match_chrome(Runtime&);  // column and bars, still without a page
// False when the page can't be read; then the one before stays, and the error stream says why.
bool load_match_hud_layout(Runtime&, const std::string& file, SidePage kind);
std::string gui_panel_path(std::string_view page);  // of a page's name, with or without its ending

// For gadgets that have changed their names since the page was loaded.
void bind_gadget_gaf_art(Runtime&);
void fit_match_build_page(HudPage&);

void extend_match_bars(HudPage&, const ui::display_layout::MatchLayout&);  // to the size of the window
i32 match_column_rows(const ui::display_layout::MatchLayout&);
SidePageScale match_side_page_scale(const HudPage&, const ui::display_layout::MatchLayout&);
void blank_match_page(HudPage&, bool blank);

const MatchGadgetState* match_gadget_state(const HudPage&,
                                           std::size_t gadget);  // null unless its picture shows a status
std::optional<u64> match_status_frame(const HudPage&, std::size_t gadget);
std::optional<u64> greyed_picture_frame(const HudPage&, std::size_t gadget);  // of a greyed button without stages
void grey_match_gadget(HudPage&, std::size_t gadget, bool grey);

}  // namespace zq::app
