/*
 * Turns a text into layers of pixels and measures texts from the same masks. Drawing and measuring
 * both go through mask_of, which asks the text_mask hook for coverage and pen positions;
 * build_text_layers then adds edge, shadow and background. The functions for fit, tail and rows
 * walk the list from drawn_characters and give offsets in bytes. An anchor set by a
 * TextAnchorScope is copied into each text that make_text builds on that thread, so the scope has
 * to be alive when the text is made.
 */
#include "present/text/modern-text.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace zq::present {
namespace {

thread_local std::optional<TextAnchor> current_anchor;

// Every operation asks for a text in these bounds.
struct FaceSize {
  i32 scale, percent;
  // Wanted values of 0 and 20 become a scale of 1 and 50 percent, so the hook and text_border work
  // from the same size.
  FaceSize(i32 wanted_scale, i32 wanted_percent)
      : scale(std::max(wanted_scale, 1)), percent(std::clamp(wanted_percent, 50, 300)) {}
};

std::shared_ptr<const TextMask> mask_of(std::string_view text, TextFace face, FaceSize size) {
  const GameTextHooks& hooks = game_text_hooks();
  // The callers take an empty pointer as "nothing to draw or measure", whether the hook is missing
  // or the text is empty.
  if (!hooks.text_mask || text.empty()) return {};
  return hooks.text_mask(hooks.context, text, face, size.scale, size.percent);
}

std::optional<TextLayers> make_text(std::string_view text, TextFace face, FaceSize size, const TextStyle& style) {
  const std::shared_ptr<const TextMask> mask = mask_of(text, face, size);
  if (!mask) return {};
  TextLayers layers = build_text_layers(*mask, style, text_border(size.scale, size.percent));
  layers.text = text;
  layers.face = face;
  layers.scale = size.scale;
  layers.size_percent = size.percent;
  layers.anchor = current_anchor;
  return layers;
}

struct DrawnCharacter {
  std::size_t offset, length;
  i32 end_x;
  bool space;
  std::size_t end() const { return offset + length; }
};
// One entry for each UTF-8 sequence; ASCII and a byte that begins no valid sequence count as one
// character of one byte.
std::vector<DrawnCharacter> drawn_characters(std::string_view text, TextFace face, FaceSize size) {
  std::vector<DrawnCharacter> characters;
  const std::shared_ptr<const TextMask> mask = mask_of(text, face, size);
  if (!mask) return characters;
  i32 end_x = 0;
  for (std::size_t offset = 0; offset < text.size();) {
    const std::optional<Utf8Sequence> sequence = utf8_sequence(text.substr(offset));
    const std::size_t length = sequence ? sequence->length : 1;
    // The n-th character takes the n-th pen position of the mask. When the mask has fewer, the
    // rest keep the last position and so count as having no width.
    if (characters.size() < mask->character_ends.size()) end_x = mask->character_ends[characters.size()];
    characters.push_back({offset, length, end_x, text[offset] == ' '});
    offset += length;
  }
  return characters;
}

}  // namespace

// The planes are larger than the mask: an edge on all sides, the shadow only right and below. A
// mask of 10 x 8 with a border of 2, outline and shadow gives 16 x 14, with the letters at (2, 2).
// The ascent and origin move by the edge too, which keeps the pen on the same point of the
// letters.
TextLayers build_text_layers(const TextMask& mask, const TextStyle& style, i32 border) {
  border = std::max(border, 1);
  const i32 edge = style.outline ? border : 0, fall = style.shadow ? border : 0;
  const i32 mask_width = std::max(mask.width, 0), mask_height = std::max(mask.height, 0);
  TextLayers layers;
  layers.width = mask_width + 2 * edge + fall;
  layers.height = mask_height + 2 * edge + fall;
  layers.ascent = mask.ascent + edge;
  layers.origin_x = mask.origin_x + edge;
  layers.advance = mask.advance + (style.outline || style.shadow ? border : 0);
  const i32 width = layers.width, height = layers.height;
  const auto at = [width](i32 x, i32 y) {
    return static_cast<std::size_t>(y) * static_cast<std::size_t>(width) + static_cast<std::size_t>(x);
  };
  const std::size_t size = at(0, height);
  for (auto* plane : {&layers.glyph, &layers.outline, &layers.shadow}) plane->resize(size);

  // The coverage must hold mask_width x mask_height bytes; its size isn't checked here.
  for (i32 y = 0; y < mask_height; ++y)
    std::copy_n(mask.coverage.begin() + std::ptrdiff_t{y} * mask_width, mask_width,
                layers.glyph.begin() + static_cast<std::ptrdiff_t>(at(edge, y + edge)));

  // The letters, then the letters with their edge.
  std::vector<u8> solid(size);
  for (std::size_t i = 0; i < size; ++i) solid[i] = layers.glyph[i] != 0;
  // A pixel with ink marks the square of 2 * edge + 1 around it. The tests read the glyph plane
  // and not `solid`, which grows in this loop, or the edge would spread from itself.
  if (edge) {
    for (i32 y = 0; y < height; ++y)
      for (i32 x = 0; x < width; ++x)
        if (layers.glyph[at(x, y)])
          for (i32 ny = std::max(y - edge, 0); ny <= std::min(y + edge, height - 1); ++ny)
            for (i32 nx = std::max(x - edge, 0); nx <= std::min(x + edge, width - 1); ++nx)
              if (!layers.glyph[at(nx, ny)]) layers.outline[at(nx, ny)] = solid[at(nx, ny)] = 1;
  }
  // The shadow is `solid` moved right and down, so it falls from letters and edge together.
  // Starting at `fall` keeps the source inside the plane.
  if (fall) {
    for (i32 y = fall; y < height; ++y)
      for (i32 x = fall; x < width; ++x) layers.shadow[at(x, y)] = solid[at(x - fall, y - fall)];
  }
  // The band runs from the first used row to the last, with empty rows between them included: ink
  // in rows 3, 4 and 7 gives 3 to 7. The exchange is false only once, so first_row is set once.
  if (style.background) {
    for (i32 y = 0; y < height; ++y) {
      bool used = false;
      for (i32 x = 0; x < width && !used; ++x) used = solid[at(x, y)] || layers.shadow[at(x, y)];
      if (!used) continue;
      if (!std::exchange(layers.background, true)) layers.first_row = y;
      layers.last_row = y;
    }
  }
  return layers;
}

std::optional<TextLayers> modern_text(std::string_view text, TextFace face, i32 scale, i32 percent,
                                      bool allow_background) {
  TextStyle style = game_text_settings().style;
  // The caller can forbid the background but can't turn it on against the settings.
  style.background &= allow_background;
  std::optional<TextLayers> layers = make_text(text, face, {scale, percent}, style);
  if (layers) layers->allow_background = allow_background;
  return layers;
}

std::optional<TextLayers> modern_text_styled(std::string_view text, TextFace face, i32 scale, i32 percent,
                                             const TextStyle& style) {
  std::optional<TextLayers> layers = make_text(text, face, {scale, percent}, style);
  if (layers) {
    layers->allow_background = style.background;
    layers->style = style;
  }
  return layers;
}

// With pen positions 7, 14 and 21, a width of 15 takes two characters. The result is a count of
// bytes that never cuts a sequence, and 0 when there is no mask.
std::size_t modern_text_fit(std::string_view text, TextFace face, i32 scale, i32 percent, i32 width) {
  std::size_t fits = 0;
  for (const DrawnCharacter& character : drawn_characters(text, face, {scale, percent})) {
    if (character.end_x > width) break;
    fits = character.end();
  }
  return fits;
}

// Looks for the earliest character from which the rest fits. With ends at 7, 14 and 21 and a width
// of 15, the rest after the first character is 14 wide, so its end is the answer. The last
// character is kept even when it is too wide.
std::size_t modern_text_tail(std::string_view text, TextFace face, i32 scale, i32 percent, i32 width) {
  const std::vector<DrawnCharacter> characters = drawn_characters(text, face, {scale, percent});
  if (characters.empty()) return 0;
  const i32 total = characters.back().end_x;
  if (width >= total) return 0;
  for (std::size_t i = 1; i < characters.size(); ++i)
    if (total - characters[i - 1].end_x <= width) return characters[i].offset;
  return characters.back().offset;
}

std::vector<TextRowSpan> modern_text_rows(std::string_view text, TextFace face, i32 scale, i32 percent, i32 width) {
  if (text.empty()) return {};
  const std::vector<DrawnCharacter> characters = drawn_characters(text, face, {scale, percent});
  // Without a mask nothing can be measured, so the whole text stays one row.
  if (characters.empty()) return {{0, text.size()}};
  const TextStyle style = game_text_settings().style;
  // Edge and shadow each take one border from the room: with both on and a border of 2, 100 pixels
  // leave 96 for letters.
  width -= text_border(std::max(scale, 1), percent) * (style.outline + style.shadow);

  std::vector<TextRowSpan> rows;
  const std::size_t count = characters.size();
  // Each row takes at least one character, however narrow the width, so the loop moves on. Pen
  // positions count from the start of the text, hence `left` is taken off.
  for (std::size_t first = 0; first < count;) {
    const i32 left = first ? characters[first - 1].end_x : 0;
    std::size_t next = first + 1, last_space = first;
    while (next < count && characters[next].end_x - left <= width) {
      if (characters[next].space) last_space = next;
      ++next;
    }
    // Between words when there is a gap, else inside the word.
    if (next < count && !characters[next].space && last_space > first) next = last_space;
    // Spaces at a break belong to neither row. "ab  cd" with 5 pixels a character and a width of
    // 22 gives bytes 0 to 1 and 4 to 5.
    std::size_t end = next;
    while (end > first + 1 && characters[end - 1].space) --end;
    rows.push_back({characters[first].offset, characters[end - 1].end() - characters[first].offset});
    while (next < count && characters[next].space) ++next;
    first = next;
  }
  return rows;
}

// The former anchor waits in outer_ and comes back in the destructor, so scopes nest. They must
// end on the thread they began on, in reverse order.
TextAnchorScope::TextAnchorScope(TextAlignment alignment, i32 anchor_x, i32 pen_x, std::string_view text)
    : outer_(std::exchange(current_anchor, TextAnchor{alignment, anchor_x, pen_x, std::string{text}})) {}
TextAnchorScope::~TextAnchorScope() { current_anchor = std::move(outer_); }

i32 anchored_text_pen(const TextAnchor& anchor, i32 width, i32 pen_x, f64 region_scale, f64 text_scale, i32 source_left,
                      i32 target_left) {
  // Without scaling the pen only shifts with the region; alignment and `width` play no part and
  // nothing is rounded.
  if (region_scale == 1 && text_scale == 1) return target_left + pen_x - source_left;
  const f64 aligned = anchor.alignment == TextAlignment::centre   ? width / 2.0
                      : anchor.alignment == TextAlignment::right  ? width
                      : anchor.alignment == TextAlignment::behind ? -width
                                                                  : 0;
  // The anchor scales with the region, the pen's distance from its old place with the text.
  // Aligned right at 100 with an unmoved pen, region_scale 2, source_left 0, target_left 10 and a
  // width of 30, it starts at 10 + 200 - 30 = 180 and still ends at the edge, 210.
  return target_left + trunc_i32(std::round(text_scale * (pen_x - anchor.pen_x) +
                                            region_scale * (anchor.anchor_x - source_left) - aligned));
}

Rgb blend_color(Rgb a, Rgb b, u8 amount) {
  const auto channel = [amount](u8 from, u8 to) {
    // Adding 127 rounds to the nearest value; an amount of 0 gives exactly `from` and 255 exactly
    // `to`.
    return static_cast<u8>((from * (255 - amount) + to * amount + 127) / 255);
  };
  return {channel(a.red, b.red), channel(a.green, b.green), channel(a.blue, b.blue)};
}

u8 nearest_palette_index(std::span<const u8> palette, std::size_t stride, Rgb colour) {
  if (stride <= 2) return 0;
  // No more than 256 entries, since the index has to fit a byte. An empty palette gives 0.
  const std::size_t count = std::min<std::size_t>(palette.size() / stride, 256);
  i32 least = INT32_MAX;
  u8 best = 0;
  for (std::size_t i = 0; i < count; ++i) {
    const u8* entry = palette.data() + i * stride;
    const i32 red = entry[0] - colour.red, green = entry[1] - colour.green, blue = entry[2] - colour.blue;
    const i32 distance = red * red + green * green + blue * blue;
    if (distance < least) least = distance, best = static_cast<u8>(i);
  }
  return best;
}

}  // namespace zq::present
