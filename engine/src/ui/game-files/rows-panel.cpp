// The panel that lists the game's parts, with their sizes, switches and buttons.
#include "ui/game-files/screen-writer.h"
#include "ui/game-files/texts.h"

namespace zq::ui::game_files {
namespace {

// Both are sizes before scaling. A row with a button or switch is at least 48 high, and a row with
// less than 24 left after the name shows no detail or hint.
constexpr f32 control_row_height = 48, least_row_text = 24;

struct ListedPart {
  PartRow row;
  std::optional<u16> index;  // in the model; none: no control may name it
};

bool selecting(const Model& model) { return model.step == Step::ready_to_copy; }
bool missing(const PartRow& row) { return row.state == PartState::missing; }

// The model's parts come first and in its order, so each index equals the place in model.parts:
// the third part gets 2, as the size is read before the push. While selecting or copying, one more
// row may follow for the installer or the left-out files. It has no index because it stands for
// nothing in model.parts.
std::vector<ListedPart> listed_parts(const Model& model) {
  std::vector<ListedPart> parts;
  for (const PartRow& row : model.parts) parts.push_back({row, static_cast<u16>(parts.size())});
  if (!selecting(model) && model.step != Step::copying) return parts;
  PartRow row;
  if (model.source_is_installer) {
    row.kind = PartKind::demo_installer;
    row.bytes = model.source_bytes;
  } else {
    if (model.left_out.empty()) return parts;
    row.kind = PartKind::left_out;
    row.bytes = model.left_out_bytes;
    row.count = static_cast<u32>(model.left_out.size());
    row.state = PartState::left_out;
  }
  // The model may already hold a part of this kind, and a second row would then show the same
  // thing twice.
  const bool listed =
      std::any_of(parts.begin(), parts.end(), [&](const ListedPart& part) { return part.row.kind == row.kind; });
  if (!listed) parts.push_back({std::move(row), {}});
  return parts;
}

// A part without an index must never pass here, because add_switch reads the index unchecked.
bool has_switch(const Model& model, const ListedPart& part) {
  return selecting(model) && part.index && part.row.optional && !missing(part.row);
}

// While selecting, a button only explains: SHOW for left-out files, WHY for a refused mod.
// Removing is offered only in the manage step. SHOW may come from the row without an index and
// then carries 0, which does no harm since act ignores the index for that kind.
std::optional<Action> row_button(const Model& model, const ListedPart& part) {
  const auto button = [&](std::string_view label, ControlKind kind) {
    Action action;
    action.label = tr(label);
    action.control = {kind, part.index.value_or(0)};
    return action;
  };
  if (selecting(model)) {
    if (part.row.kind == PartKind::left_out) return button("SHOW", ControlKind::left_out_details);
    if (part.row.kind == PartKind::mod && part.index && part_refused(part.row)) {
      return button("WHY", ControlKind::mod_details);
    }
  }
  // Demo data can be removed even when its own flag says no, and the game archives get no button
  // even when their flag says yes.
  const bool removable = part.row.removable || part.row.kind == PartKind::demo_data;
  if (model.step != Step::manage || !part.index || !removable || part.row.kind == PartKind::game_archives) return {};
  Action remove = button("REMOVE", ControlKind::remove_part);
  remove.role = ItemRole::danger_button;
  // While a replacement waits the button stays in sight but is disabled. The act function in the
  // input code refuses the removal in that state, too.
  remove.enabled = !model.replacement_waiting;
  return remove;
}

struct StateLook {
  Glyph glyph = Glyph::none;
  Colour glyph_colour = colour::muted, name_colour = colour::light;
};
// A missing update is the one missing part that gets a warning; others are merely greyed, name
// included.
StateLook look_of(const PartRow& row) {
  switch (row.state) {
    case PartState::present:
      return {Glyph::check, colour::green, colour::light};
    case PartState::done:
      return {Glyph::check, colour::green, colour::green};
    case PartState::missing:
      if (row.kind == PartKind::update) return {Glyph::warning, colour::amber, colour::light};
      return {Glyph::minus, colour::muted, colour::muted};
    case PartState::refused:
      return {Glyph::cross, colour::red, colour::light};
    case PartState::left_out:
      return {Glyph::minus, colour::muted, colour::muted};
    case PartState::waiting:
      return {Glyph::clock, colour::amber, colour::amber};
    case PartState::planned:
      return {Glyph::none, colour::muted, colour::muted};
    case PartState::damaged:
      return {Glyph::warning, colour::amber, colour::light};
    case PartState::none:
      break;
  }
  return {};
}

struct RowPainter {
  const ScreenWriter& writer;  // inside the panel's border
  Block& block;
  // True if at least one row of the panel has a switch. Every row then keeps that column free, so
  // sizes and buttons line up.
  bool switches;

  // The name, what is to say about it, and a hint, as far as there is room.
  void add_words(const PartRow& row, i32 x, i32 end, i32 middle, Colour name_colour) {
    const Metrics& sizes = writer.sizes;
    const Model& model = writer.model;
    const i32 gap = writer.pixels(sizes.inline_gap), least = writer.pixels(least_row_text);
    // Draws at x and moves x past the words and a gap. If nothing was drawn, x stays, so the next
    // words leave no hole.
    const auto add = [&](std::string_view words, const TextStyle& style) {
      const i32 used = add_line(writer.text, block.items, {x, middle}, end - x, words, style);
      if (used > 0) x += used + gap;
      return used > 0;
    };
    if (!add(part_name(row, model.step == Step::manage), {sizes.part_name, true, name_colour})) return;
    const bool update_missing = row.kind == PartKind::update && missing(row);
    if (end - x >= least) {
      add(part_detail(model, row), {sizes.part_detail, false, update_missing ? colour::amber : colour::muted});
    }
    if (end - x < least) return;
    const TextStyle style{sizes.part_hint, false, colour::amber};
    // The hint is drawn whole or not at all: the first form if it fits, else the other form, and
    // if that is too wide as well, none.
    std::string hint = part_hint(model, row, false);
    if (writer.width_of(hint, style) > end - x) hint = part_hint(model, row, true);
    if (writer.width_of(hint, style) <= end - x) add(hint, style);
  }

  // Works from the right edge inwards: switch, size, button. Each one lowers `end`, and the icon
  // and words on the left get what remains, so their order here is also their order on screen.
  void add(const ListedPart& part) {
    const Metrics& sizes = writer.sizes;
    const auto button = row_button(writer.model, part);
    const bool has_controls = button || has_switch(writer.model, part);
    // With compact sizes at scale 1 a plain row is 34 high and one with a button or switch 48, so
    // that the control fits.
    const i32 height = std::max(writer.pixels(sizes.part_height), has_controls ? writer.pixels(control_row_height) : 0);
    const i32 pad = writer.pixels(sizes.part_pad), gap = writer.pixels(sizes.inline_gap);
    const i32 top = block.height, middle = top + height / 2, control = writer.pixels(control_height);
    add_box(block.items, ItemRole::row, {writer.left, top, writer.width, height}, colour::row);

    i32 end = writer.right() - pad;
    if (switches) {
      const i32 own = writer.pixels(sizes.toggle_width);
      if (has_switch(writer.model, part)) add_switch(part, {end - own, middle - control / 2, own, control});
      end -= own + gap;
    }
    const std::string size = part_size(part.row);
    const TextStyle size_style{sizes.part_size, false, colour::soft};
    add_line(writer.text, block.items, {end, middle}, end - writer.left, size, size_style, Anchor::right);
    // The size column has a least width to keep buttons aligned. A longer text widens it for its
    // own row instead of running into the button.
    end -= std::max(writer.pixels(sizes.part_size_width), writer.width_of(size, size_style)) + gap;
    if (button) {
      // A long translated label may take at most a third of the row, which leaves room for the
      // name.
      const i32 own = std::min(writer.width / 3, writer.width_of(*button, sizes.row_button));
      writer.add_button(block, {end - own, middle - control / 2, own, control}, *button, sizes.row_button.text);
      end -= own + gap;
    }
    const StateLook look = look_of(part.row);
    const i32 icon = writer.pixels(sizes.part_icon), icon_left = writer.left + pad;
    add_icon(block.items, {icon_left, middle - icon / 2, icon, icon}, look.glyph, look.glyph_colour);
    add_words(part.row, icon_left + icon + gap, end, middle, look.name_colour);
    block.height += height;
  }

  void add_switch(const ListedPart& part, const Rect& rect) {
    Item item;
    item.role = ItemRole::toggle;
    item.rect = rect;
    item.lines = {tr("OFF"), tr("ON")};
    item.text_size = writer.text.font_size(writer.sizes.toggle_text);
    item.bold = true;
    item.colour = colour::light;
    item.control = {ControlKind::toggle_part, *part.index};
    item.on = part.row.included;
    block.items.push_back(std::move(item));
  }
};

}  // namespace

void ScreenWriter::add_rows_panel(Block& block) const {
  const std::vector<ListedPart> parts = listed_parts(model);
  if (parts.empty()) return;
  // At a small scale the line could round down to nothing, so it is kept at one pixel or more.
  const i32 border = std::max(pixels(1), 1), top = block.height;
  // The panel's box must come before its rows in the list, but its height is known only after
  // them. It is added with height 0 and corrected at the end through this place, as a reference
  // could go stale while the list grows.
  const std::size_t panel = block.items.size();
  add_box(block.items, ItemRole::panel, {left, top, width, 0}, colour::line);
  const ScreenWriter inner = inside(border, width - 2 * border);
  const bool switches =
      std::any_of(parts.begin(), parts.end(), [this](const ListedPart& part) { return has_switch(model, part); });
  RowPainter rows{inner, block, switches};
  for (const ListedPart& part : parts) {
    // The panel's own line stands above the first row.
    if (&part != parts.data()) {
      add_box(block.items, ItemRole::divider, {inner.left, block.height, inner.width, border}, colour::line);
    }
    // Room for a line is added before each row and once after the last. Three rows of 48 with a
    // border of 1 make 3 * 49 + 1 = 148.
    block.height += border;
    rows.add(part);
  }
  block.height += border;
  block.items[panel].rect.height = block.height - top;
}

}  // namespace zq::ui::game_files
