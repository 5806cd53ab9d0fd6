#include "app/screens/frontend/pictures/phone-menu.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>
#include <string_view>

#include "app/core/runtime/runtime.h"
#include "app/outside/network/screens/multiplayer-screens.h"
#include "app/screens/campaign/end-presentation.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/campaign/kept-battlefield.h"
#include "app/screens/frontend/match-dialogs.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/panel-placement.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/widgets/focus.h"
#include "app/screens/frontend/widgets/scroll-bindings.h"
#include "app/screens/notices/player-notices.h"
#include "app/screens/settings/match-host.h"
#include "app/screens/settings/match-placement.h"
#include "app/screens/settings/menu-host.h"
#include "ui/campaign/presentation-briefing.h"
#include "ui/campaign/score-drawing.h"
#include "ui/dialogs/dialog-panel.h"
#include "ui/engine-settings/notices/notices.h"
#include "ui/frontend-renderer/layout-scrolls.h"
#include "ui/frontend-renderer/text/game-text-drawing.h"
#include "ui/gadgets/gadget-kinds.h"
#include "ui/multiplayer/room/room-screen.h"
#include "ui/multiplayer/screen-drawing.h"
#include "ui/screens/screen-registry.h"
#include "ui/touch/hud-controls.h"

namespace zq::app {
namespace {

using ui::display_layout::MenuPiece;
using ui::display_layout::MenuPoint;
using ui::display_layout::PhoneMenu;
using ui::display_layout::Rect;
namespace kinds = ui::gui_layout::kinds;
namespace multiplayer = ui::frontend_multiplayer;

constexpr i32 frame_width = 640, frame_height = 480;

// What a screen's layout doesn't tell of its picture.
struct Drawn {
  Screen screen;
  i32 heading_width = 400, heading_height = 64;  // at the top left, as far as no gadget stands there
  std::optional<Rect> sideways_heading = {};     // without a line above it that would be too small there
  i32 captions = 14;                             // the room for what is written above gadgets
  i32 above_lists = 0;                           // more of it, for names that have two lines
  i32 before_labels = 0;                         // the names of what they tell
  bool parted_sideways = false;                  // as a whole it would be too small there, too
  bool written_later = false;                    // labels without a text get one
  std::string_view written_label = {};           // which keeps its width, whatever is in it
};
constexpr Drawn drawn[] = {
    {.screen = Screen::main_menu, .heading_width = 640, .heading_height = 480, .captions = 0},
    {.screen = Screen::single_player, .captions = 0},
    {.screen = Screen::briefing,
     .heading_height = 104,
     .sideways_heading = Rect{0, 38, 400, 48},
     .parted_sideways = true,
     .written_label = "MOREBAR"},
    {.screen = Screen::map_selection, .written_label = "DESCRIPTION"},
    {.screen = Screen::new_campaign, .parted_sideways = true},
    {.screen = Screen::any_mission, .parted_sideways = true},
    {.screen = Screen::skirmish, .heading_height = 56, .parted_sideways = true},
    {.screen = Screen::campaign_end, .parted_sideways = true},
    {.screen = Screen::load_game, .heading_width = 480, .captions = 4, .before_labels = 97, .parted_sideways = true},
    {.screen = multiplayer_screen, .heading_height = 50, .above_lists = 6, .parted_sideways = true},
    {.screen = Screen::none}};  // all others

const Drawn& drawn_on(Screen screen) {
  return *std::ranges::find_if(drawn,
                               [&](const Drawn& row) { return row.screen == screen || row.screen == Screen::none; });
}

bool can_be_read(const ui::gui_layout::CommonFields& gadget) {
  return gadget.active && gadget.id != kinds::panel_header &&
         (gadget.id <= kinds::hot_surface || gadget.id == kinds::image) && gadget.width > 0 && gadget.height > 0;
}

// Most labels have more room than their text needs, but what one names stands at the end of that room.
bool names_its_neighbour(const ui::gui_layout::Layout& layout, const ui::gui_layout::CommonFields& label) {
  constexpr i32 near = 8;
  return std::ranges::any_of(layout, [&](const ui::gui_layout::Gadget& other) {
    const auto& at = other.common;
    return can_be_read(at) && std::abs(at.xpos - label.xpos - label.width) <= near &&
           at.ypos < label.ypos + label.height && label.ypos < at.ypos + at.height;
  });
}

struct Letters {
  const formats::fnt::Font& font;
  bool of_pack = false;  // the screens of a pack have their own, whatever the player wants for texts
  const ui::gui_input::GadgetPanel* panel = nullptr;  // dialogs measure with theirs

  i32 width_of(std::string_view text) const {
    using ui::gui_input::GadgetPanel;
    if (panel)
      return panel->hooks.text_width(panel->hooks.host, panel->fonts[GadgetPanel::alternate_font],
                                     std::string{text}.c_str());
    constexpr i32 mean = 6;  // of a pack's letters, which are ten pixels high
    return of_pack ? static_cast<i32>(text.size()) * mean : ui::frontend_renderer::measure_fnt_game_text({font, text});
  }
};

i32 width_of(const ui::gui_layout::Gadget& gadget, const ui::gui_layout::Layout& layout, const Letters& letters,
             const Drawn& screen) {
  const auto& common = gadget.common;
  const auto* label = std::get_if<ui::gui_layout::LabelFields>(&gadget.fields);
  const bool told_of_a_game = screen.screen == Screen::load_game;  // all would move when another is chosen
  if (!label || common.name == screen.written_label || told_of_a_game) return common.width;
  if (common.name == "HELPTEXT") return 0;  // help comes with a touch, and all would move
  if (label->text.empty()) return screen.written_later ? common.width : 0;
  constexpr u32 not_from_the_left = ui::gui_layout::attrib::centre | ui::gui_layout::attrib::right;
  if ((common.attribs & not_from_the_left) || names_its_neighbour(layout, common)) return common.width;
  const i32 written = letters.width_of(label->text);
  const i32 slack = written / (letters.panel ? 32 : 8);  // other letters may be a little wider
  return std::min<i32>(common.width, written + slack);
}

PhoneMenu menu_of(const ui::gui_layout::Layout& layout, const Letters& letters, PanelOrigin origin,
                  const Drawn& screen) {
  PhoneMenu menu{.captions = screen.captions > 0};
  i32 top = frame_height;
  for (const ui::gui_layout::Gadget& gadget : layout) {
    const auto& at = gadget.common;
    const i32 width = can_be_read(at) ? width_of(gadget, layout, letters, screen) : 0;
    if (width == 0) continue;
    const i32 before = at.id == kinds::label && !names_its_neighbour(layout, at) ? screen.before_labels : 0;
    const i32 above = at.id == kinds::list_box ? screen.above_lists : 0;
    menu.gadgets.push_back(
        {origin.x + at.xpos - before, origin.y + at.ypos - above, width + before, at.height + above});
    top = std::min(top, menu.gadgets.back().y);
  }
  constexpr i32 least_heading = 24;
  const i32 height = std::min(top - origin.y - screen.captions, screen.heading_height);
  if (height >= least_heading) menu.heading = {origin.x, origin.y, screen.heading_width, height};
  return menu;
}

// Those of a scroll bar are no gadgets.
void add_arrows(Runtime& runtime, PhoneMenu& menu) {
  const auto* scrolls = frontend_scrolls(runtime);
  if (!scrolls) return;
  const PanelOrigin origin = panel_origin(runtime);
  for (const auto& [gadget, bar] : scrolls->bars) {
    for (const auto& arrow : {bar.back, bar.forward}) {
      if (bar.active) menu.gadgets.push_back({origin.x + arrow.x, origin.y + arrow.y, arrow.width, arrow.height});
    }
  }
}

// A briefing's text and what turns its pages lie in one frame.
void keep_text_together(Runtime& runtime, PhoneMenu& menu) {
  const auto& layout = frontend_view(runtime).resources.layout;
  const auto place = [&](std::string_view name) {
    const auto gadget = std::ranges::find(layout, name, [](const auto& g) { return g.common.name; });
    return gadget == layout.end() ? nullptr : &gadget->common;
  };
  const auto *text = place("TextRegion"), *more = place("MOREBAR");
  if (!text || !more) return;
  if (shown_presentation(runtime)) {
    const auto frame = ui::campaign::presentation_briefing_frame(text->xpos);
    menu.gadgets.push_back({frame.x, frame.y, frame.width, frame.height});
    menu.captions = false;  // they lie in the frame
  } else if (const i32 height = more->ypos + more->height - text->ypos; height > 0) {
    menu.gadgets.push_back({text->xpos, text->ypos, text->width, height});
  }
}

// Who did what in a match that is over is no gadget. Above it stand the columns' names.
void add_scores(Runtime& runtime, PhoneMenu& menu) {
  constexpr i32 names = 18;
  const EndgameState* endgame = runtime.endgame.get();
  if (runtime.state.screen != Screen::campaign_end || !endgame || endgame->scores.empty()) return;
  const i32 columns = static_cast<i32>(endgame->scores.back().bars.size());
  for (i32 column = -1; column < columns; ++column) {
    const Rect32 first = ui::campaign::score_place(0, column),
                 last = ui::campaign::score_place(endgame->scores.size() - 1, column);
    menu.gadgets.push_back({first.left, first.top - names, last.right - first.left, last.bottom - first.top + names});
    if (column < 0) menu.names = menu.gadgets.back();
  }
}

// The limits of units: what stands on a row is one thing. Only the empty middle, behind the names, is left out.
void keep_rows_of_units(const ui::gui_layout::Layout& layout, PhoneMenu& menu) {
  constexpr i32 longest_name = 134, line = 8;
  const auto list = std::ranges::find(layout, "DESCLIST", [](const auto& gadget) { return gadget.common.name; });
  if (list == layout.end()) return;
  const auto& names = list->common;
  const i32 top = names.ypos, foot = top + names.height, names_end = names.xpos + longest_name;
  i32 left = names.xpos, from = frame_width, to = 0;
  std::erase_if(menu.gadgets, [&](const Rect& gadget) {
    if (gadget.y + gadget.height <= top || gadget.y >= foot) return false;
    const bool behind = gadget.x >= names_end;
    if (behind) from = std::min(from, gadget.x), to = std::max(to, gadget.x + gadget.width);
    if (!behind) left = std::min(left, gadget.x);
    return true;
  });
  menu.heading = {0, 0, 400, top - line};
  menu.gadgets.push_back({left, top, names_end - left, foot - top});
  menu.gadgets.push_back({from, top, to - from, foot - top});
  constexpr i32 caption = 12;  // close above what a unit costs, and wider than a small figure
  for (const ui::gui_layout::Gadget& gadget : layout) {
    const auto& at = gadget.common;
    if (at.name == "METALTEXT" || at.name == "ENERGYTEXT")
      menu.gadgets.push_back({at.xpos, at.ypos - caption, at.width, at.height + caption});
  }
}

// A battle room's seats without the rest, and the button that leads back to it. Held upright, they are a table in two
// parts.
PhoneMenu menu_of_seats(const ui::gui_layout::Layout& layout, bool upright) {
  constexpr i32 gap = 10, short_name = 70;
  std::vector<Rect> columns;
  Rect back;
  for (const ui::gui_layout::Gadget& gadget : layout) {
    const auto& at = gadget.common;
    if (at.name == "PREVMENU") back = {at.xpos, at.ypos, at.width, at.height};
    const auto name = multiplayer::seat_column(at.name);
    if (name.empty() || name == "PING" || name == "MEM" || name == "RES") continue;
    const auto column =
        std::ranges::find_if(columns, [&](const Rect& other) { return std::abs(other.x - at.xpos) < gap; });
    if (column == columns.end()) {
      columns.push_back({at.xpos, at.ypos, at.width, at.height});
    } else {
      column->x = std::min<i32>(column->x, at.xpos);
      column->height = at.ypos + at.height - column->y;
    }
  }
  if (columns.empty()) return {};
  // Nothing between them is to part them.
  std::ranges::sort(columns, {}, &Rect::x);
  for (std::size_t i = 1; i < columns.size(); ++i) {
    columns[i - 1].width = columns[i].x - gap - columns[i - 1].x;
    columns[i].y = columns[0].y, columns[i].height = columns[0].height;
  }
  PhoneMenu menu{.gadgets = columns};
  if (upright) menu.names = {columns[0].x, columns[0].y, short_name, columns[0].height};
  menu.gadgets.push_back(back);
  return menu;
}

bool multiplayer_shown(Runtime& runtime) {
  return runtime.state.screen == multiplayer_screen && multiplayer::multiplayer_showing();
}

// Of a panel, without its edge, which would end in the air.
void keep_inside(PhoneMenu& menu, const Rect& panel) {
  constexpr i32 edge = 2;
  menu.panel = {panel.x + edge, panel.y + edge, panel.width - 2 * edge, panel.height - 2 * edge};
  if (auto& heading = menu.heading)
    heading = {heading->x + edge, heading->y + edge, std::min(heading->width, panel.width) - 2 * edge,
               heading->height - edge};
}

PhoneMenu menu_of_screen(Runtime& runtime, bool upright) {
  const Drawn& screen = drawn_on(runtime.state.screen);
  if (multiplayer_shown(runtime)) {
    const auto& host = multiplayer::multiplayer_host();
    const auto layout = multiplayer::multiplayer_layout(host);
    const bool in_room =
        host.screen == multiplayer::MultiplayerScreen::battle_room && host.side == multiplayer::SidePanel::none;
    if (in_room && frontend_view(runtime).seats_enlarged) return menu_of_seats(layout, upright);
    PhoneMenu menu = menu_of(layout, {host.main.resources.label_font}, {}, screen);
    if (host.side == multiplayer::SidePanel::restrictions) keep_rows_of_units(layout, menu);
    return menu;
  }
  const auto& resources = frontend_view(runtime).resources;
  const bool of_pack = shown_presentation(runtime) && runtime.state.screen != Screen::map_selection;
  const Letters letters{resources.label_font, of_pack};
  auto layout = phone_menu_layout(runtime);
  // A list has room for its bar while all of its rows fit, too, or everything would move with the rows.
  for (auto& [at, fields] : layout) {
    if (runtime.state.screen == Screen::load_game && at.name == "CAMPAIGN") at.active = 1;  // a skirmish has none
    if (at.id != kinds::list_box) continue;
    const Rect32 list = list_with_bar(frontend_scrolls(runtime), at);
    at.width = static_cast<i16>(list.right + 1 - at.xpos), at.height = static_cast<i16>(list.bottom + 1 - at.ypos);
  }
  PhoneMenu menu = menu_of(layout, letters, panel_origin(runtime), screen);
  if (runtime.state.screen == Screen::map_selection) keep_inside(menu, *plain_phone_menu(runtime));
  add_arrows(runtime, menu);
  add_scores(runtime, menu);
  if (runtime.state.screen == Screen::briefing) keep_text_together(runtime, menu);
  return menu;
}

// A panel that is shown as a whole. A piece gets a border, and outside the panel's own that would show what lies below.
PhoneMenu menu_of_panel(i32 x, i32 y, i32 width, i32 height) {
  constexpr i32 border = 3;
  return {{{x + border, y + border, width - 2 * border, height - 2 * border}}};
}

PhoneMenu menu_of_dialog(const ui::frontend_dialogs::Dialog& dialog) {
  const auto& resources = dialog.resources;
  const auto& panel = dialog.root().common;
  if (!cut_up_on_phones(dialog)) return menu_of_panel(panel.xpos, panel.ypos, panel.width, panel.height);
  const auto* live = dialog.live ? &dialog.live->panel : nullptr;
  auto layout = resources.layout;
  for (std::size_t i = 1; live && i < layout.size(); ++i) {  // buttons are as large as their pictures
    auto& at = layout[i].common;
    if (at.id == kinds::button) at.width = live->owner->records[i].width, at.height = live->owner->records[i].height;
  }
  for (auto& [at, fields] : layout)
    if (at.name == "RADAR") ++at.width, ++at.height;  // a saved map is a pixel smaller than its place
  PhoneMenu menu = menu_of(layout, {.font = resources.label_font, .panel = live}, {panel.xpos, panel.ypos},
                           {.screen = Screen::none,
                            .heading_width = panel.width,
                            .heading_height = 40,
                            .captions = 4,
                            .written_later = true});
  keep_inside(menu, {panel.xpos, panel.ypos, panel.width, panel.height});
  return menu;
}

// How a match ended, and below it why. Held sideways, the reason stands beside it.
void head_with_outcome(Runtime& runtime, PhoneMenu& menu, bool upright) {
  constexpr i32 line_above = 10, title_foot = 54, foot = 72, margin = 20;
  if (!end_presentation_shown(runtime)) {  // the game's own title stands in the middle
    menu.heading = {frame_width / 4, 0, frame_width / 2, foot};
    return;
  }
  const i32 width = std::min(runtime.endgame.make().presentation.title_end + margin, frame_width);
  if (upright) {
    menu.heading = {0, 0, std::max(width, 400), foot};
  } else {
    menu.heading = {0, line_above, width, title_foot - line_above};
    menu.remark = {68, 50, 420, 20};
  }
}

bool shows_won_mission(Runtime& runtime) {
  const EndgameState* endgame = runtime.endgame.get();
  return runtime.state.screen == Screen::campaign_end && endgame && endgame->match &&
         endgame->step == EndgameStep::glamour;
}

// The picture of a won mission: the side's sign, two lines below it, and how to go on.
PhoneMenu menu_of_won_mission(Runtime& runtime, bool upright) {
  constexpr Rect sign{248, 112, 144, 144}, lines{155, 280, 330, 54}, go_on{155, 416, 330, 18};
  PhoneMenu menu;
  if (upright) {
    menu.gadgets = {sign, lines, go_on};
  } else {
    menu.gadgets = {{lines.x, sign.y, lines.width, go_on.y + go_on.height - sign.y}};
  }
  head_with_outcome(runtime, menu, upright);
  return menu;
}

// What covers a menu is shown alone.
std::optional<PhoneMenu> menu_of_cover(Runtime& runtime, bool upright) {
  if (const auto* dialog = ui::frontend_dialogs::dialog_top()) return menu_of_dialog(*dialog);
  if (player_notice_shown(runtime.player_notices.get())) {
    constexpr i32 width = ui::engine_settings::notice_width + 8, height = 400;
    return PhoneMenu{{{(frame_width - width) / 2, (frame_height - height) / 2, width, height}}, {}};
  }
  if (const auto settings = settings_dialog_on_phone(runtime)) return settings;
  if (shows_won_mission(runtime)) return menu_of_won_mission(runtime, upright);
  if (!multiplayer_shown(runtime)) return std::nullopt;
  const auto cover = multiplayer::multiplayer_cover(multiplayer::multiplayer_host());
  return cover ? std::optional{menu_of_panel(cover->x, cover->y, cover->width, cover->height)} : std::nullopt;
}

// Who points close beside a piece means its edge. In the frame something else may lie there.
MenuPiece moved_under(MenuPiece piece, MenuPoint at) {
  const auto reach = [](i32& start, i32 length, f32 to) {
    start = std::clamp(start, static_cast<i32>(std::ceil(to)) - length, static_cast<i32>(to));
  };
  reach(piece.window.x, piece.window.width, at.x);
  reach(piece.window.y, piece.window.height, at.y);
  return piece;
}

}  // namespace

std::vector<MenuPiece> phone_menu_pieces(Runtime& runtime) {
  const Screen screen = runtime.state.screen;
  int width = 0, height = 0;
  if (screen == Screen::match || screen == Screen::loading || !runtime.sdl.window || !runtime.sdl.renderer ||
      end_screen_battlefield_size(runtime.endgame.get(), runtime.state) ||
      !SDL_GetWindowSize(runtime.sdl.window, &width, &height) ||
      ui::touch_hud::classify_device(width, height) != ui::touch_hud::DeviceClass::phone) {
    return {};
  }
  if (shows_won_mission(runtime) && !end_presentation_enabled(runtime)) return {};  // the campaign's own picture
  if (const auto cover = menu_of_cover(runtime, width < height)) return arrange_phone_menu(*cover, width, height);
  if (frame_owned_by_package(runtime) && !multiplayer_shown(runtime)) return {};
  if (width >= height && !drawn_on(screen).parted_sideways) {
    if (screen != Screen::map_selection) return {};
    const auto& panel = frontend_view(runtime).resources.layout.front().common;
    const PanelOrigin at = panel_origin(runtime);
    return arrange_phone_menu(menu_of_panel(at.x, at.y, panel.width, panel.height), width, height);
  }
  PhoneMenu menu = menu_of_screen(runtime, width < height);
  if (const auto& heading = drawn_on(screen).sideways_heading; heading && width >= height) menu.heading = heading;
  if (screen == Screen::campaign_end) head_with_outcome(runtime, menu, width < height);
  auto pieces = arrange_phone_menu(menu, width, height);
  // Sideways, a crowded screen gains nothing by being parted.
  const bool small = !pieces.empty() && pieces[0].window.width < pieces[0].source.width * 19 / 20;
  if (width >= height && small) return {};
  return pieces;
}

std::optional<Rect> plain_phone_menu(Runtime& runtime) {
  if (const auto* dialog = ui::frontend_dialogs::dialog_top()) {
    const auto& panel = dialog->root().common;
    return Rect{panel.xpos, panel.ypos, panel.width, panel.height};
  }
  if (runtime.state.screen == Screen::map_selection) {
    const auto& panel = frontend_view(runtime).resources.layout.front().common;
    const PanelOrigin at = panel_origin(runtime);
    return Rect{at.x, at.y, panel.width, panel.height};
  }
  if (multiplayer_shown(runtime)) {
    if (const auto cover = multiplayer::multiplayer_cover(multiplayer::multiplayer_host())) return cover;
  }
  const auto* frame = shown_presentation(runtime);
  if (!frame || !frame->size().plain) return std::nullopt;
  const i32 top = runtime.state.screen == Screen::main_menu ? 300 : 0;  // above it is the title's picture
  return Rect{0, top, frame_width, frame_height - top};
}

ui::gui_layout::Layout phone_menu_layout(Runtime& runtime) {
  auto layout = frontend_view(runtime).resources.layout;
  const Screen screen = runtime.state.screen;
  if ((screen != Screen::new_campaign && screen != Screen::any_mission) || !presentation_panel_shown(runtime))
    return layout;
  for (auto& gadget : layout) {
    const bool below_its_picture = gadget.common.name == "Arm" || gadget.common.name == "Core";
    if (below_its_picture) gadget.common.active = 0;
  }
  return layout;
}

std::vector<MenuPiece> match_dialog_pieces(Runtime& runtime) {
  const auto& layout = runtime.layout;
  if (runtime.state.screen != Screen::match || !layout.placed) return {};
  std::optional<PhoneMenu> menu = settings_over_match_on_phone(runtime);
  if (!menu && match_dialogs_cut_up(layout)) menu = menu_of_dialog(*ui::frontend_dialogs::dialog_top());
  if (!menu) return {};
  const Rect room = safe_area(layout);
  const auto scaled = [](i32 length, f64 scale) { return static_cast<i32>(std::lround(length * scale)); };
  const auto in_points = [&](i32 pixels) { return trunc_i32(pixels / layout.density); };
  auto pieces = arrange_phone_menu(*menu, in_points(room.width), in_points(room.height));
  for (auto& [source, window] : pieces) {
    const f64 finer = cut_up_frame_scale(layout), density = layout.density;
    source = {scaled(source.x, finer), scaled(source.y, finer), scaled(source.width, finer),
              scaled(source.height, finer)};
    window = {room.x + scaled(window.x, density), room.y + scaled(window.y, density), scaled(window.width, density),
              scaled(window.height, density)};
  }
  return pieces;
}

void point_into_phone_menu(Runtime& runtime, u32 event_type, f32& x, f32& y) {
  std::optional<MenuPiece>& held = frontend_view(runtime).held_piece;
  const bool in_match = runtime.state.screen == Screen::match;
  const auto pieces = in_match ? match_dialog_pieces(runtime) : phone_menu_pieces(runtime);
  int width = frame_width, height = frame_height;
  if (pieces.empty() || (!in_match && !SDL_GetWindowSize(runtime.sdl.window, &width, &height))) return held.reset();
  const MenuPoint at{x * static_cast<f32>(width) / frame_width, y * static_cast<f32>(height) / frame_height};
  const bool down = event_type == SDL_EVENT_FINGER_DOWN || event_type == SDL_EVENT_MOUSE_BUTTON_DOWN;
  const bool up = event_type == SDL_EVENT_FINGER_UP || event_type == SDL_EVENT_MOUSE_BUTTON_UP;
  const MenuPiece& nearest = *nearest_piece(pieces, at);
  const f64 reach = ui::display_layout::finger_reach * (in_match ? runtime.layout.density : 1);
  if ((!held || down) && distance_to(nearest, at) > reach) {
    constexpr f32 on_nothing = -10000;
    x = y = on_nothing;
    return held.reset();
  }
  const MenuPiece piece = held && !down ? *held : moved_under(nearest, at);
  const MenuPoint point = on_menu(piece, at);
  x = point.x, y = point.y;
  if (down) held = piece;
  if (up) held.reset();
}

void point_out_of_phone_menu(Runtime& runtime, f32& x, f32& y) {
  const bool in_match = runtime.state.screen == Screen::match;
  int width = frame_width, height = frame_height;
  for (const MenuPiece& piece : in_match ? match_dialog_pieces(runtime) : phone_menu_pieces(runtime)) {
    const auto& [source, window] = piece;
    const f32 in_x = (x - static_cast<f32>(source.x)) / static_cast<f32>(source.width),
              in_y = (y - static_cast<f32>(source.y)) / static_cast<f32>(source.height);
    if (in_x < 0 || in_y < 0 || in_x >= 1 || in_y >= 1) continue;
    if (!in_match && !SDL_GetWindowSize(runtime.sdl.window, &width, &height)) continue;
    x = (static_cast<f32>(window.x) + in_x * static_cast<f32>(window.width)) * frame_width / static_cast<f32>(width);
    y = (static_cast<f32>(window.y) + in_y * static_cast<f32>(window.height)) * frame_height / static_cast<f32>(height);
    return;
  }
}

}  // namespace zq::app
