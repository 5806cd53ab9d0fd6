/*
 * Loads the pages of the side column and composes the picture behind their buttons.
 * load_match_hud_layout parses a page, has load_side_art fetch what the side's pages share, adds
 * the page's own sprites and fills lists that run parallel to the gadgets. The picture has two
 * layers: a backdrop of tile, column and bars, remade when the side changes or more width is
 * needed, and the page's art on a copy of it. All of it lives in HudPage, and a change to its
 * bottom, column_rows or blank shows only after compose_page has run again.
 */
#include "app/match/hud/side-column/hud-pages.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <exception>
#include <utility>

#include "app/core/runtime/runtime.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/setup/seats/side-table.h"
#include "app/screens/settings/profile-layers.h"
#include "assets/store/asset-store.h"
#include "base/ascii.h"
#include "data/asset-files.h"
#include "data/data-layout.h"
#include "data/mods/mod-profile.h"
#include "formats/decoded.h"
#include "ui/frontend-renderer/picture-drawing.h"
#include "ui/frontend-renderer/screen-art.h"
#include "ui/gadgets/gadget-kinds.h"
#include "ui/gadgets/texts/game-translation.h"
#include "ui/hud/orders/side-pages.h"

namespace zq::app {
namespace {

using formats::gaf::Archive;
using formats::gaf::Frame;
using formats::gaf::Sequence;
using present::world_renderer::Surface;
using ui::gui_layout::ButtonFields;
using ui::gui_layout::Gadget;
using ui::gui_layout::Layout;

namespace attrib = ui::gui_layout::attrib;
namespace kinds = ui::gui_layout::kinds;

constexpr u32 shows_status = attrib::art_cycle;  // the button's picture is that of its state
constexpr i32 column_width = 128, bar_height = 32, picture_width = 640, picture_rows = 480, first_bar_column = 129;

// The first match wins, and the page's own sprites stand at the front of the list. They therefore
// hide sprites of the same name that belong to the side, and these hide the shared ones.
const Sequence* find_sequence(const ui::frontend_renderer::ScreenResources& resources, std::string_view name) {
  for (const Archive* archive : {&resources.sprites, &resources.shared_sprites}) {
    for (const Sequence& sequence : archive->sequences) {
      if (base::same_letters(sequence.name, name)) return &sequence;
    }
  }
  return nullptr;
}

// A missing sequence, a missing frame and a failed rendering all come back empty, and callers then
// leave that piece out.
std::optional<formats::gaf::RenderedFrame> first_frame(const HudPage& page, std::string_view name) {
  const Frame* frame = formats::gaf::frame_at(find_sequence(page.resources, name), 0);
  if (!frame) return {};
  auto picture = formats::gaf::render_normal(*frame);
  return picture ? std::optional{std::move(*picture.value)} : std::nullopt;
}

// Sprites of a file that may be missing.
Archive optional_sprites(Runtime& runtime, const std::string& path) {
  const auto file = data::defs::try_read_or_warn(runtime.assets, path);
  // A missing or unreadable file gives an empty archive, which insert_sprites can add without a
  // test.
  if (!file) return {};
  auto parsed = formats::gaf::parse(file->bytes, formats::gaf::PixelData::decode, 65535);
  return parsed ? std::move(*parsed.value) : Archive{};
}

void insert_sprites(std::vector<Sequence>& into, std::size_t place, Archive&& sprites) {
  into.insert(into.begin() + static_cast<std::ptrdiff_t>(place), std::make_move_iterator(sprites.sequences.begin()),
              std::make_move_iterator(sprites.sequences.end()));
}

// --- Column and bars ---

void draw_art(Surface& surface, const HudPage& page, const formats::gaf::RenderedFrame& art, i32 x, i32 y) {
  ui::frontend_renderer::blit(surface, art, x, y, *page.resources.background.palette);
}

// Rows are stored from the top down, so cutting the end of each plane removes the lowest ones. The
// minimum means that art is only ever shortened.
void keep_rows(formats::gaf::RenderedFrame& art, u16 rows) {
  art.height = std::min(art.height, rows);
  for (auto* plane : {&art.pixels, &art.mask}) plane->resize(std::size_t{art.width} * art.height);
}

void draw_match_bars(Surface& surface, const HudPage& page) {
  const u8 black[3] = {};
  const i32 width = static_cast<i32>(surface.width), bottom = picture_rows - bar_height;
  ui::frontend_renderer::fill(surface, {column_width, 0, width - 1, bar_height - 1}, black);
  ui::frontend_renderer::fill(surface, {column_width, bottom, width - 1, picture_rows - 1}, black);
  if (const auto column = first_frame(page, "PANELSIDE")) draw_art(surface, page, *column, 0, 0);

  // The bars' art begins one pixel right of the column's 128, where the black fill shows unless
  // the column's art reaches over it.
  i32 x = first_bar_column;
  auto top = first_frame(page, "PANELTOP");
  const auto plain = first_frame(page, "PANELBOT");
  // One height for the whole top bar: that of PANELTOP, or 32 without it, and at most 31 when the
  // bar is clamped. A PANELTOP of 40 rows thus keeps 40, or 31 when clamped.
  const u16 rows = std::min<u16>(top ? top->height : bar_height, page.clamps_top_bar ? bar_height - 1 : 0xFFFF);
  if (top) {
    keep_rows(*top, rows);
    draw_art(surface, page, *top, x, 0);
    x += top->width;
  }
  // With a width of 0 the loops below would never advance.
  if (!plain || plain->width == 0) return;
  // Cut on a copy, because the bottom bar draws the same art at full height.
  auto upper = *plain;
  keep_rows(upper, rows);
  for (; x < width; x += plain->width) draw_art(surface, page, upper, x, 0);
  for (x = first_bar_column; x < width; x += plain->width) draw_art(surface, page, *plain, x, bottom);
}

void make_backdrop(HudPage& page, i32 width) {
  Surface& surface = page.backdrop;
  surface.width = static_cast<u32>(width);
  surface.height = picture_rows;
  surface.pixels.assign(std::size_t{surface.width} * surface.height * 3, 0);
  // The tile is laid once at the top left and cut to the surface; what it doesn't cover stays
  // black. The rows have different strides in the two pictures, so they are copied one at a time.
  const i32 rows = std::min(page.tile.height, picture_rows), columns = std::min(page.tile.width, width);
  for (i32 row = 0; row < rows; ++row) {
    std::copy_n(page.tile.rgb.begin() + std::ptrdiff_t{row} * page.tile.width * 3, columns * 3,
                surface.pixels.begin() + std::ptrdiff_t{row} * width * 3);
  }
  draw_match_bars(surface, page);
}

// --- One page ---

void draw_page_art(HudPage& page, Surface& surface) {
  const Layout& layout = page.resources.layout;
  const Gadget* origin = ui::hud::page_origin(layout);
  const auto* panel = origin ? std::get_if<ui::gui_layout::PanelFields>(&origin->fields) : nullptr;
  // The panel's art goes first, so that the page's images lie over it.
  if (page.kind == SidePage::column && panel && !panel->panel.empty()) {
    if (const auto art = first_frame(page, panel->panel)) {
      draw_art(surface, page, *art, origin->common.xpos, origin->common.ypos);
    }
  }
  // Gadget 0 is the page itself, not a piece of art on it.
  for (std::size_t i = 1; i < layout.size(); ++i) {
    const auto& common = layout[i].common;
    if (common.id != kinds::image || !common.active) continue;
    if (const auto art = first_frame(page, common.name)) draw_art(surface, page, *art, common.xpos, common.ypos);
  }
}

// The page's picture, on which its buttons are drawn each frame.
void compose_page(HudPage& page) {
  // Drawn on a copy, so the backdrop can serve the next page unchanged.
  Surface picture = page.backdrop;
  const i32 rows = std::max(page.bottom, page.column_rows);
  if (rows > picture_rows) {
    picture.height = static_cast<u32>(rows);
    // The width stays the same, so the rows already there keep their places and the new ones are
    // added black at the bottom.
    picture.pixels.resize(std::size_t{picture.width} * picture.height * 3);
  }
  if (!page.blank) draw_page_art(page, picture);
  Image& background = page.resources.background;
  background.width = static_cast<i32>(picture.width);
  background.height = static_cast<i32>(picture.height);
  background.rgb = std::move(picture.pixels);
  // The tile's palette indices no longer describe the composed picture.
  background.indices.clear();
}

// Gadgets that aren't buttons get a default state, so the list still has one entry for each
// gadget.
MatchGadgetState state_of(const Gadget& gadget) {
  const auto* button = std::get_if<ButtonFields>(&gadget.fields);
  return button ? MatchGadgetState{button->status, button->grayedout} : MatchGadgetState{};
}

// What all pages of a side share. The match goes on without any piece that is missing.
void load_side_art(Runtime& runtime, HudPage& page) {
  const std::string side = match_side_prefix(runtime.match.get(), side_table(runtime)),
                    tile = "bitmaps/" + side + "guisidetile.pcx";
  const bool other_side = hud_look(runtime).side != match_view_side(runtime.match.get());  // may share the tile
  if (page.side == side && !other_side) return;
  // Comes before the palette is taken from the HUD look below, which has to be that of the new
  // side.
  if (other_side) load_side_hud(runtime);
  // Replaces the resources whole, the layout with them. That is why load_match_hud_layout stores
  // its parsed layout only after this has run.
  page.resources = ui::frontend_renderer::load_screen_art(
      runtime.assets,
      {.layout = {},
       .background = tile,
       .palette = "palettes/guipal.pal",
       .sprites = match_side_file(runtime, data::defs::SideFile::gaf),
       .shared_sprites = "anims/commongui.gaf"},
      [&](std::string_view file, const char* why) {
        namespace renderer = ui::frontend_renderer;
        const bool font = file == renderer::default_gui_font || file == renderer::label_gui_font;
        const std::string what = file == tile ? "match chrome tile"
                                 : font       ? std::string{file}
                                              : "match HUD '" + std::string{file} + "'";
        std::fprintf(stderr, "%s unavailable: %s\n", what.c_str(), why);
      });
  page.side = side;
  page.resources.background.palette = hud_look(runtime).palette;
  // Kept apart, because compose_page writes the finished picture over the background.
  page.tile = page.resources.background;
  // At this point the list holds the side's sprites alone. load_page_sprites depends on these two
  // counts to tell the page's from the side's.
  page.page_sprites = 0;
  page.side_sprites = page.resources.sprites.sequences.size();
  const auto& fixes = ui_rules(runtime).interface_fixes;
  page.clamps_top_bar = fixes.on && fixes.fixes[data::mod_profile::fix_bar_clamp];
  make_backdrop(page, std::max(page.tile.width, picture_width));
}

void load_page_sprites(Runtime& runtime, HudPage& page, const std::string& file) {
  auto& sprites = page.resources.sprites.sequences;
  // The list holds the old page's sprites, then the side's, then those added for single gadgets.
  // With 3, 10 and 2 of them, the resize to 13 drops the last 2 and the erase drops the first 3,
  // which leaves the side's 10.
  sprites.resize(page.page_sprites + page.side_sprites);
  sprites.erase(sprites.begin(), sprites.begin() + static_cast<std::ptrdiff_t>(page.page_sprites));
  // Without a slash npos + 1 wraps to 0, and without a dot the ending is the length of the name. A
  // file guis/page2.gui gives anims/page2.gaf.
  const std::size_t folder = file.find_last_of("/\\") + 1, ending = std::min(file.rfind('.'), file.size());
  Archive own = optional_sprites(runtime, "anims/" + file.substr(folder, ending - folder) + ".gaf");
  page.page_sprites = own.sequences.size();
  insert_sprites(sprites, 0, std::move(own));
}

}  // namespace

HudPage& hud_page(Runtime& runtime) { return runtime.hud_page.make(); }
const Layout& hud_gadgets(Runtime& runtime) { return hud_page(runtime).resources.layout; }

AuthoredPlace place_of(const Gadget& gadget) {
  return {gadget.common.xpos, gadget.common.ypos, gadget.common.height, gadget.common.active};
}

std::string_view hovered_gadget_name(const HudPage& page) {
  if (!page.hovered || *page.hovered >= page.resources.layout.size()) return {};
  return page.resources.layout[*page.hovered].common.name;
}

std::string gui_panel_path(std::string_view page) {
  // Without a dot rfind gives npos and the whole name is kept, so both "page" and "page.gui" lead
  // to page.GUI.
  return data::defs::gui_path(std::string{page.substr(0, page.rfind('.'))} + ".GUI");
}

void load_match_chrome(Runtime& runtime) {
  load_side_art(runtime, hud_page(runtime));
  compose_page(hud_page(runtime));
}

bool load_match_hud_layout(Runtime& runtime, const std::string& file, SidePage kind) {
  HudPage& page = hud_page(runtime);
  try {
    // Read and parsed before anything in the page is replaced, so a file that can't be used leaves
    // the open page as it was.
    Layout layout = ui::decoded::require(
        ui::gui_layout::parse(runtime.assets.read(file).bytes, ui::gui_layout::game_translation_lookup()), file);
    load_side_art(runtime, page);
    page.resources.layout = std::move(layout);
  } catch (const std::exception& error) {
    std::fprintf(stderr, "match HUD '%s' unavailable: %s\n", file.c_str(), error.what());
    return false;
  }
  page.file = file;
  page.kind = kind;
  // Both are indices into the old layout and would point at unrelated gadgets in the new one.
  page.hovered.reset();
  page.pressed.reset();
  // Has to precede the binding of buttons, which works from the sprites in page.resources.
  load_page_sprites(runtime, page, file);
  ui::frontend_renderer::bind_screen_buttons(page.resources, 0);
  ui::hud::place_in_side_panel(page.resources.layout);
  page.states.clear();
  for (const Gadget& gadget : page.resources.layout) page.states.push_back(state_of(gadget));
  page.captions.assign(page.states.size(), {});
  bind_gadget_gaf_art(runtime);
  // Recorded after the gadgets are placed in the panel and fitted to their frames, so these are
  // the places from which later layout starts.
  page.authored.clear();
  for (const Gadget& gadget : page.resources.layout) page.authored.push_back(place_of(gadget));
  fit_match_build_page(page);
  return true;
}

void bind_gadget_gaf_art(Runtime& runtime) {
  HudPage& page = hud_page(runtime);
  auto& sprites = page.resources.sprites.sequences;
  for (const Gadget& gadget : page.resources.layout) {
    if (!gadget.common.gaffile || find_sequence(page.resources, gadget.common.name)) continue;
    // Added at the end, where load_page_sprites cuts them off again for the next page. The
    // insertion can move the sequences, so a pointer from find_sequence must not be kept across
    // it.
    insert_sprites(sprites, sprites.size(), optional_sprites(runtime, "anims/" + gadget.common.name + "_gadget.gaf"));
  }
  ui::frontend_renderer::fit_buttons_to_frames(page.resources, 0);
}

void fit_match_build_page(HudPage& page) {
  page.bottom = page.kind == SidePage::column ? ui::hud::page_bottom_row(page.resources.layout, false) : 0;
  compose_page(page);
}

i32 match_column_rows(const ui::display_layout::MatchLayout& layout) {
  if (layout.placed) return picture_rows;
  const f64 scale = layout.side_scale > 0 ? layout.side_scale : 1;
  // As many picture rows as the canvas has room for at the column's scale, but no fewer than 480:
  // a height of 1080 at 1.5 gives 720, one of 600 gives 400 and so 480.
  return std::max(picture_rows, static_cast<i32>(std::floor(layout.canvas_height / scale)));
}

void extend_match_bars(HudPage& page, const ui::display_layout::MatchLayout& layout) {
  const i32 room = layout.canvas_width - layout.side_width, rows = match_column_rows(layout);
  // Picture columns needed to fill the canvas beside the column. A canvas of 1920 with a column of
  // 192 at scale 1.5 needs 1152, which makes a backdrop of 1280. The tiny subtraction stops
  // rounding noise in the division from adding a column.
  const i32 bars = layout.scale > 0 && room > 0 ? static_cast<i32>(std::ceil(room / layout.scale - 1e-9)) : 0;
  const bool wide_enough = static_cast<i32>(page.backdrop.width) >= column_width + bars;
  // An empty side means that no art has been loaded yet. A backdrop wider than needed is kept, so
  // a shrinking canvas doesn't cause it to be remade.
  if (page.side.empty() || (wide_enough && page.column_rows == rows)) return;
  if (!wide_enough) make_backdrop(page, column_width + bars);
  page.column_rows = rows;
  compose_page(page);
}

SidePageScale match_side_page_scale(const HudPage& page, const ui::display_layout::MatchLayout& layout) {
  if (page.kind != SidePage::column || page.bottom <= 0 || layout.placed || page.resources.layout.empty()) return {};
  const auto& panel = page.resources.layout.front().common;
  const i32 content = std::max(0, page.bottom - panel.ypos);
  // Gives the panel's corner, the height of its content and how much of that fits. With the panel
  // at row 128, a bottom of 560 and 480 rows, the content is 432 and 352 of it fit.
  return {panel.xpos, panel.ypos, content, std::min(std::max(1, match_column_rows(layout) - panel.ypos), content)};
}

void blank_match_page(HudPage& page, bool blank) {
  // Recomposing is worth its cost only on a real change, and only once a page has been loaded.
  if (std::exchange(page.blank, blank) != blank && !page.file.empty()) compose_page(page);
}

// Serves both as a lookup and as the test for a button whose picture shows its state; null means
// that it isn't one. The pointer goes into `states` and is lost when another page loads.
const MatchGadgetState* match_gadget_state(const HudPage& page, std::size_t gadget) {
  if (gadget >= page.states.size()) return nullptr;
  const auto& common = page.resources.layout[gadget].common;
  return common.id == kinds::button && (common.attribs & shows_status) ? &page.states[gadget] : nullptr;
}

std::optional<u64> match_status_frame(const HudPage& page, std::size_t gadget) {
  if (!match_gadget_state(page, gadget)) return {};
  const Sequence* sequence = find_sequence(page.resources, page.resources.layout[gadget].common.name);
  if (!sequence || sequence->frames.empty()) return {};
  const i32 last = static_cast<i32>(sequence->frames.size()) - 1;
  const MatchGadgetState& state = page.states[gadget];
  // Of 4 frames the greyed button shows frame 3; otherwise the status picks the frame, a status of
  // 7 being held to 3.
  return static_cast<u64>(state.grayedout ? last : std::clamp<i32>(state.status, 0, last));
}

std::optional<u64> greyed_picture_frame(const HudPage& page, std::size_t gadget) {
  const Gadget& button = page.resources.layout[gadget];
  const auto* fields = std::get_if<ButtonFields>(&button.fields);
  // Only greyed buttons without stages get a frame from here. The index isn't checked, so it must
  // belong to the page.
  if (!fields || !page.states[gadget].grayedout || fields->stages != 0) return {};
  const Sequence* sequence = find_sequence(page.resources, button.common.name);
  if (!sequence || sequence->frames.empty()) return {};
  const i32 last = static_cast<i32>(sequence->frames.size()) - 1;
  if (button.common.attribs & shows_status) return static_cast<u64>(last);
  if (button.common.attribs & attrib::arrows) return 0;
  // The greyed picture lies two frames past that of the status: status 0 takes frame 2, or frame 1
  // if the sequence has only two.
  return static_cast<u64>(std::min(last, std::max<i32>(0, fields->status) + 2));
}

void grey_match_gadget(HudPage& page, std::size_t gadget, bool grey) {
  if (gadget >= page.states.size()) return;
  // The flag is held twice, here and in the button's fields that state_of copied it from, and the
  // two must agree.
  page.states[gadget].grayedout = grey;
  if (auto* button = std::get_if<ButtonFields>(&page.resources.layout[gadget].fields)) button->grayedout = grey;
}

}  // namespace zq::app
