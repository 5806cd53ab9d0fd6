// Interface texts on the large picture: written anew in the same place, size and colour.
#include <algorithm>
#include <cmath>

#include "app/core/text/modern-fonts.h"
#include "app/screens/text/interface-texts.h"

namespace zq::app {
namespace {

using present::TextLayers;

// A half goes away from zero, so 2.5 gives 3 and -2.5 gives -3.
i32 rounded(f64 value) { return trunc_i32(std::round(value)); }

SourceRect area_of(const Surface& surface) {
  return {0, 0, static_cast<i32>(surface.width), static_cast<i32>(surface.height)};
}

// Three bytes to a place and no gap between rows: (2, 1) on a surface 10 wide begins at byte (1 *
// 10 + 2) * 3 = 36. Nothing is checked here, so callers must keep to the surface.
u8* pixel_of(Surface& surface, i32 x, i32 y) {
  return &surface.pixels[(static_cast<std::size_t>(y) * surface.width + static_cast<std::size_t>(x)) * 3];
}
Rgb colour_of(const Surface& surface, i32 x, i32 y) {
  const u8* at = pixel_of(const_cast<Surface&>(surface), x, y);
  return {at[0], at[1], at[2]};
}
void set_colour(Surface& surface, i32 x, i32 y, Rgb colour) {
  u8* at = pixel_of(surface, x, y);
  at[0] = colour.red, at[1] = colour.green, at[2] = colour.blue;
}

// Takes a place of the picture, not of the box, and it must lie within the box. With a box at (5,
// 10) that is 20 wide, (7, 11) gives 1 * 20 + 2 = 22, the same order in which backdrop and painted
// were read.
std::size_t box_index(const InterfaceTextPaint& paint, i32 x, i32 y) {
  return static_cast<std::size_t>((y - paint.box.y) * paint.box.width + x - paint.box.x);
}

// Where a text can still be seen on the small picture. Not all that covers it was told, and it may have its colours
// here and there, so each place goes by most of those around it, too.
class Uncovered {
 public:
  // The paint must be complete, as its painted colours give both arrays their size. Only a
  // reference to it is kept, so the list of paints must not change while this is in use.
  Uncovered(const InterfaceTextPaint& paint, const Surface& picture)
      : paint_(paint), same_(paint.painted.size()), seen_(same_.size()) {
    const SourceRect &box = paint.box, area = area_of(picture);
    std::size_t count = 0;
    for (i32 y = box.y; y < box.y + box.height; ++y) {
      for (i32 x = box.x; x < box.x + box.width; ++x) {
        const std::size_t at = box_index(paint, x, y);
        const auto over = [x, y](const SourceRect& cover) { return cover.contains(x, y); };
        // A place counts when it is on the picture, still has the colour that the text left there,
        // and lies under none of the covers that were told.
        count += same_[at] = area.contains(x, y) && colour_of(picture, x, y) == paint.painted[at] &&
                             std::ranges::none_of(paint.covers, over);
      }
    }
    // With all places alike there is nothing to weigh: a whole text is seen everywhere, and one
    // with no place left keeps the zeros that seen_ began with.
    if (count == same_.size()) seen_ = same_;
    if (count == 0 || count == same_.size()) return;
    // Needs a pass of its own: the places around must be judged by same_ as it was first found,
    // not by results that are half done.
    for (i32 y = box.y; y < box.y + box.height; ++y)
      for (i32 x = box.x; x < box.x + box.width; ++x)
        seen_[box_index(paint, x, y)] = same_[box_index(paint, x, y)] && most_around(x, y);
    // What covers it all may have the colour of the ground between the letters.
    bool letters = false;
    // At least one visible place must belong to a letter, that is, differ from the ground before
    // it. If only ground matches, the whole text counts as covered.
    for (std::size_t at = 0; at < seen_.size(); ++at)
      letters = letters || (seen_[at] && paint.painted[at] != paint.backdrop[at]);
    if (!letters) std::ranges::fill(seen_, u8{0});
  }

  bool at(i32 x, i32 y) const { return seen_[box_index(paint_, x, y)]; }
  // The large letters may reach a little further than the small ones.
  bool near(i32 x, i32 y) const {
    const SourceRect& box = paint_.box;
    return at(std::clamp(x, box.x, box.x + box.width - 1), std::clamp(y, box.y, box.y + box.height - 1));
  }

 private:
  // The place itself counts too, and those outside the box don't. Inside, 5 of 9 are enough; at an
  // edge it takes 4 of 6, and in a corner 3 of 4, since just half is not more than half.
  bool most_around(i32 x, i32 y) const {
    i32 same = 0, all = 0;
    for (i32 row = y - 1; row <= y + 1; ++row) {
      for (i32 column = x - 1; column <= x + 1; ++column) {
        if (!paint_.box.contains(column, row)) continue;
        same += same_[box_index(paint_, column, row)];
        ++all;
      }
    }
    return same * 2 > all;
  }

  const InterfaceTextPaint& paint_;
  std::vector<u8> same_, seen_;
};

// Of each text in an area, which is then taken out of the picture. It begins with the last: letters that lie over a
// covered text would pass for that one's own here and there.
std::vector<std::optional<Uncovered>> take_away(const InterfaceTexts& texts, const SourceRect& area, Surface& picture) {
  std::vector<std::optional<Uncovered>> uncovered(texts.paints.size());
  for (std::size_t i = texts.paints.size(); i-- > 0;) {
    const InterfaceTextPaint& paint = texts.paints[i];
    const SourceRect& box = paint.box;
    if (!paint.complete() || intersection(box, area).empty()) continue;
    // What can be seen must be settled before the loop below changes the picture, as the test
    // compares the picture with the painted colours.
    const Uncovered& text = uncovered[i].emplace(paint, picture);
    for (i32 y = box.y; y < box.y + box.height; ++y) {
      for (i32 x = box.x; x < box.x + box.width; ++x) {
        if (text.at(x, y)) set_colour(picture, x, y, paint.backdrop[box_index(paint, x, y)]);
      }
    }
  }
  return uncovered;
}

// From a place on the small picture to one on the large.
struct Mapping {
  // Both rectangles are held by reference and must outlive the mapping. The source must not be
  // empty, since its width and height are divisors.
  const SourceRect &from, &to;
  f64 sx = f64{1.0 * to.width} / from.width, sy = f64{1.0 * to.height} / from.height;

  // Rounds down even below zero. At three times the size, 7 places from the left edge is source
  // column 2, and one place before the edge is column -1; cutting off the fraction would make that
  // 0, as if it were inside.
  i32 source_x(i32 x) const { return from.x + trunc_i32(std::floor((x - to.x) / sx)); }
  i32 source_y(i32 y) const { return from.y + trunc_i32(std::floor((y - to.y) / sy)); }
};

class TextWriter {
 public:
  TextWriter(Surface& target, const Surface& source, const Mapping& map)
      : target_(target), source_(source), map_(map) {}

  // For a picture shown at its own size, where the small letters are already right. Only places
  // that differ from the backdrop and still have their painted colour are copied, so the ground of
  // the target and whatever covers the text stay.
  void copy(const InterfaceTextPaint& paint) const {
    const SourceRect in_source = area_of(source_), in_target = area_of(target_);
    for (i32 y = paint.box.y; y < paint.box.y + paint.box.height; ++y) {
      for (i32 x = paint.box.x; x < paint.box.x + paint.box.width; ++x) {
        if (!paint.clip.contains(x, y) || !map_.from.contains(x, y) || !in_source.contains(x, y)) continue;
        const std::size_t at = box_index(paint, x, y);
        const i32 to_x = map_.to.x + x - map_.from.x, to_y = map_.to.y + y - map_.from.y;
        if (paint.painted[at] != paint.backdrop[at] && colour_of(source_, x, y) == paint.painted[at] &&
            in_target.contains(to_x, to_y) && map_.to.contains(to_x, to_y)) {
          set_colour(target_, to_x, to_y, paint.painted[at]);
        }
      }
    }
  }

  // Lays the text out at the large size, blanks what is covered, and then draws background,
  // letters and underline in that order. A text that can't be laid out is left out.
  void write(const InterfaceTextPaint& paint, const Uncovered& uncovered) const {
    auto layers = lay_out(paint, paint.text);
    if (!layers) return;
    const i32 x = pen(paint, *layers), y = map_.to.y + rounded((paint.baseline - map_.from.y) * map_.sy);
    hide_covered(uncovered, *layers, x, y);
    present::TextCanvas canvas =
        present::rgb_canvas(target_.pixels, static_cast<i32>(target_.width), static_cast<i32>(target_.height), {});
    canvas.clip = clip_of(paint, canvas.clip);
    // Covered places were blanked only in glyph, outline and shadow. The background therefore gets
    // its own test for them here, and its flag is dropped before the layers go to lay_text.
    if (layers->background) draw_background(uncovered, *layers, x, y, canvas.clip);
    layers->background = false;
    present::lay_text(canvas, *layers, x, y, paint.colour);
    if (paint.underline) draw_underline(paint, uncovered, x, canvas.clip);
  }

 private:
  std::optional<TextLayers> lay_out(const InterfaceTextPaint& paint, const std::string& text) const {
    constexpr i32 largest = 256;
    // The size on the small picture is found and limited first, and then scaled by the height
    // alone: 16 at a factor of 2.5 becomes 40, while 200 at a factor of 2 stops at 256. The border
    // is scaled likewise but never falls below 1.
    const i32 size =
        std::clamp(present::face_pixel_size(face_base_size(paint.face), paint.scale, paint.size_percent), 1, largest);
    const auto mask = modern_text_mask(text, paint.face, std::clamp(rounded(size * map_.sy), 1, largest), true);
    if (!mask) return std::nullopt;
    const i32 border = rounded(present::text_border(paint.scale, paint.size_percent) * map_.sy);
    return present::build_text_layers(*mask, paint.style, std::max(border, 1));
  }

  // Without an anchor the pen is simply scaled. With one, the large width of the anchor's whole
  // text decides, because outline letters don't grow by exactly the factor of the picture. That
  // text is laid out only if it differs from this one, and this one's width serves if that fails.
  i32 pen(const InterfaceTextPaint& paint, const TextLayers& layers) const {
    if (!paint.anchor) return map_.to.x + rounded((paint.pen_x - map_.from.x) * map_.sx);
    const auto whole = paint.anchor->text == paint.text ? std::nullopt : lay_out(paint, paint.anchor->text);
    return present::anchored_text_pen(*paint.anchor, whole ? whole->advance : layers.advance, paint.pen_x, map_.sx,
                                      map_.sy, map_.from.x, map_.to.x);
  }

  // The cut must fall between characters, not within the bytes of one. No bytes, or a text that
  // can't be laid out, give 0.
  i32 width_up_to(const InterfaceTextPaint& paint, std::size_t bytes) const {
    const auto layers = bytes ? lay_out(paint, paint.text.substr(0, bytes)) : std::nullopt;
    return layers ? layers->advance : 0;
  }

  // The ends are measured from the large letters, not scaled from the small line, so that the line
  // stays under its letter. In a text that begins with a two-byte character, letter 0 gives an end
  // of 2, so both bytes are measured together.
  void draw_underline(const InterfaceTextPaint& paint, const Uncovered& uncovered, i32 pen_x,
                      const Rect32& clip) const {
    const auto [letter, from_x, from_y] = *paint.underline;
    std::size_t end = letter + 1;
    while (end < paint.text.size() && (paint.text[end] & 0xC0) == 0x80) ++end;  // the rest of its bytes
    const i32 left = pen_x + width_up_to(paint, letter), right = pen_x + width_up_to(paint, end) - 1,
              top = map_.to.y + rounded((paint.box.y + from_y - map_.from.y) * map_.sy),
              thick = std::max(rounded(map_.sy), 1);
    // The line takes the colour found where the small one began. That place is within the box, or
    // underline_interface_text would not have noted it.
    const Rgb colour = paint.painted[static_cast<std::size_t>(from_y * paint.box.width + from_x)];
    for (i32 y = std::max(top, clip.top); y <= std::min(top + thick - 1, clip.bottom); ++y) {
      for (i32 x = std::max(left, clip.left); x <= std::min(right, clip.right); ++x) {
        if (uncovered.near(map_.source_x(x), map_.source_y(y))) set_colour(target_, x, y, colour);
      }
    }
  }

  // What was drawn over the small text stays over the large one.
  void hide_covered(const Uncovered& uncovered, TextLayers& layers, i32 x, i32 y) const {
    for (i32 row = 0; row < layers.height; ++row) {
      const i32 from_y = map_.source_y(y - layers.ascent + row);
      for (i32 column = 0; column < layers.width; ++column) {
        if (uncovered.near(map_.source_x(x - layers.origin_x + column), from_y)) continue;
        const auto at = static_cast<std::size_t>(row * layers.width + column);
        layers.glyph[at] = layers.outline[at] = layers.shadow[at] = 0;
      }
    }
  }

  void draw_background(const Uncovered& uncovered, const TextLayers& layers, i32 pen_x, i32 baseline,
                       const Rect32& clip) const {
    const i32 left = pen_x - layers.origin_x, top = baseline - layers.ascent;
    for (i32 y = std::max(top + layers.first_row, clip.top); y <= std::min(top + layers.last_row, clip.bottom); ++y) {
      for (i32 x = std::max(left, clip.left); x <= std::min(left + layers.width - 1, clip.right); ++x) {
        if (uncovered.near(map_.source_x(x), map_.source_y(y))) set_colour(target_, x, y, {});
      }
    }
  }

  // Turns a clip with width and height into one with inclusive edges, and keeps places that are
  // only partly inside. From column 10 with a width of 5, at a factor of 1.5 and with both origins
  // at 0, it runs from 15 to ceil(22.5) - 1 = 22. The surface and the target rectangle limit it
  // further.
  Rect32 clip_of(const InterfaceTextPaint& paint, const Rect32& surface) const {
    const auto first = [](i32 to, i32 from, i32 edge, f64 scale) {
      return to + trunc_i32(std::floor((edge - from) * scale));
    };
    const auto last = [](i32 to, i32 from, i32 edge, f64 scale) {
      return to + trunc_i32(std::ceil((edge - from) * scale)) - 1;
    };
    const SourceRect &clip = paint.clip, &from = map_.from, &to = map_.to;
    return {std::max({surface.left, to.x, first(to.x, from.x, clip.x, map_.sx)}),
            std::max({surface.top, to.y, first(to.y, from.y, clip.y, map_.sy)}),
            std::min({surface.right, to.x + to.width - 1, last(to.x, from.x, clip.x + clip.width, map_.sx)}),
            std::min({surface.bottom, to.y + to.height - 1, last(to.y, from.y, clip.y + clip.height, map_.sy)})};
  }

  Surface& target_;
  const Surface& source_;
  const Mapping& map_;
};

}  // namespace

void remove_interface_text(const InterfaceTexts& texts, Surface& picture) {
  take_away(texts, area_of(picture), picture);
}

void compose_interface_text(InterfaceTexts& texts, Surface& target, const Surface& source) {
  compose_interface_text_region(texts, target, source, area_of(source), area_of(target));
}

void compose_interface_text_region(InterfaceTexts& texts, Surface& target, const Surface& source,
                                   const SourceRect& source_rect, const SourceRect& target_rect) {
  // Goes before the mapping, which would divide by an empty source's width.
  if (source_rect.empty() || target_rect.empty() || area_of(target).empty() || area_of(source).empty()) return;
  // While this is set, observe_interface_text ignores what is drawn, so the large letters are not
  // noted as new texts.
  texts.composing = true;
  const Mapping map{source_rect, target_rect};
  const TextWriter writer{target, source, map};
  // Taking texts away changes the picture, so it is done on a copy: writer.copy still has to find
  // the letters in the source.
  Surface bare = source;
  const auto uncovered = take_away(texts, source_rect, bare);
  // In the order they were first written, so later texts again lie over earlier ones.
  for (std::size_t i = 0; i < texts.paints.size(); ++i) {
    if (!uncovered[i]) continue;
    const InterfaceTextPaint& paint = texts.paints[i];
    map.sx == 1 && map.sy == 1 ? writer.copy(paint) : writer.write(paint, *uncovered[i]);
  }
  texts.composing = false;
}

}  // namespace zq::app
