/*
 * Compares what the highest dialog shows with what it ought to show, pixel by pixel, and reports
 * through the driver. Most probes change one thing, such as the focus or a quick key, take
 * pictures before and after, and accept differences only where that thing is drawn. The others
 * build the expected face from tiles, a bitmap or a painter. Places are first worked out in the
 * dialog's own pixels and then scaled to the frame, and a dialog has to be open throughout. Panels
 * painted by a pack of pictures are compared with a fresh painter instead.
 */
#include "checks/match-dialogs/panel-probes.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "app/core/painting/sprite-files.h"
#include "app/core/text/modern-fonts.h"
#include "app/match/hud/high-resolution/hud-presentation.h"
#include "app/screens/frontend/match-dialogs.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-packages.h"
#include "app/screens/text/game-text.h"
#include "app/screens/text/interface-texts.h"
#include "base/scoped-value.h"
#include "checks/frames/pixels.h"
#include "checks/front-end/keyboard-check.h"
#include "formats/pictures/gaf.h"
#include "formats/pictures/palette.h"
#include "formats/pictures/pcx.h"
#include "present/text/game-text.h"
#include "ui/dialogs/dialog-art.h"
#include "ui/dialogs/dialog-composition.h"
#include "ui/dialogs/dialog-panel.h"
#include "ui/frontend-renderer/colours/palette-index.h"
#include "ui/gadgets/gadget-state.h"
#include "ui/screens/screen-registry.h"

namespace zq::app {
namespace {

namespace dialogs = ui::frontend_dialogs;
using dialogs::Dialog;
using ui::gui_layout::Gadget;

constexpr std::size_t ring_levels[] = {31, 28, 24, 19, 13, 6};  // of light around the focus, from the inside out

// Follows the pointer unchecked, so each probe needs an open dialog.
Dialog& top() { return *dialogs::dialog_top(); }

// In the dialogs' own pixels, before scaling.
Area area_on_frame(const Gadget& gadget) {
  const auto &panel = top().root().common, &own = gadget.common;
  return {panel.xpos + own.xpos, panel.ypos + own.ypos, own.width, own.height};
}

Area own_panel_area() {
  const auto& panel = top().root().common;
  return {panel.xpos, panel.ypos, panel.width, panel.height};
}

// Dialogs are enlarged only over a match. On the other screens one of their pixels is one pixel of
// the frame.
f64 shown_scale(Runtime& runtime) {
  return runtime.state.screen == Screen::match ? match_dialog_scale(runtime, top()) : 1.0;
}

Surface shown_frame(Runtime& runtime) {
  return runtime.state.screen == Screen::match ? composed_frame(runtime) : frame_without_cursor(runtime);
}

// The probes write to the dialog's fields directly, so the change has to be announced before the
// picture is taken.
Surface picture_anew(DialogDriver& driver) {
  dialog_changed(top());
  return driver.picture();
}

// A pack of pictures has marks of its own for the menu of a match and for the questions that it asks.
bool painted_by_pack(Runtime& runtime) {
  return runtime.state.screen == Screen::match && match_hud_painter(runtime) &&
         (top().in_column || match_question_open(runtime));
}

i32 nearest(f64 value) { return static_cast<i32>(std::lround(value)); }

// Both edges go through the same rounding, so neighbouring areas neither overlap nor leave a gap,
// though their sizes can differ. At a scale of 1.5, column 0 becomes two pixels wide and column 1
// becomes one.
Area on_frame(const Area& own, f64 scale) {
  const i32 x = first_canvas_pixel(own.x, scale), y = first_canvas_pixel(own.y, scale);
  return {x, y, first_canvas_pixel(own.x + own.width, scale) - x, first_canvas_pixel(own.y + own.height, scale) - y};
}

// The caption is in the middle of the button, and the line on the last row of its text.
Area underline_of(const Gadget& gadget, std::string_view caption, std::size_t letter) {
  const auto& panel = top().live->panel;
  const auto width_of = [&](std::string_view text) { return ui::gadget_render::text_width(panel, text); };
  const Area own = area_on_frame(gadget);
  const i32 line = ui::gadget_render::text_height(panel);
  // For a button of 100 by 20, with a caption 40 wide and letters 10 high, the caption begins at
  // column 30 and the line lies on row 13, the last of rows 4 to 13. The width of the text before
  // the key's letter is then added to the column.
  return {own.x + (own.width - width_of(caption) - 1) / 2 + 1 + width_of(caption.substr(0, letter)),
          own.y + line + (own.height - line - 1) / 2 - 1, width_of(caption.substr(letter, 1)), 1};
}

// Where the letters stand that have all of their colour.
template <class Solid>
Area solid_area(const Area& within, Solid solid) {
  // The edges start out crossed over, so the first hit sets all four. Without a hit the width and
  // height don't come out positive, and the comparison of sizes in the caller fails.
  i32 left = within.x + within.width, top = within.y + within.height, right = -1, bottom = -1;
  for (i32 y = within.y; y < within.y + within.height; ++y) {
    for (i32 x = within.x; x < within.x + within.width; ++x) {
      if (!solid(x, y)) continue;
      left = std::min(left, x), right = std::max(right, x);
      top = std::min(top, y), bottom = std::max(bottom, y);
    }
  }
  return {left, top, right - left + 1, bottom - top + 1};
}

// On an enlarged panel outline fonts write the caption anew. Its letters are looked for in the picture, and the line
// goes from where the key's own begins to where the next one does. The edge or shadow of the letters counts, too.
Area underline_of_drawn(DialogDriver& driver, const std::string& whose, const Gadget& gadget, const Area& own,
                        std::size_t letter, const Surface& picture) {
  const f64 scale = shown_scale(driver.runtime);
  // The paints list the captions that were written anew. The one wanted is the one whose box holds
  // the start of the underline in the dialog's own pixels.
  const auto& paints = driver.runtime.interface_texts.make().paints;
  const auto caption =
      std::ranges::find_if(paints, [&](const InterfaceTextPaint& paint) { return paint.box.contains(own.x, own.y); });
  driver.require(caption != paints.end(), whose + " is not one complete modern ASCII caption");
  const i32 size = present::face_pixel_size(face_base_size(caption->face), caption->scale, caption->size_percent);
  // The same text is drawn once more at its enlarged size, to learn where each character ends.
  const auto mask = modern_text_mask(caption->text, caption->face, nearest(size * scale), true);
  const std::string incomplete = whose + " has no complete modern caption metrics";
  driver.require(mask && letter < mask->character_ends.size(), incomplete);

  const Rgb ink = caption->colour;
  // Only pixels of exactly the caption's colour count, which leaves out the blended edges. The
  // picture has to be the one without the quick key, or the underline could widen the box.
  const Area drawn = solid_area(on_frame(area_on_frame(gadget), scale), [&](i32 x, i32 y) {
    const u8* pixel = pixel_at(picture, x, y);
    return pixel[0] == ink.red && pixel[1] == ink.green && pixel[2] == ink.blue;
  });
  // Full coverage in the mask matches full colour in the picture, so the two boxes can be laid
  // over each other.
  const Area letters = solid_area({0, 0, mask->width, mask->height}, [&](i32 x, i32 y) {
    return mask->coverage[static_cast<std::size_t>(y * mask->width + x)] == 255;
  });
  // If the sizes differ, the letters found are not these letters in full, and a position taken
  // from them would be wrong.
  driver.require(drawn.width == letters.width && drawn.height == letters.height, incomplete);
  // Moves the mask's origin onto the frame. Letters found at 120 that begin at 3 in the mask, with
  // an origin of 2, put the pen at 119.
  const i32 pen = drawn.x - letters.x + mask->origin_x;
  const i32 border = std::max(nearest(present::text_border(caption->scale, caption->size_percent) * scale), 1);
  const i32 beside = caption->style.outline || caption->style.shadow ? border : 0;
  // The first letter begins at the pen, a later one past the end of its neighbour and the border.
  // With ends at 10 and 18 and a border of 1, the second letter's line begins at 11 and is 8 wide.
  const i32 left = letter ? mask->character_ends[letter - 1] + beside : 0;
  return {pen + left, nearest(own.y * scale), mask->character_ends[letter] + beside - left,
          std::max(nearest(scale), 1)};
}

// `source`: in the game's own letters, else in those that the player has chosen.
void verify_quick_key(DialogDriver& driver, const std::string& label, const QuickKey& key, bool source) {
  Runtime& runtime = driver.runtime;
  const std::string whose = label + "'s " + key.button;
  // Place 0 is the panel, so a control has to be found above it.
  const i32 place = dialog_find(top(), key.button);
  driver.require(place > 0, std::string{"no control "} + key.button);
  Gadget& gadget = top().resources.layout[static_cast<std::size_t>(place)];
  auto* button = std::get_if<ui::gui_layout::ButtonFields>(&gadget.fields);
  driver.require(button && button->quickkey == key.letter, whose + " does not have the quick key " + key.letter);
  // The search minds capitals and takes the first match: in Cancel, C is found at 0 and c at 3.
  const std::size_t letter = button->text.find(key.letter);
  driver.require(letter != std::string::npos, label + "'s caption lacks its quick key");

  // Three pictures are taken: with the key, without it, and with it again. The third shows that
  // the difference comes from the key and not from something else that changed meanwhile.
  const Surface with = picture_anew(driver);
  const Surface without = [&] {
    // The key and the attribute are changed for this one picture. Both return to their old values
    // as the lambda ends, before the third picture is drawn.
    const base::ScopedValue none{button->quickkey, 0};
    const base::ScopedValue none_given{gadget.common.attribs,
                                       gadget.common.attribs | ui::gui_layout::attrib::no_quick_key};
    Surface picture = picture_anew(driver);
    if (painted_by_pack(runtime)) verify_painted_panel(driver, whose + " without a quick key", picture);
    return picture;
  }();
  const Surface again = picture_anew(driver);
  driver.require(same_shape(with, without) && same_shape(with, again),
                 whose + " quick key changes the HUD layer dimensions");
  driver.require(with.pixels == again.pixels, whose + " quick key does not restore its HUD layer");
  const std::string not_underlined =
      joined(whose, source ? " does not underline its source quick key " : " does not draw its exact live underline ",
             key.letter);
  // A pack draws its marks in its own way, so no exact line is worked out here. The whole panel is
  // compared with the painter, and the key has to change something within its button.
  if (painted_by_pack(runtime)) {
    verify_painted_panel(driver, whose, with);
    driver.require(changed_within(with, without, driver.gadget_area(key.button)), not_underlined);
    return;
  }

  const f64 scale = shown_scale(runtime);
  // Captions are written anew only on an enlarged panel with modern letters. Otherwise the line is
  // simply scaled along with the dialog.
  const bool written_anew = scale != 1 && present::game_text_settings().modern_interface;
  const Area own = underline_of(gadget, button->text, letter);
  const Area line =
      written_anew ? underline_of_drawn(driver, whose, gadget, own, letter, without) : on_frame(own, scale);
  const Area seen = line.within(with.width, with.height);
  driver.require(line.width > 0 && seen.width == line.width && seen.height == line.height,
                 joined(whose, source ? " source" : " live", " underline leaves the HUD layer"));
  // Colour 2 of the dialog's own palette, found again in the palette that is on show, where an
  // entry takes four bytes.
  const u8* colour = &top().palette[remap_palette(top().resources.palette, top().palette)[2] * std::size_t{4}];
  bool exact = true;
  for (i32 y = line.y; y < line.y + line.height; ++y) {
    for (i32 x = line.x; x < line.x + line.width; ++x) exact &= std::equal(colour, colour + 3, pixel_at(with, x, y));
  }
  // In the game's own letters a wrong line is reported here. In the player's letters the pixels
  // outside the line are counted first, and the last condition reports the line.
  driver.require(exact || !source, not_underlined);
  const u64 outside = changed_outside(with, without, {line});
  driver.require(!outside, joined(whose, " quick key changes ", outside, " pixels outside its underline"));
  // The right colour is not enough, as those pixels might have had it before. The key has to have
  // changed them.
  driver.require(exact && changed_within(with, without, line), not_underlined);
}

// What the rings around the focus make of the face, at a place of the dialogs' picture.
u8 ringed(u8 index, const Area& focus, i32 x, i32 y) {
  // Distances count from 0 just outside the focus. For a focus from column 50 that is 20 wide,
  // column 47 is at 2 and column 70 at 0. Inside it both distances are negative.
  const i32 across = std::max(focus.x - 1 - x, x - focus.x - focus.width);
  const i32 down = std::max(focus.y - 1 - y, y - focus.y - focus.height);
  const auto ring = static_cast<std::size_t>(std::max(across, down));
  // A negative distance turns into a huge unsigned number, so a place inside the focus keeps its
  // colour, just as one beyond the last ring does. An area without width means that nothing has
  // the focus.
  if (!focus.width || ring >= std::size(ring_levels)) return index;
  const auto& light = dialogs::current_dialog_art()->light;
  // On the diagonal of a corner two edges meet and the light is applied twice. A place three
  // pixels out both ways is in ring 2, so its colour goes through row 24 of the table two times.
  for (i32 edges = across == down ? 2 : 1; edges > 0; --edges) index = light[ring_levels[ring] * 256 + index];
  return index;
}

// A label has no ground of its own: beside its text, the face shows.
Area covered_by(const Gadget& gadget) {
  constexpr i32 around_text = 4;
  const i32 rim = present::game_text_settings().modern_interface ? 2 : 0;  // dark, around the letters of outline fonts
  Area area = area_on_frame(gadget);
  if (std::holds_alternative<ui::gui_layout::TextBoxFields>(gadget.fields)) return area.grown(rim);
  // Adds one column for a list box and none for other gadgets.
  area.width += std::holds_alternative<ui::gui_layout::ListBoxFields>(gadget.fields);  // as its chosen row is lit
  if (!std::holds_alternative<ui::gui_layout::LabelFields>(gadget.fields)) return area;
  auto& panel = top().live->panel;
  const i32 width = ui::gadget_render::text_width(panel, gadget_text_by_name(panel, gadget.common.name).value_or(""));
  // For a label 200 wide with a text of 60, 132 columns are spare. Centred, the area moves right
  // by 66 and keeps 68 columns; at the left it keeps the first 68. If the text is too long,
  // nothing is cut off.
  const i32 spare = std::max(area.width - width - 2 * around_text, 0);
  // A label set to the right keeps its whole width, so the face beside its text is not compared.
  if (gadget.common.attribs & ui::gui_layout::attrib::right) return area;
  if (gadget.common.attribs & ui::gui_layout::attrib::centre) area.x += spare / 2;
  area.width -= spare;
  return area.grown(rim);
}

// While no button has the focus, the rings show which one Enter presses.
Area ringed_area() {
  const auto& layout = top().resources.layout;
  const auto area = [&](i32 index) {
    // Index 0 or below stands for no gadget, and a gadget that is no button has no rings. Both
    // give an empty area.
    if (index < 1) return Area{};
    const Gadget& gadget = layout[static_cast<std::size_t>(index)];
    return std::holds_alternative<ui::gui_layout::ButtonFields>(gadget.fields) ? area_on_frame(gadget) : Area{};
  };
  const i32 focus = top().live->panel.owner->focus;
  const Area focused = area(focus);
  // With nothing in focus there are no rings at all. The default button is looked up only when the
  // focus is on a gadget of another kind.
  if (focused.width || focus < 1) return focused;
  return area(dialog_find(top(), std::get<ui::gui_layout::PanelFields>(top().root().fields).crdefault));
}

// All are of the palette. The edges of outline fonts are blended, so it is looked at in the game's own letters.
void verify_colours(DialogDriver& driver, const std::string& label) {
  const Surface frame = [&] {
    const base::ScopedValue own_letters{driver.runtime.text_hooks.make().classic_text, true};
    return picture_anew(driver);
  }();
  const Area shown = driver.panel_area();
  ui::frontend_renderer::PaletteIndex nearest;
  nearest.use(top().palette);
  i64 foreign = 0;
  for (i32 y = shown.y; y < shown.y + shown.height; ++y) {
    for (i32 x = shown.x; x < shown.x + shown.width; ++x) {
      const u8* pixel = pixel_at(frame, x, y);
      // The nearest entry of the palette has to be the pixel's very colour, else the pixel is
      // foreign.
      foreign += !std::equal(pixel, pixel + 3, nearest.colour(nearest(pixel)));
    }
  }
  // Draws the dialog once more with the letters as they were set before, so the next probe doesn't
  // find the others in the picture.
  picture_anew(driver);
  driver.require(!foreign, joined(label, " panel shows ", foreign, " pixels outside the palette below"));
}

// Looks at every pixel that the panel has in the frame. `expected` answers an index of the palette for a place in the
// panel, or nothing where it may show anything. `too_few`: what it means when that is so for most; empty when it counts
// as a difference.
template <class Expected>
void verify_face(DialogDriver& driver, const std::string& label, const std::string& differs, const std::string& too_few,
                 Expected expected) {
  const Area shown = driver.panel_area(), panel = own_panel_area(), focus = ringed_area();
  const Surface frame = shown_frame(driver.runtime);
  const f64 scale = shown_scale(driver.runtime);
  const Area seen = shown.within(frame.width, frame.height);
  driver.require(seen.width == shown.width && seen.height == shown.height,
                 label + " panel does not fit the frame or its bitmap");
  // What gadgets cover is left out of the comparison, because only the face behind them can be
  // foretold.
  std::vector<Area> covered;
  for (const Gadget& gadget : std::span{top().resources.layout}.subspan(1)) {
    if (gadget.common.active) covered.push_back(covered_by(gadget));
  }
  ui::frontend_renderer::PaletteIndex nearest;
  nearest.use(top().palette);
  i64 compared = 0, wrong = 0;
  for (i32 row = shown.y; row < shown.y + shown.height; ++row) {
    for (i32 column = shown.x; column < shown.x + shown.width; ++column) {
      const u8* pixel = pixel_at(frame, column, row);
      // Leads from the frame back to the dialog's own pixel, the reverse of the scaling of areas.
      // At a scale of 1.5, column 5 belongs to column 3.
      const i32 x = trunc_i32(column / scale), y = trunc_i32(row / scale);
      if (std::ranges::any_of(covered, [&](const Area& area) { return area.contains(x, y); })) continue;
      // The expectation is asked for a place in the panel, while the rings need the place among
      // the dialogs.
      const std::optional<u8> index = expected(x - panel.x, y - panel.y);
      if (!index) continue;
      ++compared;
      // The rings work on indices, so the light is applied to the index first and the colours are
      // compared afterwards.
      const u8 lit = ringed(nearest(&top().palette[*index * 4u]), focus, x, y);
      wrong += !std::equal(pixel, pixel + 3, &top().palette[lit * 4u]);
    }
  }
  // More than half of the panel has to be compared, or a few matching pixels would pass for a
  // matching face. On a panel of 300 by 200 that means more than 30000 pixels.
  const bool enough = compared > i64{shown.width} * shown.height / 2;
  driver.require(enough || too_few.empty(), label + too_few);
  driver.require(enough && !wrong, joined(label, differs, wrong, " of ", compared, " pixels"));
  // This draws the dialog anew in other letters, so it comes after the frame has been compared.
  verify_colours(driver, label);
}

std::vector<formats::gaf::RenderedFrame> back_tiles(DialogDriver& driver) {
  formats::gaf::Archive art;
  append_gaf_file(driver.runtime, art, "anims/commongui.gaf");
  const auto* sequence = gaf_sequence(art, "BackTile");
  driver.require(sequence && sequence->frames.size() >= 9, "the common GUI art has no BackTile");
  std::vector<formats::gaf::RenderedFrame> tiles;
  for (const auto& frame : std::span{sequence->frames}.first(9)) {
    auto tile = formats::gaf::render_normal(frame);
    driver.require(tile.value.has_value(), "a BackTile frame does not render");
    tiles.push_back(std::move(*tile.value));
    // Width and height are both held against the width of the first tile, which makes each tile
    // square and of the same size.
    driver.require(tiles.back().width == tiles[0].width && tiles.back().height == tiles[0].width,
                   "the BackTile frames are not square tiles of one size");
  }
  return tiles;
}

}  // namespace

// Draws the layer at the size at which the dialogs were placed, without enlarging it, and keeps
// three of the four bytes of each pixel.
Surface dialogs_picture() {
  const auto width = static_cast<u32>(top().placed_width), height = static_cast<u32>(top().placed_height);
  const std::vector<u8> layer = dialogs::dialog_draw_layer(width, height);
  Surface picture{width, height, std::vector<u8>(layer.size() / 4 * 3)};
  for (std::size_t i = 0; i < layer.size() / 4; ++i) std::copy_n(&layer[i * 4], 3, &picture.pixels[i * 3]);
  return picture;
}

// Takes the frame back to the dialogs' own size, so that pictures of an enlarged dialog can be
// compared in its own pixels. Each one is read from the first frame pixel that shows it: at a
// scale of 1.5, column 3 comes from column 5. Outside the panel the picture stays black.
Surface shown_dialogs(Runtime& runtime) {
  const Surface frame = shown_frame(runtime);
  const f64 scale = shown_scale(runtime);
  Surface picture{static_cast<u32>(top().placed_width), static_cast<u32>(top().placed_height), {}};
  picture.pixels.resize(std::size_t{picture.width} * picture.height * 3);
  const Area panel = own_panel_area().within(picture.width, picture.height);
  for (i32 y = panel.y; y < panel.y + panel.height; ++y) {
    for (i32 x = panel.x; x < panel.x + panel.width; ++x) {
      const i32 column = first_canvas_pixel(x, scale), row = first_canvas_pixel(y, scale);
      if (!whole_area(frame).contains(column, row)) continue;
      std::copy_n(pixel_at(frame, column, row), 3, pixel_at(picture, x, y));
    }
  }
  return picture;
}

// A gadget that is not shown gives an empty area.
Area own_gadget_area(std::string_view gadget) {
  const Gadget* found = panel_gadget(gadget);
  return found ? area_on_frame(*found) : Area{};
}

void verify_quick_keys(DialogDriver& driver, const std::string& label, std::initializer_list<QuickKey> keys) {
  // Called for the placement that it does, not for the rectangle. The probes below read places
  // straight from the dialog.
  open_panel_rect(driver.runtime);
  // Asked before the letters are switched for a while, as it decides whether a second look in the
  // player's letters is due.
  const bool own_letters = !modern_interface_typography(driver.runtime);
  for (const QuickKey& key : keys) {
    {
      const base::ScopedValue source{driver.runtime.text_hooks.make().classic_text, true};
      verify_quick_key(driver, label, key, true);
    }
    // The letters have just changed back, and the dialog has to be drawn with them even if no
    // second look follows.
    dialog_changed(top());
    if (!own_letters) verify_quick_key(driver, label, key, false);
  }
}

void verify_focus(DialogDriver& driver, const std::string& label, const char* gadget) {
  Runtime& runtime = driver.runtime;
  open_panel_rect(runtime);
  const i32 place = dialog_find(top(), gadget);
  driver.require(place > 0 && top().focus == place, label + " does not give " + gadget + " the focus");
  // Both pictures are taken in the same way, so they differ by the focus alone. For a pack the
  // whole panel is also compared with the painter, which is told which gadget has the focus at
  // that moment.
  const auto look = [&] {
    const Surface picture = picture_anew(driver);
    if (!painted_by_pack(runtime)) return shown_dialogs(runtime);
    verify_painted_panel(driver, label, picture);
    return picture;
  };
  const Surface unfocused = [&] {
    // Focus 0 means none. The old focus is back when the lambda ends, before the second picture.
    const base::ScopedValue none{top().focus, 0};
    return look();
  }();
  const Surface focused = look();
  if (painted_by_pack(runtime)) {
    const Area own = driver.gadget_area(gadget);
    const u64 wrong = changed_outside(unfocused, focused, {own});
    driver.require(changed_within(unfocused, focused, own) && !wrong,
                   joined(label, " rings ", gadget, " wrongly at ", wrong, " pixels"));
    return;
  }
  const Area own = own_gadget_area(gadget), panel = own_panel_area();
  u64 rings = 0;
  const u64 wrong = differing_focus(focused, unfocused, {own.x, own.y, own.width, own.height},
                                    {panel.x, panel.y, panel.width, panel.height}, top().palette,
                                    dialogs::current_dialog_art()->light, rings);
  // Rings have to have been found as well, or two equal pictures would pass.
  driver.require(rings && !wrong, joined(label, " rings ", gadget, " wrongly at ", wrong, " pixels"));
}

void verify_tiled_face(DialogDriver& driver, const std::string& label) {
  const auto tiles = back_tiles(driver);
  const i32 side = tiles[0].width;
  const Area panel = own_panel_area();
  // The last tile is laid back from the far edge, so a panel smaller than one tile would put its
  // start before the panel.
  driver.require(side <= panel.width && side <= panel.height, label + " is smaller than a BackTile frame");
  // The right column always ends the face, the lower row only where the tiles don't come out even.
  const auto tile_at = [side](i32 at, i32 length, bool ends) {
    // Answers which tile of a row or column covers a place, and where in that tile it lies. With
    // tiles of 64 on a length of 200, place 10 is in tile 0 at 10, place 100 in tile 1 at 36, and
    // place 140 in the end tile at 4, because that one starts at 136.
    return ends && at >= length - side ? std::pair{2, at - (length - side)} : std::pair{i32{at >= side}, at % side};
  };
  verify_face(driver, label, " differs from its BackTile face at ", " has too few face pixels to compare",
              [&](i32 x, i32 y) {
                const auto [column, tile_x] = tile_at(x, panel.width, true);
                const auto [row, tile_y] = tile_at(y, panel.height, panel.height % side != 0);
                // The nine tiles are stored row by row: the middle one of the lowest row is tile
                // 7.
                const auto& tile = tiles[static_cast<std::size_t>(3 * row + column)];
                const auto i = static_cast<std::size_t>(tile_y * side + tile_x);
                // Where the tile's mask is empty, nothing is expected and the pixel is not
                // counted.
                return tile.mask[i] ? std::optional{tile.pixels[i]} : std::nullopt;
              });
}

// Paints the panel with a painter opened just for this and holds the frame against it, pixel by
// pixel. The focus and the quick keys are read from the dialog as it stands, so a caller that has
// changed them for a moment gets the matching expectation.
void verify_painted_panel(DialogDriver& driver, const std::string& label, const Surface& frame) {
  namespace renderer = ui::frontend_renderer;
  const Area shown = driver.panel_area(), panel = own_panel_area();
  std::string problem;
  const auto painter = renderer::PresentationHud::open(problem);
  driver.require(painter != nullptr, label + " cannot open its native painter: " + problem);
  renderer::ScreenResources screen;
  screen.layout = top().resources.layout;
  std::vector<renderer::ButtonPresentation> buttons;
  for (std::size_t i = 1; i < screen.layout.size(); ++i) {
    Gadget& gadget = screen.layout[i];
    const Area place = area_on_frame(gadget);
    // The painter is given places among the dialogs, so the panel's own place is added to each
    // gadget's.
    gadget.common.xpos = static_cast<i16>(place.x);
    gadget.common.ypos = static_cast<i16>(place.y);
    // Each gadget gets an entry, in the order of the layout, though only buttons have a quick key
    // to fill in.
    renderer::ButtonPresentation& look = buttons.emplace_back();
    look.gadget = gadget.common.name;
    look.focused = std::cmp_equal(top().focus, i);
    const auto* button = std::get_if<ui::gui_layout::ButtonFields>(&gadget.fields);
    if (!button) continue;
    driver.require(!button->text.empty(), label + " has an empty choice caption");
    look.quick_key = button->quickkey;
  }
  const auto regions = painter->draw_panel(
      screen, buttons, {{panel.x, panel.y, panel.width, panel.height}, {shown.x, shown.y, shown.width, shown.height}});
  driver.require(regions.size() == 1, label + " has no complete native panel frame");
  const Surface& painted = regions.front().surface;
  const std::string differs = label + " differs from its exact native panel frame";
  // The sizes have to agree before the loop, which walks both pictures with the same steps.
  driver.require(std::cmp_equal(painted.width, shown.width) && std::cmp_equal(painted.height, shown.height), differs);
  // The pause menu's settings button is left out of the comparison.
  const Area settings = driver.shows_pause_menu() ? driver.settings_button() : Area{};
  for (i32 y = 0; y < shown.height; ++y) {
    for (i32 x = 0; x < shown.width; ++x) {
      const u8* expected = pixel_at(painted, x, y);
      driver.require(settings.contains(shown.x + x, shown.y + y) ||
                         std::equal(expected, expected + 3, pixel_at(frame, shown.x + x, shown.y + y)),
                     differs);
    }
  }
}

// Looks for a title in a strip of 12 rows just inside the rim: on a panel 200 wide it has 188
// columns. The strip's first pixel is taken as the ground, and at least 40 others have to differ
// from it. It tells that something is written there, not what.
void verify_painted_title(DialogDriver& driver, const std::string& label, const Surface& frame) {
  constexpr i32 rim = 6, rows = 12, least_pixels = 40;
  const Area panel = driver.panel_area();
  const Area title = Area{panel.x + rim, panel.y + rim, panel.width - 2 * rim, rows}.within(frame.width, frame.height);
  const u8* ground = pixel_at(frame, title.x, title.y);
  i32 letters = 0;
  for (i32 y = title.y; y < title.y + title.height; ++y) {
    for (i32 x = title.x; x < title.x + title.width; ++x) {
      letters += !std::equal(ground, ground + 3, pixel_at(frame, x, y));
    }
  }
  driver.require(letters >= least_pixels, label + " has no title");
}

void verify_backdrop(DialogDriver& driver, const std::string& label, const Image& backdrop) {
  const Area panel = own_panel_area();
  // A bitmap larger than the panel will do: its upper left part is what gets compared.
  driver.require(backdrop.width >= panel.width && backdrop.height >= panel.height && !backdrop.indices.empty(),
                 label + " panel does not fit the frame or its bitmap");
  verify_face(driver, label, " backdrop differs from its bitmap in the palette below at ", "", [&](i32 x, i32 y) {
    return std::optional{backdrop.indices[static_cast<std::size_t>(y * backdrop.width + x)]};
  });
}

// Presses a button, moves off it and lets go, which must not set it off. The caller says what
// still open means, since that depends on what the button would do.
void check_press_released_away(DialogDriver& driver, const std::string& label, const char* button,
                               const std::function<bool()>& still_open) {
  Runtime& runtime = driver.runtime;
  const auto require = [&](bool fulfilled, const char* text) {
    if (!fulfilled) throw std::runtime_error(joined(button, " ", text, " ", label));
  };
  require(panel_gadget(button), "is not shown");
  const MapPoint centre = middle_of(panel_gadget_rect(runtime, button)), away{0, 0};
  const Area own = own_gadget_area(button);
  send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, centre);
  // The pointer is on the button before this picture, so the change found later comes from the
  // press and not from the hovering.
  const Surface hovered = shown_dialogs(runtime);
  send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_DOWN, centre, SDL_BUTTON_LEFT);
  // Gives a button that acts on its press the time to do so.
  for (i32 frame = 0; frame < 3; ++frame) tick_screen_packages(runtime);
  require(still_open(), "acted on its press");
  require(changed_within(hovered, shown_dialogs(runtime), own), "is not drawn pressed while held");
  send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, away);
  // The corner has to be outside the button, or the release there would be an ordinary click.
  require(!own.contains(away.x, away.y), "is under the screen's corner");
  require(!changed_within(hovered, shown_dialogs(runtime), own), "stays drawn pressed once the pointer leaves it");
  send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_UP, away, SDL_BUTTON_LEFT);
  // The release needs a tick to take effect before the last look.
  tick_screen_packages(runtime);
  require(still_open(), "acted on a release away from it");
}

}  // namespace zq::app
