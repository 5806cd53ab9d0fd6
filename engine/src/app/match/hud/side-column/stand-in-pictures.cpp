/*
 * Makes button pictures for units whose own art is missing from a loaded page. Each gadget of the
 * layout is tested by lacks_picture; those that pass get the unit's PCX picture or, failing that,
 * the shared plain button, scaled to the size of the gadget. The results form an archive whose
 * sequences bear the names of the gadgets. The page is changed on the way, as a button that falls
 * back to plain art may be given a text.
 */
#include "app/match/hud/side-column/stand-in-pictures.h"

#include <algorithm>

#include "app/core/runtime/runtime.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/setup/match-content.h"
#include "assets/store/asset-store.h"
#include "base/ascii.h"
#include "data/asset-files.h"
#include "data/data-layout.h"
#include "data/definitions/units.h"
#include "formats/pictures/pcx.h"
#include "ui/gadgets/gadget-kinds.h"
#include "ui/hud/orders/build-buttons.h"

namespace zq::app {
namespace {

using formats::gaf::Frame;
using formats::gaf::Sequence;
using ui::gui_layout::ButtonFields;
using ui::gui_layout::Gadget;

constexpr std::size_t states = 3;  // at rest, pressed, greyed

bool has_sequence(const HudPage& page, std::string_view name) {
  const auto named = [&](const Sequence& sequence) { return base::same_letters(sequence.name, name); };
  return std::ranges::any_of(page.resources.sprites.sequences, named) ||
         std::ranges::any_of(page.resources.shared_sprites.sequences, named);
}

// The cheap tests come first. A gadget without an area is refused here, so fitted never divides by
// a width or height of zero.
bool lacks_picture(Runtime& runtime, const HudPage& page, const Gadget& gadget) {
  const auto& common = gadget.common;
  const auto& units = match_content(runtime).units;
  if (!(common.commonattribs & ui::hud::builds_unit) || common.width <= 0 || common.height <= 0) return false;
  if (!data::defs::unit_defs_type_id(units.records.data(), units.count, common.name)) return false;
  // A gadget can have its art in a file of its own instead of the page's archives, so both places
  // have to be checked.
  if (common.gaffile && runtime.assets.file_size("anims/" + common.name + "_gadget.gaf")) return false;
  return !has_sequence(page, common.name);
}

// The picture in the size of the button.
Frame fitted(const Gadget& gadget, i32 width, i32 height, std::span<const u8> pixels, std::span<const u8> mask) {
  Frame frame;
  frame.width = static_cast<u16>(gadget.common.width);
  frame.height = static_cast<u16>(gadget.common.height);
  for (i32 y = 0; y < frame.height; ++y) {
    for (i32 x = 0; x < frame.width; ++x) {
      // Takes the nearest source pixel up and to the left. The row is rounded down before it is
      // multiplied by the width, or the index would slip sideways. With a source of 96 by 96 and a
      // button of 64 by 64, pixel (10, 10) reads row 15 and column 15, which is index 15 * 96 + 15
      // = 1455.
      const auto from = static_cast<std::size_t>(y * height / frame.height * width + x * width / frame.width);
      frame.pixels.push_back(pixels[from]);
      // An empty mask means that the source is opaque throughout.
      frame.mask.push_back(mask.empty() ? u8{1} : mask[from]);
    }
  }
  return frame;
}

std::optional<Frame> unit_picture(Runtime& runtime, const Gadget& gadget) {
  const auto file = data::defs::try_read_or_warn(
      runtime.assets, data::defs::data_path(data::defs::DataDirectory::unitpics, gadget.common.name + ".PCX"));
  if (!file) return {};
  const auto image = decode_pcx(file->bytes);
  if (!image || image.value->indices.empty()) return {};
  return fitted(gadget, image.value->width, image.value->height, image.value->indices, {});
}

std::optional<Frame> plain_button(const HudPage& page, const Gadget& gadget) {
  for (const Sequence& sequence : page.resources.shared_sprites.sequences) {
    // An empty sequence or a frame that can't be rendered doesn't end the search; a later sequence
    // of the same name may still serve.
    if (!base::same_letters(sequence.name, "BUTTONS0") || sequence.frames.empty()) continue;
    const auto art = formats::gaf::render_normal(sequence.frames[0]);
    if (art && art.value->width && art.value->height) {
      return fitted(gadget, art.value->width, art.value->height, art.value->pixels, art.value->mask);
    }
  }
  return {};
}

}  // namespace

formats::gaf::Archive stand_in_pictures(Runtime& runtime, HudPage& page) {
  formats::gaf::Archive pictures;
  for (Gadget& gadget : page.resources.layout) {
    auto* button = std::get_if<ButtonFields>(&gadget.fields);
    if (!button || !lacks_picture(runtime, page, gadget)) continue;
    std::optional<Frame> picture = unit_picture(runtime, gadget);
    if (!picture) {
      picture = plain_button(page, gadget);
      // Plain art doesn't tell which unit is built, so the name stands in, but a text that the
      // layout gives is kept.
      if (button->text.empty()) button->text = gadget.common.name;
    }
    // All states get the same frame, so the button looks alike at rest, pressed and greyed.
    if (picture) pictures.sequences.push_back({gadget.common.name, 0, 0, std::vector(states, *picture)});
  }
  return pictures;
}

}  // namespace zq::app
