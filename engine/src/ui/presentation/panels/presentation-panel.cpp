/*
 * Paints one front-end panel over its plate picture and keeps the result. PresentationPanel::draw
 * writes everything the picture depends on into a text key and returns the kept frame while key
 * and output size match. Otherwise it checks that the layout was placed, scales the plate, and
 * prepares the background: load game lies over a backdrop, the other kinds fill the screen and are
 * shaded. Headings, gadgets and scroll bars follow in that order through a PanelPainter that
 * refers to the surface being built, so the surface can be handed to the frame only after the last
 * of them.
 */
#include "ui/presentation/panels/presentation-panel.h"

#include <algorithm>
#include <stdexcept>

#include "base/ascii.h"
#include "ui/presentation/panels/panel-painter.h"
#include "ui/presentation/panels/presentation-menu.h"

namespace zq::ui::frontend_renderer {
namespace {

namespace style = presentation_style;

// In layout units, not output pixels.
constexpr SourceRect whole_screen{0, 0, 640, 480};

// --- What the picture depends on ---

class Key {
 public:
  // The zero byte marks where a text ends, so "ab" and "c" differ from "a" and "bc".
  void add(std::string_view text) { key_.append(text).append(1, '\0'); }
  template <class... Numbers>
  void numbers(Numbers... values) {
    (key_.append(std::to_string(static_cast<i64>(values))).append(1, ','), ...);
  }
  // Moves the text out, so this is the last call on a key.
  std::string take() { return std::move(key_); }

 private:
  std::string key_;
};

// Folds the backdrop's pixels into one number to keep the key short. Unsigned overflow wraps, as
// intended for a hash, and the order of the bytes counts. It runs on each draw that has a
// backdrop, even when the kept frame is then returned.
u64 hash_of(std::span<const u8> bytes) {
  u64 hash = 0x14650fb0739d0383;
  for (const u8 byte : bytes) hash = (hash ^ byte) * 0x100000001b3;
  return hash;
}

// Adds what presentation_control_key leaves out: positions, sizes, texts, frames and lists.
// Anything new that a gadget's picture depends on must be added here too, or the old frame stays
// on the screen.
void add_gadgets(Key& key, const PresentationPanelView& view) {
  for (const gui_layout::Gadget& gadget : view.screen.layout) {
    const auto& c = gadget.common;
    key.numbers(c.id, c.xpos, c.ypos, c.width, c.height);
    if (const auto* button = std::get_if<gui_layout::ButtonFields>(&gadget.fields)) {
      key.add(button->text);
      // The full status; the control key only records whether it is zero.
      key.numbers(button->status);
    }
    if (const auto* text = std::get_if<gui_layout::TextBoxFields>(&gadget.fields)) key.add(text->text);
    if (const auto* label = std::get_if<gui_layout::LabelFields>(&gadget.fields)) key.add(label->text);
  }
  for (const ButtonPresentation& button : view.buttons) {
    // -1 stands for no value, so that it differs from frame or stage 0.
    key.numbers(button.frame ? static_cast<i64>(*button.frame) : -1,
                button.stage ? static_cast<i64>(*button.stage) : -1);
  }
  for (const ListPresentation& list : view.lists) {
    key.add(list.gadget);
    key.numbers(list.first, list.selected ? static_cast<i64>(*list.selected) : -1);
    for (const std::string& row : list.rows) key.add(row);
  }
}

// Covers the held part as well as each bar's geometry, so pressing or dragging a knob leads to a
// new picture even if no list row changes.
void add_scrolls(Key& key, const LayoutScrolls& scrolls) {
  key.numbers(scrolls.hold.holder, scrolls.hold.part, scrolls.hold.dragging);
  for (const auto& [gadget, bar] : scrolls.bars) {
    key.numbers(bar.active, bar.disabled, bar.knob_pos, bar.knob_size, bar.range, bar.track.x, bar.track.y,
                bar.track.width, bar.track.height);
  }
  for (const auto& [gadget, list] : scrolls.lists) key.numbers(list.pitch, list.height);
}

std::string key_of(const PresentationPanelView& view) {
  Key key;
  key.add(presentation_control_key(view.screen.layout, view.buttons));
  add_gadgets(key, view);
  if (view.scrolls) add_scrolls(key, *view.scrolls);
  // Size and content both count: backdrops of 2x3 and 3x2 may hold the same bytes.
  if (view.backdrop) key.numbers(view.backdrop->width, view.backdrop->height, hash_of(view.backdrop->pixels));
  return key.take();
}

// --- Backgrounds ---

void shade_full_screen(Surface& surface, PresentationPanelKind kind) {
  const OutputSize output = size_of(surface);
  const i32 width = static_cast<i32>(output.width), height = static_cast<i32>(output.height);
  const bool single_player = kind == PresentationPanelKind::single_player;
  blend_source_rect(surface, as_it_is, presentation_rectangle(whole_screen, output), style::shade,
                    single_player ? 60 : 150);
  // No columns for the other kinds: the loop is skipped, and with it the division by `columns`.
  const i32 columns = single_player ? width * 58 / 100 : 0;
  for (i32 x = 0; x < columns; ++x) {  // darker towards the buttons on the left
    // The factor 1.35 keeps full strength over roughly the first quarter of the columns before it
    // fades. Halfway across it is 0.675, an alpha of 128.
    const f64 strength = std::clamp((1 - f64{1.0 * x} / columns) * 1.35, 0.0, 1.0);
    blend_source_rect(surface, as_it_is, {x, 0, 1, height}, style::shade, static_cast<u32>(strength * 190));
  }
  for (i32 y = 0; y < height; ++y) {  // and below the heading
    // Limited to 150 at the top edge, 63 at a tenth of the height, and gone at 0.17.
    const f64 alpha = std::clamp((0.17 - f64{1.0 * y} / height) * 900, 0.0, 150.0);
    // Alpha only falls as y grows, so no later row would be shaded either.
    if (alpha < 1) break;
    blend_source_rect(surface, as_it_is, {0, y, width, 1}, style::shade, static_cast<u32>(alpha));
  }
  if (!single_player) {
    draw_presentation_surface(surface, presentation_rectangle({20, 64, 600, 400}, output), 96, output);
  }
}

std::vector<u8> with_opacity(const Surface& picture) {
  // Turns three bytes per pixel into four. The fourth is filled with 255 beforehand and never
  // overwritten: pixel 2 moves from bytes 6 to 8 to bytes 8 to 10, and byte 11 stays opaque.
  std::vector<u8> rgba(picture.pixels.size() / 3 * 4, 255);
  for (std::size_t i = 0; i < picture.pixels.size() / 3; ++i) std::copy_n(&picture.pixels[i * 3], 3, &rgba[i * 4]);
  return rgba;
}

// The plate shows on the panel alone, the rest is what lies below.
void put_over_backdrop(Surface& surface, const Surface* backdrop, const SourceRect& panel) {
  // The surface arrives with the plate on it and is about to be overwritten, so the copy is needed
  // to bring the panel's part back.
  const Surface plate = surface;
  // Stays black around the panel when there is no usable backdrop.
  std::ranges::fill(surface.pixels, u8{0});
  const i32 width = static_cast<i32>(surface.width), height = static_cast<i32>(surface.height);
  constexpr u32 longest = 4096;
  // The pixel count must match the size exactly, as with_opacity goes by the pixels and
  // draw_picture is told the size. The product is taken in std::size_t so that it isn't cut to 32
  // bits.
  if (backdrop && backdrop->width && backdrop->height && std::max(backdrop->width, backdrop->height) <= longest &&
      backdrop->pixels.size() == std::size_t{backdrop->width} * backdrop->height * 3) {
    const std::vector<u8> pixels = with_opacity(*backdrop);
    draw_picture(surface, as_it_is, {0, 0, width, height}, {backdrop->width, backdrop->height, pixels});
  }
  // The rows below are copied without further checks, so a panel that reaches past the surface is
  // cut first.
  const SourceRect inside = intersection(panel, {0, 0, width, height});
  for (i32 y = inside.y; y < inside.y + inside.height; ++y) {
    const std::size_t at = (static_cast<std::size_t>(y) * surface.width + static_cast<u32>(inside.x)) * 3;
    std::copy_n(&plate.pixels[at], inside.width * 3, &surface.pixels[at]);
  }
  const i32 unit = presentation_unit(size_of(surface));
  draw_presentation_surface(surface, panel, 200, size_of(surface));
  // An accent strip along the top, one pixel in from the panel's edges and at least two pixels
  // high.
  fill_source_rect(surface, as_it_is, {panel.x + 1, panel.y + 1, panel.width - 2, std::max(unit, 2)}, style::accent);
}

// --- Headings ---

struct FieldLabel {
  const char* text;
  // Rect and size are in layout units; draw_field_labels scales them.
  SourceRect rect;
  i32 size;
  Weight weight = Weight::bold;
};

void draw_field_labels(const PanelPainter& painter, std::span<const FieldLabel> labels) {
  for (const FieldLabel& label : labels) {
    const SourceRect r = painter.place(label.rect);
    const i32 size = painter.size(label.size);
    // The baseline lies one letter size below the top of the rect, so labels sit at its top and
    // aren't centred.
    draw_presentation_line(painter.surface, painter.fonts,
                           {label.text, r.x, r.y + size, size, style::ink_field, label.weight, r});
  }
}

// Takes the positions from the gadgets instead of a fixed table, so each label follows its value.
// An inactive gadget gets none.
std::vector<FieldLabel> load_game_labels(const gui_layout::Layout& layout) {
  constexpr std::pair<const char*, const char*> names[] = {{"GAMETYPE", "Type"},
                                                           {"SIDE", "Side"},
                                                           {"MISSION", "Mission / map"},
                                                           {"DIFF", "Difficulty"},
                                                           {"TIME", "Elapsed"}};
  std::vector<FieldLabel> labels;
  for (const gui_layout::Gadget& gadget : layout) {
    const auto& c = gadget.common;
    for (const auto& [name, text] : names) {
      if (!c.active || !base::same_letters(c.name, name)) continue;
      // Ends 7 units before the value: for a gadget at x 300 the label runs from 203 to 293.
      labels.push_back({text, {c.xpos - 97, c.ypos, 90, c.height}, 8, Weight::regular});
    }
  }
  return labels;
}

void draw_headings(const PanelPainter& painter) {
  static constexpr FieldLabel any_mission[] = {{"Campaign", {34, 288, 318, 16}, 8}, {"Mission", {34, 366, 318, 16}, 8}};
  static constexpr FieldLabel skirmish[] = {{"Player", {45, 65, 112, 13}, 8},      {"Side", {163, 65, 45, 13}, 8},
                                            {"Color", {214, 65, 26, 13}, 7},       {"Ally", {241, 65, 40, 13}, 8},
                                            {"Metal", {286, 65, 45, 13}, 8},       {"Energy", {337, 65, 45, 13}, 8},
                                            {"Current map", {44, 358, 400, 17}, 9}};
  const bool load_game = painter.kind == PresentationPanelKind::load_game;
  const SourceRect r = painter.place(load_game ? SourceRect{24, 14, 330, 38} : SourceRect{24, 20, 580, 38});
  const i32 size = painter.size(load_game ? 21 : 26);
  draw_presentation_heading(
      painter.surface, painter.fonts,
      {presentation_panel_heading(painter.kind), r.x, r.y + size, size, style::ink, Weight::bold, r});
  // Load game is done here, as its labels come from the layout. A single player panel passes both
  // tests below and has only its heading.
  if (load_game) return draw_field_labels(painter, load_game_labels(painter.view.screen.layout));
  if (painter.kind == PresentationPanelKind::any_mission) draw_field_labels(painter, any_mission);
  if (painter.kind == PresentationPanelKind::skirmish) draw_field_labels(painter, skirmish);
}

}  // namespace

std::unique_ptr<PresentationPanel> PresentationPanel::open(const std::filesystem::path& folder,
                                                           PresentationPanelKind kind, std::string& message) {
  const auto pack = PresentationPack::open(folder, message);
  auto plate = pack ? pack->picture(presentation_panel_asset(kind), message) : std::nullopt;
  // Unlike the menu, this adds no message of its own: a pack without this picture is no error, and
  // `message` stays as the pack left it.
  if (!plate) return nullptr;
  auto panel = std::make_unique<PresentationPanel>();
  panel->kind_ = kind;
  panel->plate_ = std::move(*plate);
  panel->fonts_ = FontStack::open(platform::text_font::bundled_font_directory());
  if (!panel->fonts_) {
    message = "presentation fonts are unavailable";
    return nullptr;
  }
  if (kind == PresentationPanelKind::any_mission) {
    // Keeps a missing card from leaving a message behind although the panel opens.
    std::string ignored;  // a card without a picture is a button
    panel->side_cards_ = {pack->picture(PresentationAsset::campaign_arm_card, ignored),
                          pack->picture(PresentationAsset::campaign_core_card, ignored)};
  }
  return panel;
}

const Surface& PresentationPanel::draw(const PresentationPanelView& view, OutputSize output) {
  std::string key = key_of(view);
  // The key has no output size in it, so that is compared separately. Checking placement later is
  // enough, because the key includes positions: a gadget that moved never matches the kept frame.
  if (frame_.size() == output && key == control_key_) return frame_.logical();
  gui_layout::Layout placed = view.screen.layout;
  if (!place_presentation_panel(placed, kind_) || placed != view.screen.layout) {
    throw std::runtime_error("presentation panel controls must be validated and placed before drawing");
  }
  Surface surface = presentation_plate(plate_, output);
  PanelPainter painter{surface, *fonts_, view, kind_, side_cards_, output};
  if (kind_ == PresentationPanelKind::load_game) {
    const auto& panel = view.screen.layout.front().common;
    // The panel's own rect is worked out while the painter's origin is still 0; the origin set
    // next is for the gadgets inside it.
    put_over_backdrop(surface, view.backdrop, painter.place_gadget(panel));
    painter.origin_x = panel.xpos;
    painter.origin_y = panel.ypos;
  } else {
    shade_full_screen(surface, kind_);
  }
  draw_headings(painter);
  painter.draw_gadgets();
  painter.draw_scroll_bars();
  frame_.reset(std::move(surface));
  // Follows the frame, so that a throw above leaves the old frame and its key together.
  control_key_ = std::move(key);
  return frame_.logical();
}

}  // namespace zq::ui::frontend_renderer
