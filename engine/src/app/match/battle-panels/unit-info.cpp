/*
 * Opens a panel of properties for the unit type under the pointer, taken from a hovered button or
 * from a visible unit on the field. Opening loads the layout, adds the texts as labels, renders
 * the panel once at the layout's own size and pastes the unit's picture on top. Drawing makes an
 * enlarged copy when the shown size changes and otherwise reuses it, and clicks are mapped back
 * from the canvas to the panel's own pixels. The panel counts as open as long as its object
 * exists, and `unit_info_place` may be called only then.
 */
#include "app/match/battle-panels/unit-info.h"

#include <algorithm>
#include <cstdio>
#include <exception>

#include "app/controls/touch/placed-hud.h"
#include "app/controls/touch/touch-state.h"
#include "app/core/clocks/match-time.h"
#include "app/core/runtime/runtime.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/setup/match-content.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/sound/sounds.h"
#include "assets/store/asset-store.h"
#include "data/data-layout.h"
#include "data/languages.h"
#include "formats/decoded.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match.h"
#include "ui/display-layout/bar-growth.h"
#include "ui/display-layout/layout-mapping.h"
#include "ui/frontend-renderer/panel-face.h"
#include "ui/frontend-renderer/picture-drawing.h"
#include "ui/frontend-renderer/screen-rendering.h"
#include "ui/gadgets/gadget-kinds.h"
#include "ui/hud/readouts.h"
#include "ui/hud/unit-texts.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

using ui::gui_layout::Gadget;

const UnitDef* subject(Runtime& runtime) {
  auto& match = *runtime.match;
  const World& world = match.world;
  // A hovered button settles the matter even if no unit type is found for it, so a unit behind it
  // is not taken instead.
  if (const std::string_view button = hovered_gadget_name(hud_page(runtime)); !button.empty())
    return ui::hud::built_by_button(world, button);
  if (runtime.view->hover_unit == 0 || runtime.view->hover_unit >= world.unit_count ||
      world.viewing_player >= player_count)
    return nullptr;
  const Unit& unit = world.units[runtime.view->hover_unit];
  return unit_visible(match, world.viewing_player, unit) ? definition_of(world, unit) : nullptr;
}

// Bars that have grown with the texts would hide the button of a panel that grew with them.
ui::display_layout::MatchLayout panel_layout(const Runtime& runtime) {
  ui::display_layout::MatchLayout layout = runtime.layout;
  layout.scale = panel_scale(layout);
  return layout;
}

// On a tablet the controls at the left would hide the unit's picture.
void make_way_for_controls(Runtime& runtime, ui::hud::HudRect& place) {
  if (runtime.layout.placed || !touch_controls_active(runtime) || !touch_state(runtime).frame_valid) return;
  constexpr i32 gap = 8;
  const auto layout = panel_layout(runtime);
  const i32 middle = place.x + place.w / 2;
  for (const auto& [control, item, rect] : touch_state(runtime).frame.all()) {
    const auto corner = ui::display_layout::canvas_to_source(layout, rect.x, rect.y);
    const auto end = ui::display_layout::canvas_to_source(layout, rect.x + rect.width, rect.y + rect.height);
    // `middle` is fixed before the loop, so moving the panel doesn't bring further controls into
    // the test. With x 130 and width 380 the middle is 320: a control at the panel's height that
    // ends at 150 moves the panel to 158, one that ends at 400 is passed over.
    if (end.x < middle && corner.y < place.y + place.h && end.y > place.y) place.x = std::max(place.x, end.x + gap);
  }
}

void load_panel(Runtime& runtime, UnitInfoPanel& panel) {
  panel.resources = ui::frontend_renderer::load_screen(runtime.assets,
                                                       {.layout = data::defs::gui_path("UNITINFOx.GUI"),
                                                        .background = {},
                                                        .palette = "palettes/guipal.pal",
                                                        .sprites = match_side_file(runtime, data::defs::SideFile::gaf),
                                                        .shared_sprites = "anims/commongui.gaf"});
  if (panel.resources.layout.empty()) throw std::runtime_error("its layout is empty");
  panel.resources.palette = hud_look(runtime).palette;
  const auto& root = panel.resources.layout.front().common;
  panel.place = {root.xpos, root.ypos, std::max<i32>(root.width, 1), std::max<i32>(root.height, 1)};
  make_way_for_controls(runtime, panel.place);

  // The tiles are drawn once into a picture of three bytes a pixel, which then becomes the
  // background of the screen, so the renderer gets it ready-made.
  present::world_renderer::Surface face{static_cast<u32>(panel.place.w), static_cast<u32>(panel.place.h), {}};
  face.pixels.resize(std::size_t{face.width} * face.height * 3);
  ui::frontend_renderer::draw_panel_tiles(face, panel.resources);
  panel.resources.background.width = panel.place.w;
  panel.resources.background.height = panel.place.h;
  panel.resources.background.rgb = std::move(face.pixels);
}

// The pointer goes into the vector `layout`. `add_label` may move that vector's contents, after
// which the pointer is no longer valid. Of several gadgets with the same name the first is found;
// without one the result is null.
Gadget* gadget_named(UnitInfoPanel& panel, std::string_view name) {
  const auto found = std::ranges::find(panel.resources.layout, name, [](const Gadget& g) { return g.common.name; });
  return found == panel.resources.layout.end() ? nullptr : &*found;
}

void add_label(UnitInfoPanel& panel, std::string text, i32 x, i32 y) {
  if (text.empty()) return;
  Gadget label;
  label.common.id = ui::gui_layout::kinds::label;
  label.common.xpos = static_cast<i16>(x);
  label.common.ypos = static_cast<i16>(y);
  label.common.width = static_cast<i16>(std::max(panel.place.w - x, 1));
  label.common.height = 12;
  label.common.colorf = 15;
  label.common.active = 1;
  label.fields = ui::gui_layout::LabelFields{.raw_text = {}, .text = std::move(text), .link = {}};
  panel.resources.layout.push_back(std::move(label));
}

void write_texts(UnitInfoPanel& panel, const UnitDef& unit) {
  constexpr i32 heading_x = 130, label_x = 140, value_x = 240, first_row = 32, row_height = 15;
  // Done before the labels are added, while the pointer is still valid.
  if (Gadget* name = gadget_named(panel, "NAME")) {
    if (auto* label = std::get_if<ui::gui_layout::LabelFields>(&name->fields))
      label->text = data::languages::unit_display_name(unit);
  }
  i32 y = first_row;
  for (const auto& [label, value] : ui::hud::unit_properties(unit, match_clock_scale, translate_ui)) {
    // A property without a value is a heading and stands 10 pixels further left; `add_label` skips
    // its empty value. Rows lie at 32, 47, 62 and so on.
    add_label(panel, label, value.empty() ? heading_x : label_x, y);
    add_label(panel, value, value_x, y);
    y += row_height;
  }
}

// A panel without the unit's picture is still of use.
void paste_picture(Runtime& runtime, UnitInfoPanel& panel, const UnitDef& unit) {
  const Gadget* place = gadget_named(panel, "HOTR");
  if (!place) return;
  std::string path = data::defs::data_path(data::defs::DataDirectory::unitpics, std::string{unit.unit_name} + ".PCX");
  const auto translated = data::languages::language_folder_path(path);
  // A picture in the language's folder wins if the store has it; otherwise the common path stays.
  if (translated && runtime.assets.file_size(*translated)) path = *translated;
  try {
    const Image image = ui::decoded::require(decode_pcx(runtime.assets.read(path).bytes), path);
    present::world_renderer::Surface picture{static_cast<u32>(image.width), static_cast<u32>(image.height), image.rgb};
    for (std::size_t i = 0; i < image.indices.size(); ++i) {  // whatever palette its file has
      // Palette entries are four bytes long, of which three are copied: index 10 reads from byte
      // 40.
      std::copy_n(&panel.resources.palette[image.indices[i] * std::size_t{4}], 3, &picture.pixels[i * 3]);
    }
    // Source and target have the same size, so the picture isn't scaled to its gadget, which gives
    // just the upper left corner.
    ui::frontend_renderer::stretch(panel.picture, {place->common.xpos, place->common.ypos, image.width, image.height},
                                   picture, {0, 0, image.width, image.height});
  } catch (const std::exception& error) {
    std::fprintf(stderr, "unit info picture %s unavailable: %s\n", path.c_str(), error.what());
  }
}

// Texts of outline fonts are written anew at their new size.
void enlarge(UnitInfoPanel& panel, i32 width, i32 height) {
  present::world_renderer::Surface& large = panel.enlarged;
  // The copy is kept as long as the size stays, so a later change to `panel.picture` would not
  // show until the size changes.
  if (std::cmp_equal(large.width, width) && std::cmp_equal(large.height, height)) return;
  large = {static_cast<u32>(width), static_cast<u32>(height), {}};
  large.pixels.resize(std::size_t{large.width} * large.height * 3);
  // The old letters are taken out of a copy, since `panel.picture` with its letters is still
  // needed by the last step and for the next size.
  present::world_renderer::Surface bare = panel.picture;
  remove_interface_text(panel.texts, bare);
  ui::frontend_renderer::stretch(large, {0, 0, width, height}, bare, {0, 0, panel.place.w, panel.place.h});
  compose_interface_text(panel.texts, large, panel.picture);
}

std::optional<ui::display_layout::Point> point_on_panel(Runtime& runtime, f32 x, f32 y) {
  if (!unit_info_open(runtime)) return {};
  const ui::hud::HudRect& place = runtime.unit_info.get()->place;
  const auto shown = unit_info_place(runtime);
  const i32 right = static_cast<i32>(x) - shown.x, down = static_cast<i32>(y) - shown.y;
  if (right < 0 || down < 0 || right >= shown.width || down >= shown.height) return {};
  // For a panel 300 wide that is shown 600 wide, 250 pixels in gives 250 * 300 / 600 = 125. The
  // range test above has already turned away a shown size of 0, so there is no division by it.
  return ui::display_layout::Point{right * place.w / shown.width, down * place.h / shown.height};
}

}  // namespace

bool unit_info_open(const Runtime& runtime) { return runtime.unit_info.get() != nullptr; }

ui::display_layout::Rect unit_info_place(Runtime& runtime) {
  const auto& [x, y, width, height] = runtime.unit_info.get()->place;
  return runtime.layout.placed ? place_between_controls(runtime, width, height)
                               : source_rect_to_canvas(panel_layout(runtime), x, y, width, height);
}

bool open_unit_info(Runtime& runtime) {
  if (!runtime.match || unit_info_open(runtime)) return false;
  const UnitDef* unit = subject(runtime);
  if (!unit) return false;
  UnitInfoPanel& panel = runtime.unit_info.make();
  const char* failed = "unit info panel unavailable";
  try {
    load_panel(runtime, panel);
    failed = "unit info panel";
    write_texts(panel, *unit);
    // Recording starts right before rendering and stops before the picture is pasted. The exchange
    // moves the texts into the panel, where `enlarge` needs them to write the letters anew, and
    // leaves the shared list empty.
    InterfaceTexts& texts = record_interface_texts(runtime);
    ui::frontend_renderer::render_screen_into(panel.picture, panel.resources, {}, {});
    texts.recording = false;
    panel.texts = std::exchange(texts, {});
    // Comes after rendering, which fills `panel.picture` and would otherwise paint over it.
    paste_picture(runtime, panel, *unit);
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s: %s\n", failed, error.what());
    runtime.unit_info.reset();
    return false;
  }
  runtime.view->hud_flags |= hud_flag::unit_info;
  runtime.state.status_text = "Unit info";
  return true;
}

void close_unit_info(Runtime& runtime) {
  // The flag is cleared only while there is a match; the panel is released in either case.
  if (runtime.match) runtime.view->hud_flags &= static_cast<u16>(~hud_flag::unit_info);
  runtime.unit_info.reset();
}

void press_unit_info_done(Runtime& runtime) {
  if (!unit_info_open(runtime)) return;
  play_interface_sound(runtime, "smlbutton");
  close_unit_info(runtime);
}

bool unit_info_covers(Runtime& runtime, f32 x, f32 y) { return point_on_panel(runtime, x, y).has_value(); }

bool unit_info_done_at(Runtime& runtime, f32 x, f32 y) {
  const auto point = point_on_panel(runtime, x, y);
  const Gadget* done = point ? gadget_named(*runtime.unit_info.get(), "DONE") : nullptr;
  if (!done) return false;
  const auto& button = done->common;
  return point->x >= button.xpos && point->y >= button.ypos && point->x < button.xpos + button.width &&
         point->y < button.ypos + button.height;
}

// A click anywhere on the panel is reported as taken, also beside the button. The answer is true
// even when this click has just closed the panel.
bool click_unit_info(Runtime& runtime, f32 x, f32 y) {
  if (!unit_info_covers(runtime, x, y)) return false;
  if (unit_info_done_at(runtime, x, y)) press_unit_info_done(runtime);
  return true;
}

void draw_unit_info_panel(Runtime& runtime) {
  UnitInfoPanel* panel = runtime.unit_info.get();
  if (!panel) return;
  const auto shown = unit_info_place(runtime);
  if (shown.width < 1 || shown.height < 1) return;
  enlarge(*panel, shown.width, shown.height);
  const CanvasPoint at = canvas_paint(runtime.layout, shown.x, shown.y);
  // `enlarged` already has the shown size, so this copies it without scaling.
  ui::frontend_renderer::stretch(paint_target(runtime), {at.x, at.y, shown.width, shown.height}, panel->enlarged,
                                 {0, 0, shown.width, shown.height});
}

}  // namespace zq::app
