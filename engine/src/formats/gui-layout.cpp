/*
 * Turns a GUI description in TDF text into a list of gadgets, in the order of the file, and works
 * out how the tiles of a skin cover an area. For each gadget the "common" section is read first,
 * because the id in it decides which further fields are read from the gadget's own block. Numbers
 * that don't fit their field are clamped, not refused. Malformed text, too many gadgets or a
 * gadget without a common section fail the whole parse, and no partial layout is answered.
 */
#include "formats/gui-layout.h"

#include <algorithm>
#include <limits>

#include "formats/tdf.h"

namespace zq::ui::gui_layout {
namespace {

namespace tdf = formats::tdf;

// A panel shows 200 gadgets at most. The bound is only for files that lie.
constexpr u32 max_gadgets = 4096;

template <class T>
T number(const tdf::Block* block, const char* key) {
  const i32 value = tdf::get_int(block, key, 0);
  // Clamped in i64, which holds the limits of the small field types: for a u8, 300 becomes 255 and
  // -5 becomes 0, where a bare cast would give 44 and 251.
  return static_cast<T>(std::clamp<i64>(value, std::numeric_limits<T>::min(), std::numeric_limits<T>::max()));
}

bool flag(const tdf::Block* block, const char* key) { return tdf::get_int(block, key, 0) != 0; }

std::string text(const tdf::Block* block, const char* key, std::size_t longest = std::string::npos) {
  return std::string(tdf::find_text(block, key).substr(0, longest));
}

// Reads a text that players see: `raw` as written, `shown` translated.
void caption(const tdf::Block* block, const char* key, const TranslationLookup& lookup, std::size_t longest,
             std::string& raw, std::string& shown) {
  const char* value = tdf::find_value(block, key);
  if (!value) return;
  raw = value;
  // Both the lookup function and its answer may be null; the text then stays as written.
  const char* translated = lookup.translate ? lookup.translate(lookup.context, value) : nullptr;
  // Cut after translating, and only here: `raw` keeps its full length.
  shown = std::string_view(translated ? translated : value).substr(0, longest);
}

// The game's translations know captions such as "Off|On" as a whole or stage by stage.
std::string translate_stages(std::string_view captions, const TranslationLookup& lookup) {
  std::string shown;
  // "<=" lets an empty last stage through. "Off|On" gives the stages 0 to 3 and 4 to 6, then
  // `start` is 7 and the loop ends. "A|" gives "A" and an empty stage, so the number of bars stays
  // the same unless a translation brings its own.
  for (std::size_t start = 0; start <= captions.size();) {
    const std::size_t end = std::min(captions.find('|', start), captions.size());
    const std::string stage{captions.substr(start, end - start)};
    const char* translated = lookup.translate ? lookup.translate(lookup.context, stage.c_str()) : nullptr;
    shown.append(start ? "|" : "").append(translated ? translated : stage);
    start = end + 1;
  }
  return shown;
}

u8 quick_key(const tdf::Block* block) {
  const std::string key = text(block, "quickkey");
  if (key.empty()) return 0;
  const char first = key[0];
  // A letter is the key itself, in the case it is written in. Anything else is read as a number,
  // so "27" gives 27, and "5" gives 5, not the character '5'.
  const bool letter = (first >= 'A' && first <= 'Z') || (first >= 'a' && first <= 'z');
  return static_cast<u8>(letter ? first : tdf::parse_int(key.c_str()));
}

CommonFields read_common(const tdf::Block* block, const TranslationLookup& lookup) {
  CommonFields common;
  common.id = number<u8>(block, "id");
  common.assoc = number<u8>(block, "assoc");
  common.xpos = number<i16>(block, "xpos");
  common.ypos = number<i16>(block, "ypos");
  common.width = number<i16>(block, "width");
  common.height = number<i16>(block, "height");
  // Cast instead of clamped, because the bits matter: -1 keeps all 32 of them set.
  common.attribs = static_cast<u32>(tdf::get_int(block, "attribs", 0));
  common.colorf = number<i16>(block, "colorf");
  common.colorb = number<i16>(block, "colorb");
  common.texturenumber = number<u8>(block, "texturenumber");
  common.fontnumber = number<u8>(block, "fontnumber");
  common.active = number<u8>(block, "active");
  common.commonattribs = number<u8>(block, "commonattribs");
  // The longest name depends on a bit of `commonattribs`, which must therefore be read before it:
  // 31 bytes with builds_unit set, else 15.
  common.name = text(block, "name", common.commonattribs & builds_unit ? 31 : 15);
  common.gaffile = flag(block, "gaffile");
  caption(block, "help", lookup, 127, common.raw_help, common.help);
  return common;
}

PanelFields read_panel(const tdf::Block* block) {
  PanelFields panel;
  panel.totalgadgets = number<i16>(block, "totalgadgets");
  panel.panel = text(block, "panel");
  panel.crdefault = text(block, "crdefault");
  panel.escdefault = text(block, "escdefault");
  panel.defaultfocus = text(block, "defaultfocus");
  const tdf::Block* version = tdf::find_child(block, "version");
  panel.version_major = number<u8>(version, "major");
  panel.version_minor = number<u8>(version, "minor");
  panel.version_revision = number<u8>(version, "revision");
  return panel;
}

ButtonFields read_button(const tdf::Block* block, const TranslationLookup& lookup) {
  ButtonFields button;
  button.status = number<i16>(block, "status");
  caption(block, "text", lookup, std::string::npos, button.raw_text, button.text);
  // The caption as a whole goes first. If that changed nothing, its stages are looked up one by
  // one; a caption without a bar is then just looked up again.
  if (button.text == button.raw_text) button.text = translate_stages(button.raw_text, lookup);
  button.quickkey = quick_key(block);
  button.grayedout = flag(block, "grayedout");
  button.stages = number<u8>(block, "stages");
  return button;
}

TextBoxFields read_text_box(const tdf::Block* block, const TranslationLookup& lookup) {
  TextBoxFields box;
  // Bounded from above only; a negative number stays as it is.
  box.maxchars = std::min<i16>(number<i16>(block, "maxchars"), 128);
  caption(block, "text", lookup, std::string::npos, box.raw_text, box.text);
  return box;
}

ScrollBarFields read_scroll_bar(const tdf::Block* block, const TranslationLookup& lookup) {
  ScrollBarFields bar;
  bar.range = number<i16>(block, "range");
  bar.thick = tdf::get_int(block, "thick", 0);
  bar.knobpos = number<i16>(block, "knobpos");
  bar.knobsize = number<i16>(block, "knobsize");
  caption(block, "text", lookup, std::string::npos, bar.raw_text, bar.text);
  return bar;
}

LabelFields read_label(const tdf::Block* block, const TranslationLookup& lookup) {
  LabelFields label;
  caption(block, "text", lookup, 127, label.raw_text, label.text);
  // Here the raw text is cut to 127 bytes as well, which `caption` does for the shown one alone.
  label.raw_text.resize(std::min<std::size_t>(label.raw_text.size(), 127));
  label.link = text(block, "link");
  return label;
}

decltype(Gadget::fields) read_fields(u8 id, const tdf::Block* block, const TranslationLookup& lookup) {
  switch (id) {
    case 0:
      return read_panel(block);
    case 1:
      return read_button(block, lookup);
    case 2:
      return ListBoxFields{number<i16>(block, "itemheight")};
    case 3:
      return read_text_box(block, lookup);
    case 4:
      return read_scroll_bar(block, lookup);
    case 5:
      return read_label(block, lookup);
    case 6:
      return HotSurfaceFields{flag(block, "hotornot")};
    case 7:
    case 8:
      return FileResourceFields{text(block, "filename", 31)};
    case 10:
      return NullResourceFields{tdf::get_int(block, "nuttin", 0)};
    // An id without fields of its own is no fault; the gadget keeps its common part.
    default:
      return CommonOnlyFields{};
  }
}

}  // namespace

ParseResult parse(std::span<const u8> file, const TranslationLookup& lookup) {
  using base::bytes::DecodeCode;
  using base::bytes::DecodeError;
  tdf::OwnedDocument document;
  tdf::ParseError error;
  // The blocks used below belong to `document`, which lives until the end of this function. The
  // layout holds its own copies of the strings.
  if (!document.parse({reinterpret_cast<const char*>(file.data()), file.size()}, &error)) {
    return DecodeError{DecodeCode::malformed, error.offset, "GUI text is not well formed"};
  }
  const u32 count = tdf::child_count(&document.root);
  if (count > max_gadgets) return DecodeError{DecodeCode::over_limit, 0, "GUI has too many gadgets"};
  Layout layout;
  layout.reserve(count);
  for (u32 i = 0; i < count; ++i) {
    const tdf::Block* section = tdf::child_at(&document.root, i);
    const tdf::Block* common = tdf::find_child(section, "common");
    if (!common) return DecodeError{DecodeCode::not_found, 0, "GUI gadget has no common section"};
    // The fields start out empty, since choosing them takes the id that read_common has just read.
    Gadget gadget{read_common(common, lookup), {}};
    gadget.fields = read_fields(gadget.common.id, section, lookup);
    layout.push_back(std::move(gadget));
  }
  return layout;
}

std::vector<SkinTile> skin_tiles(i32 width, i32 height, i32 tile_width, i32 tile_height) {
  std::vector<SkinTile> tiles;
  // A tile side of 0 would keep the loops below from ever ending.
  if (width <= 0 || height <= 0 || tile_width <= 0 || tile_height <= 0) return tiles;
  for (i64 y = 0; y < height; y += tile_height) {
    // With a height of 100 and tiles of 32, rows begin at 0, 32, 64 and 96. The last would reach
    // 128, so it takes the pieces from 6 on and is moved up to 68, overlapping the row before it.
    // y is an i64, so the sum can't overflow.
    const bool sticks_out = y + tile_height > height;
    const std::size_t row = sticks_out ? 6 : y == 0 ? 0 : 3;
    const i32 top = sticks_out ? height - tile_height : static_cast<i32>(y);
    for (i64 x = 0; x < width; x += tile_width) {
      // The last column ends flush with the right edge: with a width of 70 and tiles of 32, the
      // columns stand at 0, 32 and 38. If the area is narrower than one tile, the position is
      // negative.
      const bool last = x + tile_width >= width;
      const std::size_t column = last ? 2 : x == 0 ? 0 : 1;
      // The pieces count 0 to 8, row by row: row 3 with column 2 is piece 5. Later tiles come
      // after those they overlap.
      tiles.push_back({row + column, last ? width - tile_width : static_cast<i32>(x), top});
    }
  }
  return tiles;
}

}  // namespace zq::ui::gui_layout
