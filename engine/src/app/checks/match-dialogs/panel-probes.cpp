/*
 * Checks the dialog on top of the stack by the pixels it draws and by its answer to the pointer.
 * The dialog layer is drawn into a picture of three bytes per pixel. Some probes change one field,
 * draw again and look at where the two pictures differ, while the face probes compare the panel
 * with the palette colours its art should give. A dialog has to be open before any probe runs, and
 * failures are raised through the driver with the caller's label in the text.
 */
#include "app/checks/match-dialogs/panel-probes.h"

#include <algorithm>
#include <optional>

#include "app/checks/front-end/keyboard-check.h"
#include "app/frontend/screen-registry.h"
#include "app/scene/effect-sprites.h"
#include "base/scoped-value.h"
#include "formats/gaf.h"
#include "formats/pcx.h"
#include "ui/dialogs/dialog-art.h"
#include "ui/dialogs/dialog-composition.h"
#include "ui/dialogs/dialog-panel.h"

namespace zq::app {
namespace {

namespace dialogs = ui::frontend_dialogs;
using dialogs::Dialog;
using ui::gui_layout::Gadget;

constexpr i32 ring_margin = 6;  // around a gadget with the focus, and more than the frame of a list

Dialog& top() { return *dialogs::dialog_top(); }

// A gadget's position is relative to its panel, so the two are added to get its place in the
// frame.
Area area_on_frame(const Gadget& gadget) {
  const auto &panel = top().root().common, &own = gadget.common;
  return {panel.xpos + own.xpos, panel.ypos + own.ypos, own.width, own.height};
}

Area own_panel_area() {
  const auto& panel = top().root().common;
  return {panel.xpos, panel.ypos, panel.width, panel.height};
}

// Answers the first of three bytes and checks no bounds, so callers clip their area to the picture
// first.
const u8* colour_at(const Surface& picture, i32 x, i32 y) {
  return &picture.pixels[(static_cast<std::size_t>(y) * picture.width + static_cast<std::size_t>(x)) * 3];
}

// Marking the dialog as changed comes first, because the probes alter its fields in place and need
// the new drawing to show that.
Surface picture_anew() {
  dialog_changed(top());
  return dialogs_picture();
}

// The smallest area with all that differs.
Area difference(const Surface& a, const Surface& b) {
  // The box starts inside out, and right stays -1 if nothing differs, which gives an empty area.
  // Differences at x 10 to 14 on row 30 alone give {10, 30, 5, 1}. Both pictures must have the
  // same size.
  i32 left = static_cast<i32>(a.width), top = static_cast<i32>(a.height), right = -1, bottom = -1;
  const Area panel = own_panel_area().within(a.width, a.height);
  for (i32 y = panel.y; y < panel.y + panel.height; ++y) {
    for (i32 x = panel.x; x < panel.x + panel.width; ++x) {
      if (std::equal(colour_at(a, x, y), colour_at(a, x, y) + 3, colour_at(b, x, y))) continue;
      left = std::min(left, x), right = std::max(right, x);
      top = std::min(top, y), bottom = std::max(bottom, y);
    }
  }
  return right < 0 ? Area{} : Area{left, top, right - left + 1, bottom - top + 1};
}

// Draws the button as it is, without its quick key, and without its caption. The first two
// pictures differ by the underline alone, the last two by the caption's ink, and from the ink
// follows where the letter and so its underline should be.
void verify_quick_key(DialogDriver& driver, const std::string& label, const QuickKey& key) {
  const std::string whose = label + "'s " + key.button;
  const i32 place = dialog_find(top(), key.button);
  driver.require(place > 0, std::string{"no control "} + key.button);
  Gadget& gadget = top().resources.layout[static_cast<std::size_t>(place)];
  auto* button = std::get_if<ui::gui_layout::ButtonFields>(&gadget.fields);
  driver.require(button && button->quickkey == key.letter, whose + " does not have the quick key " + key.letter);
  const std::string caption = button->text;
  // The first match counts and case matters, so the key has to be written as it stands in the
  // caption.
  const std::size_t letter = caption.find(key.letter);
  driver.require(letter != caption.npos, label + "'s caption lacks its quick key");

  const Surface with = picture_anew();
  const Surface without = [&] {
    // The scoped values last until the picture has been drawn and returned, then the button has
    // its key and attributes back. The comparison after this block relies on that.
    const base::ScopedValue none{button->quickkey, 0};
    const base::ScopedValue none_given{gadget.common.attribs,
                                       gadget.common.attribs | ui::gui_layout::attrib::no_quick_key};
    return picture_anew();
  }();
  driver.require(!differing_pixels(with, picture_anew()), whose + " quick key does not restore its picture");

  const Surface blank = [&] {
    const base::ScopedValue none{button->text, ""};
    return picture_anew();
  }();
  // The caption is back in the field by now, but the last drawing was made without it, so the
  // dialog is marked once more.
  dialog_changed(top());

  // Outline fonts have other widths than the game's own, in much the same proportions.
  const Area line = difference(with, without), ink = difference(without, blank), own = area_on_frame(gadget);
  // At least 1, since the next two lines divide by it and a caption may measure no width.
  const i32 whole = std::max(dialog_text_width(top(), caption), 1);
  // Scales measured widths to drawn ones. For a caption measured 40 wide with 60 pixels of ink, 10
  // units before the letter put its start at ink.x + 15, and a letter of 8 units becomes 12 pixels
  // wide.
  const i32 start = ink.x + dialog_text_width(top(), caption.substr(0, letter)) * ink.width / whole;
  const i32 width = dialog_text_width(top(), caption.substr(letter, 1)) * ink.width / whole;
  driver.require(line.height <= 1, whose + " quick key changes pixels outside its underline");
  // Leaves room for rounding and for the font: a letter of 12 pixels allows an underline of up to
  // 24, starting at most 7 from the reckoned place. It must also lie in the lower half of the
  // button.
  driver.require(line.width > 0 && line.width <= 2 * width && std::abs(line.x - start) <= width / 2 + 1 &&
                     line.y > own.y + own.height / 2 && line.y < own.y + own.height,
                 joined(whose, " does not underline its quick key ", key.letter, ": ", line.width, " pixels at ",
                        line.x, ",", line.y, " for ", width, " at ", start));
}

// `expected` answers an index of the palette for a place in the panel, or nothing where it may show anything.
template <class Expected>
void verify_face(DialogDriver& driver, const std::string& label, const char* what, Expected expected) {
  const Surface picture = dialogs_picture();
  const Area panel = own_panel_area();
  // Clipping must take nothing off the panel, as the loops below read the picture at every place
  // of it without a check of bounds.
  driver.require(panel.within(picture.width, picture.height).width == panel.width &&
                     panel.within(picture.width, picture.height).height == panel.height,
                 label + " panel does not fit the frame");
  std::vector<Area> covered;
  // Place 0 of the layout is the panel itself. Counted as covered, it would leave no face to
  // compare.
  for (const Gadget& gadget : std::span{top().resources.layout}.subspan(1)) {
    // The margin also keeps the focus ring, which is drawn outside its gadget, from counting as a
    // wrong face.
    if (gadget.common.active) covered.push_back(area_on_frame(gadget).grown(ring_margin));
  }
  i64 compared = 0, wrong = 0;
  for (i32 y = panel.y; y < panel.y + panel.height; ++y) {
    for (i32 x = panel.x; x < panel.x + panel.width; ++x) {
      if (std::ranges::any_of(covered, [&](const Area& area) { return area.contains(x, y); })) continue;
      const std::optional<u8> index = expected(x - panel.x, y - panel.y);
      if (!index) continue;
      ++compared;
      // A palette entry takes four bytes, of which the first three are compared.
      wrong += !std::equal(colour_at(picture, x, y), colour_at(picture, x, y) + 3, &top().palette[*index * 4u]);
    }
  }
  // Without a lower bound, a panel full of gadgets would pass with nothing compared. A panel of
  // 200 by 100 needs more than 4000 pixels.
  driver.require(compared > i64{panel.width} * panel.height / 5, label + " has too few face pixels to compare");
  driver.require(!wrong, joined(label, " differs from its ", what, " at ", wrong, " of ", compared, " pixels"));
}

// Renders the first nine frames, three rows of three, which verify_tiled_face lays out again by
// itself.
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
    // The first tile's width is the measure for all nine, itself included, because the face is
    // reckoned with a single side length for both directions.
    driver.require(tiles.back().width == tiles[0].width && tiles.back().height == tiles[0].width,
                   "the BackTile frames are not square tiles of one size");
  }
  return tiles;
}

}  // namespace

// The layer has four bytes per pixel and the picture three, so the fourth is dropped. The size is
// the one in which the top dialog was placed.
Surface dialogs_picture() {
  const auto width = static_cast<u32>(top().placed_width), height = static_cast<u32>(top().placed_height);
  const std::vector<u8> layer = dialogs::dialog_draw_layer(width, height);
  Surface picture{width, height, std::vector<u8>(layer.size() / 4 * 3)};
  for (std::size_t i = 0; i < layer.size() / 4; ++i) std::copy_n(&layer[i * 4], 3, &picture.pixels[i * 3]);
  return picture;
}

// Answers an empty area if the panel has no such gadget, so callers that need it must check
// beforehand.
Area own_gadget_area(std::string_view gadget) {
  const Gadget* found = panel_gadget(gadget);
  return found ? area_on_frame(*found) : Area{};
}

void verify_quick_keys(DialogDriver& driver, const std::string& label, std::initializer_list<QuickKey> keys) {
  open_panel_rect(driver.runtime);
  for (const QuickKey& key : keys) verify_quick_key(driver, label, key);
}

void verify_focus(DialogDriver& driver, const std::string& label, const char* gadget) {
  open_panel_rect(driver.runtime);
  const i32 place = dialog_find(top(), gadget);
  driver.require(place > 0 && top().focus == place, label + " does not give " + gadget + " the focus");
  const Surface unfocused = [] {
    // Place 0 is the panel and no control, so this picture has no ring to show.
    const base::ScopedValue none{top().focus, 0};
    return picture_anew();
  }();
  const Area own = own_gadget_area(gadget), panel = own_panel_area();
  u64 rings = 0;
  const u64 wrong = differing_focus(picture_anew(), unfocused, {own.x, own.y, own.width, own.height},
                                    {panel.x, panel.y, panel.width, panel.height}, top().palette,
                                    dialogs::current_dialog_art()->light, rings);
  // Both counts are needed: wrong tells of pixels that are not as expected, and rings, filled in
  // by the comparison, must show that a ring was found at all.
  driver.require(rings && !wrong, joined(label, " rings ", gadget, " wrongly at ", wrong, " pixels"));
}

void verify_tiled_face(DialogDriver& driver, const std::string& label) {
  const auto tiles = back_tiles(driver);
  const i32 side = tiles[0].width;
  const Area panel = own_panel_area();
  driver.require(side <= panel.width && side <= panel.height, label + " is smaller than a BackTile frame");
  // The right column always ends the face, the lower row only where the tiles don't come out even.
  const auto tile_at = [side](i32 at, i32 length, bool ends) {
    return ends && at >= length - side ? std::pair{2, at - (length - side)} : std::pair{i32{at >= side}, at % side};
  };
  verify_face(driver, label, "BackTile face", [&](i32 x, i32 y) {
    const auto [column, tile_x] = tile_at(x, panel.width, true);
    const auto [row, tile_y] = tile_at(y, panel.height, panel.height % side != 0);
    const auto& tile = tiles[static_cast<std::size_t>(3 * row + column)];
    const auto i = static_cast<std::size_t>(tile_y * side + tile_x);
    // A pixel outside the tile's mask has no colour of its own, so it is left out of the
    // comparison.
    return tile.mask[i] ? std::optional{tile.pixels[i]} : std::nullopt;
  });
}

void verify_backdrop(DialogDriver& driver, const std::string& label, const Image& backdrop) {
  const Area panel = own_panel_area();
  driver.require(backdrop.width >= panel.width && backdrop.height >= panel.height && !backdrop.indices.empty(),
                 label + " panel does not fit its bitmap");
  verify_face(driver, label, "bitmap in the palette below", [&](i32 x, i32 y) {
    // Rows are counted by the bitmap's width and not the panel's, since the bitmap may be larger;
    // its top left part is what shows.
    return std::optional{backdrop.indices[static_cast<std::size_t>(y * backdrop.width + x)]};
  });
}

// Holds that a button acts only when it is released over itself. The caller's still_open must turn
// false as soon as the button has acted.
void check_press_released_away(DialogDriver& driver, const std::string& label, const char* button,
                               const std::function<bool()>& still_open) {
  Runtime& runtime = driver.runtime;
  const auto require = [&](bool fulfilled, const char* text) {
    driver.require(fulfilled, joined(button, " ", text, " ", label));
  };
  require(panel_gadget(button), "is not shown");
  // The far corner of the frame serves as the place away from the button, so the button must not
  // reach it.
  const MapPoint centre = middle_of(panel_gadget_rect(runtime, button)), away{0, 0};
  const Area own = own_gadget_area(button);
  send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, centre);
  // Taken with the pointer already on the button, so that the next comparison shows the effect of
  // the press and not of the hovering.
  const Surface hovered = dialogs_picture();
  send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_DOWN, centre, SDL_BUTTON_LEFT);
  // A few frames pass while the button is held, so that an action started by the press would have
  // come through by the next line.
  for (i32 frame = 0; frame < 3; ++frame) tick_screen_packages(runtime);
  require(still_open(), "acted on its press");
  require(changed_within(hovered, dialogs_picture(), own), "is not drawn pressed while held");
  send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, away);
  // Compared with the hovered picture, so a button that looks different when merely hovered would
  // fail here as well.
  require(!changed_within(hovered, dialogs_picture(), own), "stays drawn pressed once the pointer leaves it");
  send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_UP, away, SDL_BUTTON_LEFT);
  tick_screen_packages(runtime);
  require(still_open(), "acted on a release away from it");
}

}  // namespace zq::app
